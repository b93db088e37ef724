/*
 * Gives each gift, dish and shop picture its emoji, with a background for the takeout ones.
 */
import type { EmojiPictures } from '../../contract/chat/emojiPictures.ts'
import { birthdayGift, dishes, festivalGifts, gifts, seasons, shops } from './catalogue.ts'

/**
 * Some gifts appear under several festivals; their equal addresses fall together in
 * `Object.fromEntries`.
 */
const allGifts = [
  ...gifts,
  birthdayGift,
  ...Object.values(festivalGifts).flat(),
  ...seasons.flatMap((season) => season.gifts),
]

export default Object.fromEntries([
  ...allGifts.map(({ img, emoji }) => [img, { emoji, size: 128 }]),
  ...dishes.map(({ img, emoji }) => [img, { emoji, background: '#f3e6cd' }]),
  ...shops.map(({ icon, emoji }) => [icon, { emoji, background: '#e4e8d2' }]),
]) satisfies EmojiPictures
