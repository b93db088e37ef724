import { BUILTIN_PACK, builtinStickers } from '../../../../contract/chat/stickers.ts'

/** How models write a sticker, also one that doesn't exist, and the pictures that they only imagine. */
export const stickerMark =
  /\[(?:表情包?|贴纸|图片|照片|sticker|emoji|image|img|photo|picture)\s?[:：]\s*([^[\]]{1,80})\]/gi

/** The stickers that every chat can write as a name in square brackets, with their pictures. */
export const builtinStickerTable: ReadonlyMap<string, string> = new Map(
  builtinStickers.map(({ id, name }) => [name, `/api/market/stickers/download/${BUILTIN_PACK}/${id}`]),
)
