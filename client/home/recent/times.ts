import { clockTime, daysBetween, formatTime } from '../../kit/time.ts'

/** The time today, the weekday within a week, else the date; empty for 0. */
export function formatListTime(at: number, now = Date.now()): string {
  if (!at) return ''
  const days = daysBetween(at, now)
  if (days === 0) return clockTime(at)
  if (days === 1) return '昨天'
  return formatTime(at, days >= 2 && days <= 6 ? '周W' : 'M/D')
}
