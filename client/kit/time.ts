// Dates and times as people read them, always in the device's own time zone.

export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

/** A date, or epoch milliseconds. */
export type Moment = Date | number

export const twoDigits = (part: number) => String(part).padStart(2, '0')

/**
 * Fills a pattern such as "M月D日 HH:mm". It knows YYYY, MM, M, DD, D, HH, H, mm, ss and W, the weekday's own character
 * ("周W" gives "周一"). Empty for an invalid date.
 */
export function formatTime(moment: Moment, pattern: string): string {
  const date = new Date(moment)
  if (Number.isNaN(date.getTime())) return ''
  const parts: Record<string, number> = {
    Y: date.getFullYear(),
    M: date.getMonth() + 1,
    D: date.getDate(),
    H: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
  }
  return pattern.replace(/YYYY|MM?|DD?|HH?|mm|ss|W/g, (token) =>
    token === 'W'
      ? '日一二三四五六'.charAt(date.getDay())
      : String(parts[token.charAt(0)]).padStart(token.length, '0'),
  )
}

/** "09:05" */
export const clockTime = (moment: Moment) => formatTime(moment, 'HH:mm')
/** "2026-01-05" */
export const localDate = (moment: Moment = Date.now()) => formatTime(moment, 'YYYY-MM-DD')
/** "2026-01-05 09:05:00" */
export const localDateTime = (moment: Moment = Date.now()) => formatTime(moment, 'YYYY-MM-DD HH:mm:ss')

/** A length of time as "3:07", or as "03:07" with two digits for the minutes. */
export function minutesAndSeconds(seconds: number, minuteDigits = 1): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return `${String(Math.floor(whole / 60)).padStart(minuteDigits, '0')}:${twoDigits(whole % 60)}`
}

export const dayStart = (moment: Moment) => new Date(moment).setHours(0, 0, 0, 0)

/** Midnights between the two: 0 on the same day, 1 when `from` is the day before. */
export const daysBetween = (from: Moment, to: Moment = Date.now()) =>
  Math.round((dayStart(to) - dayStart(from)) / DAY_MS) // Rounded, since a day can have 23 or 25 hours

/** Epoch milliseconds of "2026-01-05 21:30", or NaN. With slashes every web view reads the text as local time. */
export const parseLocalTime = (text: string) => Date.parse(text.replaceAll('-', '/'))

/** Below this a number counts seconds. */
const LEAST_MILLIS = 1e12

/**
 * Epoch milliseconds of a stored time: epoch seconds or milliseconds, "20260105_213045…", "2026-01-05 21:30" or ISO.
 * 0 when there is none.
 */
export function toMillis(value: unknown): number {
  if (typeof value === 'number') {
    if (!Number.isFinite(value) || value <= 0) return 0
    return value < LEAST_MILLIS ? value * 1000 : value
  }
  if (typeof value !== 'string') return 0
  const text = value.trim()
  if (/^\d{10,13}$/.test(text)) return toMillis(Number(text))
  // The platform would read a bare date as midnight in UTC, which is the day before in the west
  const digits =
    /^(\d{4})(\d\d)(\d\d)[_-](\d\d)(\d\d)(\d\d)/.exec(text) ?? /^(\d{4})-(\d\d)-(\d\d)$/.exec(text)
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = digits?.slice(1).map(Number) ?? []
  const moment = digits ? new Date(year, month - 1, day, hour, minute, second) : new Date(text)
  return moment.getTime() || 0
}

export const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))
