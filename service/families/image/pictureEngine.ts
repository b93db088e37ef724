import type { PortraitAnalysis } from '../../../contract/characters/skill.ts'
import { fieldsOf } from '../../../contract/fields.ts'
import { jsonIn } from '../../engines/checkedJson.ts'
import { engines, ignoreModelFailure, ModelFailure } from '../../engines/engines.ts'
import { drawPortrait } from '../../portraits/portrait.ts'
import type { Service } from '../../service.ts'
import type { Character } from '../../writer/scene.ts'

const LOOKING_MS = 60_000

const fields = ['人物描述', '性别', '年龄', '脸型', '发型发色', '体型', '服装风格'] as const

function analysisIn(text: string): PortraitAnalysis {
  const found = fieldsOf(jsonIn(text)) ?? {}
  const seen = fields.flatMap((field) => {
    const value = found[field]
    return typeof value === 'string' || typeof value === 'number' ? [[field, String(value).slice(0, 60)]] : []
  })
  // Some models answer in sentences
  return seen.length ? Object.fromEntries(seen) : { 人物描述: text.slice(0, 400) }
}

/** What the picture and vision models are asked about portraits and about pictures in chats. */
export function pictureEngine(service: Service) {
  const models = engines(service)

  return {
    /** A portrait after a description; without a model one that the service paints itself. */
    draw(account: number, character: Character, description: string): Promise<Uint8Array> {
      const who = [character.name, character.gender, character.occupation].filter(Boolean).join('，')
      return models.draw({
        account,
        purpose: 'portrait',
        prompt: `人物头像，正面半身，柔和光线。${who}。${description}`,
        fallback: () =>
          drawPortrait({
            seed: `${character.key}/${description}`,
            gender: character.gender,
            appearance: description,
          }),
      })
    },

    /** What a portrait shows. Only a model can tell. */
    async analyse(account: number, bytes: Uint8Array): Promise<PortraitAnalysis> {
      if (!models.isConfigured(account, 'vision'))
        throw new ModelFailure('还没有配置识图模型，无法分析参考图')
      const prompt = `用 JSON 描述图中人物的外貌，只含这些键：${fields.slice(1).join('、')}。每个值不超过十二个字。`
      return analysisIn(
        await models.look({
          account,
          purpose: 'portrait-analysis',
          prompt,
          pictures: [bytes],
          timeoutMs: LOOKING_MS,
        }),
      )
    },

    /** What a picture in a conversation shows; undefined when no model can tell, and the conversation goes on. */
    async describe(account: number, bytes: Uint8Array): Promise<string | undefined> {
      const prompt = '用一两句话说说图里有什么，包括图中的文字。'
      const seen = await models
        .look({ account, purpose: 'chat-picture', prompt, pictures: [bytes], timeoutMs: LOOKING_MS })
        .catch(ignoreModelFailure)
      return seen?.slice(0, 300)
    },
  }
}
