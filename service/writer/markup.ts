const PICTURE = /!\[[^[\]]*\]\([^()]*\)/g

/** Stickers from a pack stand in a message as pictures with the sticker's name. */
const PACK_STICKER = /!\[([^[\]]+)\]\(\/api\/market\/stickers\/[^()]*\)/g
export const withNamedStickers = (content: string) => content.replace(PACK_STICKER, '[表情：$1]')

export const countPictures = (content: string) => content.match(PICTURE)?.length ?? 0

/** A message as plain text: pictures, songs and stickers by name, everything else as it was written. */
export function withNamedMedia(content: string): string {
  // Each pattern gives up at the next opening bracket, so that a text full of unclosed ones is read only once
  return withNamedStickers(content)
    .replace(PICTURE, '[图片]')
    .replace(/\[music:([^|[\]]+)(?:\|[^[\]]*)?\]/g, '[音乐] $1')
    .replace(/\[表情：([^[\]]+)\]/g, '[$1]')
    .replaceAll('[VOICE]', '')
}

/** A message as one line of a list. */
export function previewOf(content: string, more: string | null): string {
  const words = withNamedMedia(content)
    .replace(/\s+(===\s+)?/g, ' ')
    .trim()
  if (words) return words.slice(0, 120)
  const { type, images } = JSON.parse(more ?? '{}') as { type?: string; images?: string[] }
  return type === 'voice' ? '[语音]' : images?.length ? '[图片]' : ''
}
