// Plain requests: none of them is repeated by itself.

import { listedSkillsOf } from '../../../contract/characters/skill.ts'
import { recordOf, textOf, textsOf } from '../../../contract/fields.ts'
import { fromDataUrl } from '../../kit/pictures.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { at, formOf } from '../../shell/requests/requestTable.ts'
import { askOnce, type RequestSpec, sendOnce } from '../../shell/requests/send.ts'
import { askDeleted } from '../../shell/stores/agentStore.ts'
import { avatarPath } from '../shared/skillAvatar.ts'
import type { CreateForm } from './useCreateForm.ts'

/** Screenshots are read one after another, so the last of many waits for minutes. */
const UPLOAD_MS = 300_000

/**
 * The status isn't looked at here: the fields of a refusal reach the caller like those of a
 * success, and a body that isn't JSON makes the call reject.
 */
const fieldsIn = async (response: Response) => recordOf(await response.json())

/** For the calls whose refusal has no words of its own on the page. */
async function askOrFail(...request: RequestSpec) {
  // A reply can arrive and still carry an `error` field. Turning it into a throw lets callers go
  // on with the reply as a success.
  const reply = await askOnce(...request)
  if (reply.error) throw new Error(textOf(reply.error))
  return reply
}

/**
 * The `initial_` names belong to creation. In corrections to a stored character they lose that
 * prefix, so a new field named like this is renamed there as well.
 */
export interface NewCharacter extends Omit<CreateForm, 'basic_info' | 'avatar'> {
  slug: string
  avatar?: string
  profile: { occupation: string }
  initial_memory: string
  initial_persona: string
}

/** What differs, under the names that a stored character has. */
function correctionsOf(skill: NewCharacter, earlier: NewCharacter) {
  // Values are compared as JSON text, since nested objects such as `profile` are not equal by
  // reference. The order of keys counts: the same object built in another order is taken as
  // changed.
  const before = new Map(Object.entries(earlier).map(([field, value]) => [field, JSON.stringify(value)]))
  const changed = Object.entries(skill).filter(
    ([field, value]) => JSON.stringify(value) !== before.get(field),
  )
  // `initial_memory` goes out as `memory` and `initial_persona` as `persona`; names without the
  // prefix stay as they are.
  return Object.fromEntries(changed.map(([field, value]) => [field.replace('initial_', ''), value]))
}

export const wizardClient = {
  upload(file: File, slug: string, target: string) {
    const body = formOf('file', file)
    body.append('slug', slug)
    body.append('target', target)
    return sendOnce(['makes', 'POST', '/api/import/upload', body], AbortSignal.timeout(UPLOAD_MS)).then(
      fieldsIn,
    )
  },
  estimate: (parsed_text: string) => askOrFail('sets', 'POST', '/api/import/estimate', { parsed_text }),
  analyse: (chat: object, signal: AbortSignal) =>
    sendOnce(['makes', 'POST', '/api/import/analyze', chat], signal).then(fieldsIn),
  progress: (slug: string) => askOrFail('GET', at`/api/import/progress/${slug}`),

  // A failed list must throw: an empty set would look as if every slug were free.
  async takenSlugs() {
    const response = await sendOnce(['GET', '/api/skills'])
    if (!response.ok) throw new Error('角色列表加载失败')
    return new Set(listedSkillsOf(await response.json()).map(({ slug }) => slug))
  },
  async wasDeleted(slug: string) {
    const { ended } = await askDeleted([slug])
    return textsOf(ended).includes(slug)
  },
  /** `earlier` is what an unanswered try sent: it may have made the character, which then only gets the corrections. */
  async create(skill: NewCharacter, earlier?: NewCharacter) {
    // If an earlier try sent `initial_memory` 'a' and this one has 'b', a 409 leads to a PUT of `{
    // memory: 'b' }` alone. When nothing differs, the character stands as wanted and no second
    // request is made.
    let response = await sendOnce(['makes', 'POST', '/api/skills', skill])
    if (response.status === 409) {
      const corrections = correctionsOf(skill, earlier ?? skill)
      if (Object.keys(corrections).length === 0) return
      response = await sendOnce(['sets', 'PUT', at`/api/skills/${skill.slug}`, corrections])
    }
    if (response.ok) return
    // A body that can't be read as JSON counts as one without an error text, so the general
    // message is shown and the status still reaches the caller.
    const { error } = recordOf(await response.json().catch(() => undefined))
    throw new Refusal({ error: textOf(error) || '保存失败' }, response.status)
  },
  async uploadAvatar(slug: string, dataUrl: string) {
    const picture = fromDataUrl(dataUrl) ?? new Blob()
    await sendOnce(['makes', 'POST', avatarPath(slug), formOf('file', picture, 'avatar.png')])
  },
  setImageMode: (slug: string, image_sharing: string) =>
    sendOnce(['sets', 'PATCH', at`/api/skills/${slug}/image-sharing`, { image_sharing }]),
}
