import { BUILTIN_PACK, builtinStickers } from '../../../../contract/stickers.ts'

/** The stickers that every chat can write as a name in square brackets, with their pictures. */
export const builtinStickerTable: ReadonlyMap<string, string> = new Map(
  builtinStickers.map(({ id, name }) => [name, `/api/market/stickers/download/${BUILTIN_PACK}/${id}`]),
)
