/*
 * Maps the picture address of each animal sticker to its emoji and size.
 */
import type { EmojiPictures } from '../../../contract/chat/emojiPictures.ts'
import { animalStickers } from './packs.ts'

export default Object.fromEntries(
  animalStickers.map(({ picture, emoji }) => [picture, { emoji, size: 160 }]),
) satisfies EmojiPictures
