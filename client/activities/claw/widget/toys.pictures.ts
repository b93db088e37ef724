/*
 * Lists an emoji for each picture path: the key `duck` becomes '/toys/duck.png' at size 192, and
 * the help's picture gets an entry with a background.
 */
import type { EmojiPictures } from '../../../../contract/chat/emojiPictures.ts'

const toys = {
  duck: '🐥',
  bear: '🧸',
  panda: '🐼',
  bunny: '🐰',
  dino: '🦕',
  penguin: '🐧',
  fox: '🦊',
  frog: '🐸',
  whale: '🐳',
  cat: '🐱',
  puppy: '🐶',
  unicorn: '🦄',
}

export default {
  ...Object.fromEntries(
    Object.entries(toys).map(([toy, emoji]) => [`/toys/${toy}.png`, { emoji, size: 192 }]),
  ),
  '/clawgate.png': { emoji: '🕹️', size: 128, background: '#f5eee8' },
} satisfies EmojiPictures
