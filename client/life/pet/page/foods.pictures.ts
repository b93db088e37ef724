import type { EmojiPictures } from '../../../../contract/chat/emojiPictures.ts'
import { FOOD_LISTS } from './foodLists.ts'

// The stand-in of the object storage answers with these
export default Object.fromEntries(
  FOOD_LISTS.flatMap(({ key, foods }) =>
    Object.entries(foods).map(([name, emoji]) => [
      `/stock/pets/food/${key}/${name}.webp`,
      { emoji, size: 128 },
    ]),
  ),
) satisfies EmojiPictures
