import type { MarketSticker, OwnSticker } from '../../../../contract/chat/stickers.ts'
import { at } from '../../../shell/requests/requestTable.ts'

/** What the sticker picker hands to a chat; the flags tell the forms apart. */
export interface StickerPick {
  url: string
  name: string
  /** An emoji; `text` is its character. */
  fromEmoji?: true
  text?: string
  /** One of the user's own stickers. */
  fromSticker?: true
  stickerId?: string
  /** A market sticker. A `builtin` one is written as its name in square brackets. */
  packId?: string
  builtin?: boolean
  /** True for a picture of a character's library. */
  fromLib?: boolean
}

/** An entry of the emoji catalogue: code point in hexadecimal, character, label, category. */
export interface Emoji {
  c: string
  u: string
  l: string
  g: string
}

export const emojiPicture = ({ c }: Emoji) => at`/emojis/${c}.svg`

export const marketPick = ({ packId, stickerId, name, builtin }: MarketSticker): StickerPick => ({
  packId,
  stickerId,
  name: name || stickerId,
  url: at`/api/market/stickers/download/${packId}/${stickerId}`,
  builtin,
  fromLib: false,
})

export const ownPick = ({ id, label, desc }: OwnSticker): StickerPick => ({
  stickerId: id,
  url: at`/api/stickers/file/${id}`,
  name: label || desc || '表情',
  fromSticker: true,
})
