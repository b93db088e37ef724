/*
 * Writes moments as local date and time text, and counts in days that are given as such text.
 */
import { DAY_MS } from '../time.ts'

/** A moment in the phone's own time zone, as "2026-03-07 09:05:00". */
export function localTime(moment: number): string {
  // The offset is UTC minus local time in minutes. At UTC+8 it is -480, so subtracting it adds
  // eight hours, and the UTC text of the shifted moment shows the local clock.
  const offset = new Date(moment).getTimezoneOffset() * 60_000
  return new Date(moment - offset).toISOString().slice(0, 19).replace('T', ' ')
}

/** As "2026-03-07". */
export const localDay = (moment: number) => localTime(moment).slice(0, 10)

export function addDays(day: string, count: number): string {
  // Starting at noon keeps a clock change of an hour from pushing the result into a neighbouring
  // day.
  const date = new Date(`${day}T12:00:00`)
  date.setDate(date.getDate() + count)
  return localDay(date.getTime())
}

/**
 * Both ends are noon in UTC, where days have no clock changes; the result is negative when `to` is
 * the earlier day.
 */
export const daysBetween = (from: string, to: string) =>
  Math.round((Date.parse(`${to}T12:00:00Z`) - Date.parse(`${from}T12:00:00Z`)) / DAY_MS)
