import { clamp } from '../../../kit/numbers.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { daysBetween, localDate, toMillis } from '../../../kit/time.ts'

const KEY = 'rerev_countdown_date'

/** YYYY-MM-DD, or empty. All count widgets share it. */
export function getCountdownDate() {
  const date = deviceStorage.text(KEY) ?? ''
  return /^\d{4}-\d\d-\d\d$/.test(date) ? date : ''
}
export const setCountdownDate = (date: string) => deviceStorage.setText(KEY, date)

/** Negative for a date that has passed. */
export const daysTo = (date: string, now = Date.now()) => daysBetween(now, toMillis(date)) || 0

/** Percent of the bar: it fills during the last year before the date. */
export const nearness = (days: number) => clamp(((365 - days) / 365) * 100, 4, 100)

export const monthLength = (year: number, month: number) => new Date(year, month, 0).getDate()

/** A day beyond the end of the month counts as its last. */
export const dateOf = (year: number, month: number, day: number) =>
  localDate(new Date(year, month - 1, Math.min(day, monthLength(year, month))))
