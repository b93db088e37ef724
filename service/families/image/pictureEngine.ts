import type { PortraitAnalysis } from '../../../contract/skill.ts'
import { pictureKind } from '../../guards/pictures.ts'
import type { Service } from '../../service.ts'
import { appSettings } from '../../store/appSettings.ts'
import { ModelFailure } from '../../writer/model.ts'
import type { Character } from '../../writer/scene.ts'
import { drawPortrait } from './drawing/portrait.ts'

const DRAWING_MS = 110_000
const LOOKING_MS = 60_000
const LARGEST = 20 * 1024 * 1024

interface Endpoint {
  model_id?: string
  api_key?: string
  base_url?: string
}

const fields = ['人物描述', '性别', '年龄', '脸型', '发型发色', '体型', '服装风格'] as const

async function post({ base_url = '', api_key }: Endpoint, path: string, body: object, within: number) {
  const response = await fetch(`${base_url.replace(/\/+$/, '')}/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(api_key && { authorization: `Bearer ${api_key}` }) },
    body: JSON.stringify(body),
    redirect: 'error',
    signal: AbortSignal.timeout(within),
  }).catch((cause) => {
    throw new ModelFailure('连接不上图片模型，请检查网络和设置', { cause })
  })
  if (!response.ok) throw new ModelFailure(`图片模型出错了（${response.status}）`)
  return (await response.json().catch(() => ({}))) as Record<string, unknown>
}

/** Pictures come as base64, or as an address from which they have to be fetched. */
async function pictureIn(reply: Record<string, unknown>): Promise<Uint8Array | undefined> {
  const [first] = Array.isArray(reply.data) ? (reply.data as { b64_json?: string; url?: string }[]) : []
  if (first?.b64_json) return Buffer.from(first.b64_json, 'base64')
  if (!first?.url || !/^https?:\/\//i.test(first.url)) return
  const response = await fetch(first.url, { signal: AbortSignal.timeout(LOOKING_MS) })
  if (!response.ok || Number(response.headers.get('content-length')) > LARGEST) return
  return new Uint8Array(await response.arrayBuffer())
}

/** What a model that can see answers about a picture. */
async function ask(model: Endpoint, bytes: Uint8Array, order: string): Promise<string> {
  const url = `data:${pictureKind(bytes)?.type};base64,${Buffer.from(bytes).toString('base64')}`
  const content = [
    { type: 'text', text: order },
    { type: 'image_url', image_url: { url } },
  ]
  const body = { model: model.model_id, messages: [{ role: 'user', content }] }
  const reply = await post(model, 'chat/completions', body, LOOKING_MS)
  const [choice] = (reply.choices ?? []) as { message?: { content?: string } }[]
  return choice?.message?.content?.trim() ?? ''
}

/** Draws and looks at pictures: by the models that the account has configured. */
export function pictureEngine({ store }: Service) {
  const settings = store.use(appSettings)
  const visionModel = (account: number) => {
    const { vision_model: model } = settings.read(account)
    return model?.base_url && model.model_id ? model : undefined
  }

  return {
    /** A portrait after a description; without a model one that the service paints itself. */
    async draw(account: number, character: Character, description: string): Promise<Uint8Array> {
      const { wan_model: model } = settings.read(account)
      if (model?.enabled !== true || !model.base_url) return drawPortrait(character, description)
      const who = [character.name, character.gender, character.occupation].filter(Boolean).join('，')
      const prompt = `人物头像，正面半身，柔和光线。${who}。${description}`
      const reply = await post(
        model,
        'images/generations',
        { model: model.model_id, prompt, n: 1 },
        DRAWING_MS,
      )
      const bytes = await pictureIn(reply)
      if (!bytes || !pictureKind(bytes)) throw new ModelFailure('图片模型没有给出图片，请重试')
      return bytes
    },

    /** What a portrait shows. Only a model can tell. */
    async analyse(account: number, bytes: Uint8Array): Promise<PortraitAnalysis> {
      const model = visionModel(account)
      if (!model) throw new ModelFailure('还没有配置识图模型，无法分析参考图')
      const order = `用 JSON 描述图中人物的外貌，只含这些键：${fields.slice(1).join('、')}。每个值不超过十二个字。`
      const seen = analysisIn(await ask(model, bytes, order))
      if (!seen) throw new ModelFailure('识图模型没有看出人物，请换一张试试')
      return seen
    },

    /** What a picture in a conversation shows; undefined when nobody can look at it. */
    async describe(account: number, bytes: Uint8Array): Promise<string | undefined> {
      const model = visionModel(account)
      if (!model) return
      const order = '用一两句话说说图里有什么，包括图中的文字。'
      const seen = await ask(model, bytes, order).catch((failure) => {
        // The conversation goes on without it
        if (failure instanceof ModelFailure) return ''
        throw failure
      })
      return seen.slice(0, 300) || undefined
    },
  }
}

function analysisIn(text: string): PortraitAnalysis | undefined {
  if (!text.trim()) return
  try {
    const found = JSON.parse(/\{[\s\S]*\}/.exec(text)?.[0] ?? '') as Record<string, unknown>
    const seen = fields.flatMap((field) => {
      const value = found[field]
      return typeof value === 'string' || typeof value === 'number'
        ? [[field, String(value).slice(0, 60)]]
        : []
    })
    if (seen.length) return Object.fromEntries(seen) as PortraitAnalysis
  } catch {
    // Some models answer in sentences
  }
  return { 人物描述: text.trim().slice(0, 400) }
}
