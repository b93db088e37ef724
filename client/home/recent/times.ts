const DAY_MS = 86_400_000
const WEEKDAYS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

/** Below this a number counts seconds. */
const LEAST_MILLIS = 1e12

/** Epoch milliseconds of a time in any of the forms that chats and records were ever stored with; 0 when there is none. */
export function toMillis(value: unknown): number {
  if (typeof value === 'number') {
    if (!Number.isFinite(value) || value <= 0) return 0
    return value < LEAST_MILLIS ? value * 1000 : value
  }
  if (typeof value !== 'string') return 0
  const text = value.trim()
  if (/^\d{10,13}$/.test(text)) return toMillis(Number(text))
  const digits = /^(\d{4})(\d\d)(\d\d)[_-](\d\d)(\d\d)(\d\d)/.exec(text)
  const [year = 0, month = 1, day, hour, minute, second] = digits?.slice(1).map(Number) ?? []
  const moment = digits ? new Date(year, month - 1, day, hour, minute, second) : new Date(text)
  return moment.getTime() || 0
}

const dayStart = (at: number) => new Date(at).setHours(0, 0, 0, 0)

/** The time today, the weekday within a week, else the date; empty for 0. */
export function formatListTime(at: number, now = Date.now()): string {
  if (!at) return ''
  const date = new Date(at)
  // Rounded, since a day can have 23 or 25 hours
  const days = Math.round((dayStart(now) - dayStart(at)) / DAY_MS)
  if (days === 0)
    return [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')
  if (days === 1) return '昨天'
  if (days >= 2 && days <= 6) return WEEKDAYS[date.getDay()] ?? ''
  return `${date.getMonth() + 1}/${date.getDate()}`
}
