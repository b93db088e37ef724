import type { PlazaRole } from '../../../contract/characters/plaza.ts'

/** A role or a subscription: both name an author. */
export type AuthorSource = Pick<PlazaRole, 'creator_name' | 'creator_user_id' | 'avatar'>

const reservedAuthorNames = ['vu编辑部', 'vu官方', '官方', '官方编辑部', 'vu工作室']
const officialAuthorIds: string[] = []
const PHONE_NUMBER = /^(?:1\d{10}|\+\d{10,})$/

/** Empty for a name that must not be shown: a phone number, or one that poses as the official account. */
export function plazaAuthorName({ creator_name }: AuthorSource): string {
  const name = creator_name.trim()
  return reservedAuthorNames.includes(name) || PHONE_NUMBER.test(name) ? '' : name
}

export const plazaAuthorUserId = (source: AuthorSource) => source.creator_user_id

export function plazaAuthorKey(source: AuthorSource): string {
  if (plazaAuthorUserId(source)) return `id:${plazaAuthorUserId(source)}`
  return hasPublicAuthor(source) ? `name:${plazaAuthorName(source)}` : 'anon'
}

export const hasPublicAuthor = (source: AuthorSource) => plazaAuthorName(source) !== ''
export const plazaAuthorLabel = (source: AuthorSource) => plazaAuthorName(source) || '来自vu广场'
export const isOfficialAuthor = (source: AuthorSource) =>
  officialAuthorIds.includes(plazaAuthorUserId(source))

/** The keys by which the list is asked for one author's roles. */
export function creatorQuery(userId: string, name: string): Record<string, string> {
  if (userId) return { creator_user_id: userId }
  return name ? { creator: name } : {}
}
