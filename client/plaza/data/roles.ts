// What every screen of the plaza needs to know about a role: its pictures, its voice, its place in a list.

import { type PlazaRole, roleVoiceOf, VOICED_WEIGHT } from '../../../contract/characters/plaza.ts'
import { fieldsOf, recordOf } from '../../../contract/fields.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { mediaStorageBase } from '../../shell/config.ts'

export type SortKey = 'hot' | 'new' | 'free' | 'mine'

const POSTERS = 'plaza-posters/'

/** The built-in roles whose posters ship with the client. */
const posterNames = new Map(
  ['shenzhaoxue', 'wenye', 'xiazhi', 'luzhiwei'].map((name) => [`vu-${name}`, name]),
)
/**
 * Empty for an id without a poster, which lets the callers fall back on other pictures. `vu-wenye`
 * with `stage` gives `plaza-posters/wenye-stage.jpg`.
 */
const posterOf = (id: string, kind: 'bg' | 'stage') =>
  posterNames.has(id) ? `${POSTERS}${posterNames.get(id)}-${kind}.jpg` : ''

/** Whatever isn't a harmless address counts as an object key, so no scheme such as "javascript:" survives. */
export function plazaAssetUrl(path: string | null | undefined): string {
  if (!path) return ''
  if (/^(?:https?:\/\/|data:image\/|blob:|\/api\/)/i.test(path)) return path
  if (path.startsWith(POSTERS)) return `/${path}`
  // Leading slashes go, so that exactly one stands between base and key.
  return `${mediaStorageBase}/${path.replace(/^\/+/, '')}`
}

export const withPosterPictures = (list: PlazaRole[]) => list.map(withPosterPicture)

/**
 * Returns the same object when no poster is involved, otherwise a copy. A background that points
 * at the posters folder is emptied, since `poster` takes its place.
 */
export function withPosterPicture(role: PlazaRole): PlazaRole {
  const hasPosterBackground = role.background.startsWith(POSTERS)
  if (!hasPosterBackground && !posterNames.has(role.id)) return role
  return { ...role, poster: posterOf(role.id, 'bg'), background: hasPosterBackground ? '' : role.background }
}

export const coverPicture = (role: PlazaRole) => plazaAssetUrl(role.poster || role.background)
export const facePicture = (role: PlazaRole) => plazaAssetUrl(role.poster || role.avatar)
export const stagePoster = (role: PlazaRole) => plazaAssetUrl(posterOf(role.id, 'stage'))
/**
 * The stage poster is an empty text for most ids, and then the face picture steps in.
 */
export const stagePicture = (role: PlazaRole) => stagePoster(role) || facePicture(role)
export const letterOf = ({ name }: { name: string }) => firstCharacter(name) || '🤖'

/**
 * The attached voice may arrive as text or as an object. Text counts unless it is blank or one of
 * the spellings of nothing, `null` and `{}`; an object needs at least one field.
 */
export function isVoiced({ greeting_audio, voice, attach_voice }: PlazaRole): boolean {
  if (greeting_audio) return true
  const attached = voice || attach_voice
  if (typeof attached === 'string') return !['', 'null', '{}'].includes(attached.trim())
  return Object.keys(fieldsOf(attached) ?? {}).length > 0
}

export const playableRoleVoice = (role: PlazaRole) => roleVoiceOf(role.voice || role.attach_voice)
/**
 * Stricter than `isVoiced` about an attached voice, which must be one that `roleVoiceOf` accepts.
 */
export const isSpeakable = (role: PlazaRole) => Boolean(role.greeting_audio || playableRoleVoice(role))

/**
 * A greeting recording or an attached voice with an id multiplies the downloads, which moves such
 * roles in the popular order.
 */
const weightedDownloads = (role: PlazaRole) =>
  role.download_count * (role.greeting_audio || recordOf(role.attach_voice).id ? VOICED_WEIGHT : 1)

/**
 * Compares the dates as text, which matches the order in time as long as they share one format.
 * Equal texts give 0 and keep their order.
 */
export const newestFirst = (one: PlazaRole, other: PlazaRole) =>
  Number(one.created_at < other.created_at) - Number(one.created_at > other.created_at)

/**
 * Only orders, never filters: `free` and `mine` get the orders of `hot` and `new`, with all roles
 * still in the list.
 */
export const sortPlazaRoles = (list: PlazaRole[], sort: SortKey) =>
  list.toSorted(
    sort === 'new' || sort === 'mine'
      ? newestFirst
      : (one, other) => weightedDownloads(other) - weightedDownloads(one),
  )

/** In epoch milliseconds; NaN when the text is no time. */
export const publishedAt = (role: PlazaRole) => Date.parse(role.created_at.replace(' ', 'T'))
