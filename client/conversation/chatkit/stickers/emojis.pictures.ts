/*
 * Maps the path of each emoji picture to its character, in the path form that `emojiPicture` also
 * builds.
 */
import type { EmojiPictures } from '../../../../contract/chat/emojiPictures.ts'
import catalogue from '../../../public/emojis/emojis.json' with { type: 'json' }

export default Object.fromEntries(
  catalogue.emojis.map(({ c, u }) => [`/emojis/${c}.svg`, u]),
) satisfies EmojiPictures
