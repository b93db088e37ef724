/*
 * Gives a task platform its display name, badge picture and threshold text.
 */
import type { TaskPlatform } from '../../../contract/play/activities.ts'
import { storageUrl } from '../pictures.ts'

/** The platforms that have a badge picture. */
const names = new Map([
  ['douyin', '抖音'],
  ['kuaishou', '快手'],
  ['bilibili', 'B站'],
  ['xiaohongshu', '小红书'],
  ['shipinhao', '视频号'],
  ['weibo', '微博'],
])

/**
 * An unknown key is shown as it stands; only an empty one becomes the general word.
 */
export const platformName = (key: string) => names.get(key) ?? (key || '任务')
export const platformBadge = (key: string) =>
  names.has(key) ? storageUrl(`activity-plaza/badges/icon_${key}.png`) : ''
export const thresholdText = ({ threshold, metric = '播放/阅读' }: TaskPlatform) => `${threshold} ${metric}`
