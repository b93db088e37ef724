import { formatTime, parseLocalTime } from '../../kit/time.ts'

const HOUR_S = 3600
const DAY_S = 24 * HOUR_S

const secondsUntil = (time: string, now: number) =>
  Math.max(0, Math.floor((parseLocalTime(time) - now) / 1000) || 0)

function durationText(seconds: number) {
  const hours = Math.floor(seconds / HOUR_S)
  const rest = `${Math.floor((seconds % HOUR_S) / 60)}分${seconds % 60}秒`
  return hours > 0 ? `${hours}小时${rest}` : rest
}

/** What is left of an hour card that had `hoursLeft` at the moment `readAt`. */
export function quotaCountdown(hoursLeft: number, readAt: number, now: number) {
  // The page's clock ticks once a second, so it may still be behind the read
  const passed = Math.max(0, Math.floor((now - readAt) / 1000))
  return durationText(Math.max(0, Math.round(hoursLeft * HOUR_S) - passed))
}

export function expiryCountdown(expireAt: string, now: number) {
  const seconds = secondsUntil(expireAt, now)
  if (seconds === 0) return ''
  if (seconds < DAY_S) return durationText(seconds)
  return `${Math.floor(seconds / DAY_S)}天${Math.floor((seconds % DAY_S) / HOUR_S)}小时`
}

export const usageCountdown = (endAt: string, now: number) => durationText(secondsUntil(endAt, now))

export const monthAndDay = (time: string) =>
  Number.isNaN(parseLocalTime(time)) ? time : formatTime(parseLocalTime(time), 'M月D日')
