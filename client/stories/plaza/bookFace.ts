import { safeAddress } from '../../kit/addresses.ts'

const isColourOrGradient = (text: string) => /^(linear-gradient|radial-gradient|#)/.test(text)

/** Other people write covers, so a background may name no function that could load something, nor hide one by escapes. */
function loadsNothing(background: string): boolean {
  const functions = background.match(/(?<![\w-])[\w-]*\(/g) ?? []
  const harmless = /^((repeating-)?(linear|radial|conic)-gradient|rgba?|hsla?|oklch|oklab|color-mix|calc)\($/i
  return /^[\w\s#%.,()/+-]+$/.test(background) && functions.every((name) => harmless.test(name))
}

/** How a cover text is shown: as a picture, as a background, or not at all. */
export function faceOfCover(cover: string): { address?: string; background?: string } {
  if (isColourOrGradient(cover)) return loadsNothing(cover) ? { background: cover } : {}
  return { address: safeAddress(cover, 'picture') }
}
