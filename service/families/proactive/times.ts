import { HOUR_MS, MINUTE_MS } from '../../time.ts'

const everyDay = [0, 1, 2, 3, 4, 5, 6]

/** The local time "HH:MM" on the day that is `offset` days from `moment`. */
export function atTime(moment: number, time: string, offset = 0) {
  const [hours = 0, minutes = 0] = time.split(':').map(Number)
  const date = new Date(moment)
  date.setDate(date.getDate() + offset)
  return date.setHours(hours, minutes, 0, 0)
}

/** The first such time from `from` on, on one of the days (0 is Monday). */
export function nextTime(from: number, time: string, days = everyDay) {
  const candidates = [...everyDay, 7].map((offset) => atTime(from, time, offset))
  const fits = (moment: number) => moment >= from && days.includes((new Date(moment).getDay() + 6) % 7)
  return candidates.find(fits) ?? Number.MAX_SAFE_INTEGER
}

/** A task for the minute that is running still counts as today's. */
export const firstTime = (now: number, time: string, days?: number[]) =>
  nextTime(now - (now % MINUTE_MS), time, days)

export function isNight(moment: number) {
  const hour = new Date(moment).getHours()
  return hour >= 23 || hour < 8
}

/** When a character's own plan ends for the day. */
export const planEnd = (moment: number) => atTime(moment, '22:30')

/** One to three moments in what is left of the day, each in its own share of it; more for a talkative character. */
export function planTimes(now: number, talkativeness: number, random: () => number) {
  const from = Math.max(now + 10 * MINUTE_MS, atTime(now, '09:00'))
  const span = planEnd(now) - from
  if (span <= 0) return []
  const count = Math.min(1 + Math.round(talkativeness * 2), Math.ceil(span / (3 * HOUR_MS)))
  return Array.from({ length: count }, (_, place) => Math.floor(from + ((place + random()) * span) / count))
}

/** How long an open chat must be quiet before the character speaks: two minutes for the most talkative one. */
export const idleTime = (talkativeness: number, random: () => number) =>
  2 * MINUTE_MS + (1 - talkativeness) ** 2 * 16 * MINUTE_MS * (0.5 + random())
