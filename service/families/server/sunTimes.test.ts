/*
 * Compares the computed sun times with almanac values for places in both hemispheres, at moments
 * where the local date is often not the UTC date.
 */
import { expect, test } from 'vitest'
import { sunTimes } from './sunTimes.ts'

/**
 * Turns '04:51' into 291, so that times can be subtracted.
 */
const minutes = (time: string) => Number(time.slice(0, 2)) * 60 + Number(time.slice(3))

// From published almanacs
test.each([
  ['Asia/Shanghai', '2026-06-21T04:00Z', '2026-06-21', '04:51', '19:02'],
  ['Asia/Shanghai', '2026-12-21T17:00Z', '2026-12-22', '06:49', '16:56'],
  ['Europe/London', '2026-03-20T12:00Z', '2026-03-20', '06:04', '18:13'],
  ['America/New_York', '2026-07-04T02:00Z', '2026-07-03', '05:28', '20:30'],
  ['Australia/Sydney', '2026-12-31T14:00Z', '2027-01-01', '05:48', '20:09'],
])('%s at %s', (timeZone, at, date, sunrise, sunset) => {
  const times = sunTimes(Date.parse(at), timeZone)
  expect(times.date).toBe(date)
  // Four minutes either way are allowed, as the equations and the coordinates are approximate.
  expect(Math.abs(minutes(times.sunrise) - minutes(sunrise))).toBeLessThanOrEqual(4)
  expect(Math.abs(minutes(times.sunset) - minutes(sunset))).toBeLessThanOrEqual(4)
})
