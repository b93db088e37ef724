import { BUILTIN_PACK, builtinStickers } from '../../../../contract/stickers.ts'

/** How models write a sticker, also one that doesn't exist. */
export const stickerMark = /\[表情[:：]\s*([^[\]]{1,20})\]/g

/** The stickers that every chat can write as a name in square brackets, with their pictures. */
export const builtinStickerTable: ReadonlyMap<string, string> = new Map(
  builtinStickers.map(({ id, name }) => [name, `/api/market/stickers/download/${BUILTIN_PACK}/${id}`]),
)
