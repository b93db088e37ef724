/*
 * Turns an emoji or a picture name into an SVG, PNG or WebP file. `drawEmoji` takes the format
 * from the address, gets the shapes through `shapesOf` and wraps them in an SVG with the wanted
 * size, margin and background; the other two formats are rendered from that SVG. The parsed icon
 * set is kept in `loaded` for later calls.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { extname } from 'node:path'
import type { EmojiPicture } from '../../contract/chat/emojiPictures.ts'

interface PictureSet {
  /** Picture names by code points, such as "1f469-200d-1f373". */
  chars: Record<string, string>
  icons: Record<string, { body: string }>
  aliases: Record<string, { parent: string }>
}

const GRID = 32
const DEFAULT_SIZE = 256

export const pictureTypes: Record<string, string> = {
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
}

let loaded: PictureSet | undefined

/** 9 MB of JSON, so it is read on first use. */
function pictureSet(): PictureSet {
  const { resolve } = createRequire(import.meta.url)
  const read = (file: string) =>
    JSON.parse(readFileSync(resolve(`@iconify-json/fluent-emoji-flat/${file}`), 'utf8'))
  if (!loaded) {
    const chars = Object.entries<string>(read('chars.json')).map(([code, name]) => [plainCode(code), name])
    // The empty `aliases` stands in if the icon file has none, so that the lookup in `shapesOf`
    // still works.
    loaded = { aliases: {}, ...read('icons.json'), chars: Object.fromEntries(chars) } as PictureSet
  }
  return loaded
}

/** The same emoji is written with and without variation selectors and leading zeros. */
const plainCode = (code: string) =>
  code
    .split('-')
    .map((point) => Number.parseInt(point, 16).toString(16))
    .filter((point) => point !== 'fe0f')
    .join('-')

function shapesOf(emoji: string): string {
  const { chars, icons, aliases } = pictureSet()
  const code = Array.from(emoji, (char) => char.codePointAt(0)?.toString(16)).join('-')
  // 2764-fe0f is reduced to 2764 and found as "red-heart"; text that isn't in the table is tried
  // as a picture name itself.
  const name = chars[plainCode(code)] ?? emoji
  const icon = icons[aliases[name]?.parent ?? name]
  if (!icon) throw new Error(`There is no picture for "${emoji}"`)
  return icon.body
}

/** The file for an address, in the format that its ending names. */
export async function drawEmoji(address: string, picture: EmojiPicture): Promise<Uint8Array> {
  const format = extname(address)
  if (!pictureTypes[format]) throw new Error('The address must end in .svg, .png or .webp')
  const given: Exclude<EmojiPicture, string> = typeof picture === 'string' ? { emoji: picture } : picture
  const { emoji, size = DEFAULT_SIZE, background, scale = background ? 0.68 : 1 } = given
  // A smaller scale widens the view, not the picture: 0.68 gives a side of 32 / 0.68 ≈ 47.06 and a
  // corner of about -7.53, so the margin is even all round.
  const side = GRID / scale
  const corner = (GRID - side) / 2
  const ground = background
    ? `<rect x="${corner}" y="${corner}" width="${side}" height="${side}" fill="${background}"/>`
    : ''
  const frame = `width="${size}" height="${size}" viewBox="${corner} ${corner} ${side} ${side}"`
  const svg = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" ${frame}>${ground}${shapesOf(emoji)}</svg>`,
  )
  if (format === '.svg') return svg
  // Loaded this late because an SVG is finished without it.
  const { default: sharp } = await import('sharp')
  return (format === '.png' ? sharp(svg).png() : sharp(svg).webp({ quality: 88, effort: 1 })).toBuffer()
}
