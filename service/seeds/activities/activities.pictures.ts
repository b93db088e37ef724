/*
 * Maps the stock picture addresses of the activity plaza to emoji drawings: wide covers on a
 * coloured background, and small platform badges on one shared pale colour.
 */
import type { EmojiPictures } from '../../../contract/chat/emojiPictures.ts'

const covers = {
  morning: ['🌤️', '#cbdbe0'],
  camera: ['📷', '#ecd0bd'],
  lantern: ['🏮', '#e8dcb9'],
  diary: ['📔', '#d5dcc0'],
} as const
/**
 * Each key becomes part of a file name, so `weibo` gives
 * `/stock/activity-plaza/badges/icon_weibo.png`.
 */
const platformBadges = {
  douyin: '🎵',
  kuaishou: '📹',
  bilibili: '📺',
  xiaohongshu: '📕',
  shipinhao: '🎬',
  weibo: '💬',
}

export default Object.fromEntries([
  ...Object.entries(covers).map(([name, [emoji, background]]) => [
    `/stock/activity-plaza/covers/${name}.webp`,
    // Shown as a wide banner, so the emoji has to fit the middle third
    { emoji, background, size: 900, scale: 0.26 },
  ]),
  ...Object.entries(platformBadges).map(([key, emoji]) => [
    `/stock/activity-plaza/badges/icon_${key}.png`,
    { emoji, size: 96, background: '#fbf8f1', scale: 0.75 },
  ]),
]) satisfies EmojiPictures
