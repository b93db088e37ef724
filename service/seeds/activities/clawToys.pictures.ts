/*
 * Gives each claw toy's picture its icon, under the storage path prefixed with `/stock/`.
 */
import type { EmojiPictures } from '../../../contract/chat/emojiPictures.ts'
import { clawToys, toyPicture } from './clawToys.ts'

export default Object.fromEntries(
  Object.entries(clawToys).map(([toy, { icon }]) => [`/stock/${toyPicture(toy)}`, icon]),
) satisfies EmojiPictures
