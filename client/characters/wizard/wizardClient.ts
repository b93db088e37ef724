// Plain requests: none of them is repeated by itself.
import { type Fields, recordOf, textOf } from '../../../contract/fields.ts'
import { listedSkillsOf } from '../../../contract/skill.ts'
import { jsonPost } from '../../kit/jsonPost.ts'
import { fromDataUrl } from '../../kit/pictures.ts'
import { at, formOf } from '../../shell/requests/requestTable.ts'
import { avatarPath } from '../shared/skillAvatar.ts'

/** Screenshots are read one after another, so the last of many waits for minutes. */
const UPLOAD_MS = 300_000

async function ask(path: string, init?: RequestInit): Promise<Fields> {
  const response = await fetch(path, init)
  return recordOf(await response.json())
}

/** For the calls whose refusal has no words of its own on the page. */
async function askOrFail(path: string, init?: RequestInit) {
  const reply = await ask(path, init)
  if (reply.error) throw new Error(textOf(reply.error))
  return reply
}

export const wizardClient = {
  upload(file: File, slug: string, target: string) {
    const body = formOf('file', file)
    body.append('slug', slug)
    body.append('target', target)
    return ask('/api/import/upload', { method: 'POST', body, signal: AbortSignal.timeout(UPLOAD_MS) })
  },
  estimate: (parsed_text: string) => askOrFail('/api/import/estimate', jsonPost({ parsed_text })),
  analyse: (chat: object, signal: AbortSignal) => ask('/api/import/analyze', { ...jsonPost(chat), signal }),
  progress: (slug: string) => askOrFail(at`/api/import/progress/${slug}`),

  async takenSlugs() {
    const response = await fetch('/api/skills')
    if (!response.ok) throw new Error('角色列表加载失败')
    return new Set(listedSkillsOf(await response.json()).map(({ slug }) => slug))
  },
  /** 409 is no failure: an earlier try whose answer was lost has made the character. */
  async create(skill: object) {
    const response = await fetch('/api/skills', jsonPost(skill))
    if (response.ok || response.status === 409) return
    const { error } = recordOf(await response.json().catch(() => undefined))
    throw new Error(textOf(error) || '保存失败')
  },
  async uploadAvatar(slug: string, dataUrl: string) {
    const picture = fromDataUrl(dataUrl) ?? new Blob()
    await fetch(avatarPath(slug), { method: 'POST', body: formOf('file', picture, 'avatar.png') })
  },
  setImageMode: (slug: string, image_sharing: string) =>
    fetch(at`/api/skills/${slug}/image-sharing`, { ...jsonPost({ image_sharing }), method: 'PATCH' }),
}
