/*
 * Holds the requests of the sticker picker and turns their replies into typed values. Each entry
 * of `stickerClient` pairs a reader for the reply with a function that builds the request. The
 * readers take unknown data field by field, and entries without a usable id are left out of the
 * lists.
 */
import type { MarketPack, MarketSticker, OwnSticker } from '../../../../contract/chat/stickers.ts'
import { idOf, listOf, optionalText, recordOf, textOf } from '../../../../contract/fields.ts'
import { at, checked, slow } from '../../../shell/requests/requestTable.ts'
import type { Emoji } from './stickerPick.ts'

/**
 * `builtin` must be exactly true; a text such as "true" counts as false.
 */
function packOf(value: unknown): MarketPack | undefined {
  const { id, name, builtin } = recordOf(value)
  const packId = idOf(id)
  return packId ? { id: packId, name: textOf(name), builtin: builtin === true } : undefined
}

/**
 * Both ids are needed, because the picture's address is built from the two together.
 */
function recentOf(value: unknown): MarketSticker | undefined {
  const entry = recordOf(value)
  const [packId, stickerId] = [idOf(entry.packId), idOf(entry.stickerId)]
  if (packId && stickerId)
    return { packId, stickerId, name: textOf(entry.name), builtin: entry.builtin === true }
}

/**
 * Serves market packs and the user's own stickers alike, so it reads the fields of both; a sticker
 * without an id couldn't be picked or deleted.
 */
function stickerOf(value: unknown): (OwnSticker & { name: string }) | undefined {
  const { id, name, label, desc, status } = recordOf(value)
  const stickerId = idOf(id)
  if (!stickerId) return
  return {
    id: stickerId,
    name: textOf(name),
    label: textOf(label),
    desc: textOf(desc),
    status: textOf(status),
  }
}

/**
 * Only `c` is required, as the picture's path is built from it.
 */
function emojiOf(value: unknown): Emoji | undefined {
  const { c, u, l, g } = recordOf(value)
  return typeof c === 'string' ? { c, u: textOf(u), l: textOf(l), g: textOf(g) } : undefined
}

/**
 * The categories come as an object from value to label. Their order matters, since the market
 * opens on the first one; keys that look like whole numbers would move to the front.
 */
function catalogueOf(reply: unknown) {
  const { categories, emojis } = recordOf(reply)
  return {
    categories: Object.entries(recordOf(categories)).map(([value, label]) => ({
      value,
      label: textOf(label),
    })),
    emojis: listOf(emojis, emojiOf),
  }
}

/**
 * Takes a whole reply, because it reads both a successful upload and the reply of a refused one.
 */
export const reasonsOf = (reply: unknown) =>
  listOf(recordOf(reply).rejected, (file) => optionalText(recordOf(file).reason))

export const stickerClient = {
  packs: checked(
    (reply) => listOf(recordOf(reply).items, packOf),
    () => ['GET', '/api/market/packs'],
  ),
  pack: checked(
    (reply) => listOf(recordOf(recordOf(reply).pack).stickers, stickerOf),
    (id: string) => ['GET', at`/api/market/packs/${id}`],
  ),
  recent: checked(
    (reply) => listOf(recordOf(reply).items, recentOf),
    () => ['GET', '/api/market/recent'],
  ),
  noteUse: checked(recordOf, ({ packId, stickerId }: MarketSticker) => [
    'makes',
    'POST',
    '/api/market/recent',
    { packId, stickerId },
  ]),
  catalogue: checked(catalogueOf, () => ['GET', '/emojis/emojis.json']),
  own: checked(
    (reply): OwnSticker[] => listOf(recordOf(reply).stickers, stickerOf),
    () => ['GET', '/api/stickers/catalog'],
  ),
  upload: checked(
    (reply) => ({ accepted: listOf(recordOf(reply).accepted, stickerOf), reasons: reasonsOf(reply) }),
    (form: FormData) => ['makes', 'POST', '/api/stickers/upload', form],
    slow,
  ),
  remove: checked(recordOf, (id: string) => ['makes', 'DELETE', at`/api/stickers/${id}`]),
}

/** The picker shows what it has and never an error. */
export const logFailure = (failure: unknown) => console.log('[stickers]', failure)
