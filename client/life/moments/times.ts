/*
 * Turns stored local times into the short labels of posts, visits and day groups. A text that
 * can't be read as a time is shown by its first ten characters.
 */
import {
  DAY_MS,
  daysBetween,
  formatTime,
  HOUR_MS,
  localDate,
  MINUTE_MS,
  parseLocalTime,
} from '../../kit/time.ts'

/**
 * A negative age, from a clock that runs behind, counts as just now. NaN fails every comparison
 * and gives undefined.
 */
function withinADay(age: number) {
  if (age < MINUTE_MS) return '刚刚'
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)} 分钟前`
  return age < DAY_MS ? `${Math.floor(age / HOUR_MS)} 小时前` : undefined
}

export function postTimeLabel(ts: string, now = Date.now()) {
  const time = parseLocalTime(ts)
  if (Number.isNaN(time)) return ts.slice(0, 10)
  return withinADay(now - time) ?? (daysBetween(time, now) === 1 ? '昨天' : localDate(time))
}

export function visitTimeLabel(ts: string, now = Date.now()) {
  const age = now - parseLocalTime(ts)
  return withinADay(age) ?? (age < 7 * DAY_MS ? `${Math.floor(age / DAY_MS)} 天前` : ts.slice(0, 10))
}

export function dayLabel(ts: string, now = Date.now()) {
  if (!ts) return '更早'
  // Counts calendar days, not spans of 24 hours: at 08:00, a post from 09:00 the day before is 23
  // hours old and already belongs to yesterday.
  const days = daysBetween(parseLocalTime(ts), now)
  if (days === 0) return '今天'
  if (days === 1) return '昨天'
  return days > 1 && days <= 7 ? formatTime(parseLocalTime(ts), '周W') : ts.slice(0, 10)
}
