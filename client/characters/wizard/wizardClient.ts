// Plain requests: none of them is repeated by itself.

import { listedSkillsOf } from '../../../contract/characters/skill.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { fromDataUrl } from '../../kit/pictures.ts'
import { askOnce, at, formOf, sendOnce } from '../../shell/requests/requestTable.ts'
import { avatarPath } from '../shared/skillAvatar.ts'

/** Screenshots are read one after another, so the last of many waits for minutes. */
const UPLOAD_MS = 300_000

const fieldsIn = async (response: Response) => recordOf(await response.json())

/** For the calls whose refusal has no words of its own on the page. */
async function askOrFail(method: string, path: string, body?: object) {
  const reply = await askOnce(method, path, body)
  if (reply.error) throw new Error(textOf(reply.error))
  return reply
}

export const wizardClient = {
  upload(file: File, slug: string, target: string) {
    const body = formOf('file', file)
    body.append('slug', slug)
    body.append('target', target)
    return sendOnce(['POST', '/api/import/upload', body], AbortSignal.timeout(UPLOAD_MS)).then(fieldsIn)
  },
  estimate: (parsed_text: string) => askOrFail('POST', '/api/import/estimate', { parsed_text }),
  analyse: (chat: object, signal: AbortSignal) =>
    sendOnce(['POST', '/api/import/analyze', chat], signal).then(fieldsIn),
  progress: (slug: string) => askOrFail('GET', at`/api/import/progress/${slug}`),

  async takenSlugs() {
    const response = await sendOnce(['GET', '/api/skills'])
    if (!response.ok) throw new Error('角色列表加载失败')
    return new Set(listedSkillsOf(await response.json()).map(({ slug }) => slug))
  },
  /** 409 is no failure: an earlier try whose answer was lost has made the character. */
  async create(skill: object) {
    const response = await sendOnce(['POST', '/api/skills', skill])
    if (response.ok || response.status === 409) return
    const { error } = recordOf(await response.json().catch(() => undefined))
    throw new Error(textOf(error) || '保存失败')
  },
  async uploadAvatar(slug: string, dataUrl: string) {
    const picture = fromDataUrl(dataUrl) ?? new Blob()
    await sendOnce(['POST', avatarPath(slug), formOf('file', picture, 'avatar.png')])
  },
  setImageMode: (slug: string, image_sharing: string) =>
    sendOnce(['PATCH', at`/api/skills/${slug}/image-sharing`, { image_sharing }]),
}
