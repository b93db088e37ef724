import { safeAddress } from '../../kit/addresses.ts'

/** The `avatar` value of a character whose picture the service holds. */
export const UPLOADED = '__img__'

export const avatarPath = (slug: string) => `/api/skills/${encodeURIComponent(slug)}/avatar`

/** The avatar as a picture or as a glyph; both empty when the character has none. An address is never a glyph. */
export function avatarOf(slug: string, avatar: string) {
  if (avatar === UPLOADED) return { picture: avatarPath(slug), glyph: '' }
  if (!/^(?:https?:|data:|blob:|\/)/i.test(avatar)) return { picture: '', glyph: avatar }
  return { picture: safeAddress(avatar, 'picture') ?? '', glyph: '' }
}
