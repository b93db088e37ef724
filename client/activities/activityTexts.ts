import type { ActivityItem } from '../../contract/play/activities.ts'
import { hasFailedLoads } from '../kit/failedLoads.ts'

const typeLabels = new Map([
  ['checkin', '打卡'],
  ['task', '任务'],
  ['lottery', '抽奖'],
  ['grid', '九宫格'],
  ['claw', '抓娃娃'],
  ['holiday', '节日'],
])

export const typeLabel = (type: string) => typeLabels.get(type) ?? '活动'

/** Operators like to begin a title with emoji; the cards bring their own decoration. */
export function activityTitle({ title }: Pick<ActivityItem, 'title'>) {
  const whole = title || '活动'
  return whole.replace(/^[^\p{L}\p{N}]+/u, '').trim() || whole
}

export function shortDescription({ description }: Pick<ActivityItem, 'description'>, longest: number) {
  const characters = Array.from((description || '点击查看活动详情').replace(/\s+/g, ' ').trim())
  return characters.slice(0, longest).join('') + (characters.length > longest ? '…' : '')
}

export const shortTime = (time: string) => time.replace('T', ' ').slice(0, 16)

/** While reads fail, a 0 may only be a count that didn't arrive. */
export const countText = (count: number) => (count === 0 && hasFailedLoads.value ? '—' : String(count))

/** For layers that cover or dim the shell's notice of failed requests. */
export const PARTLY_LOADED = '部分内容没能加载，请稍后重新打开'
