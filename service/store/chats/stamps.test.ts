/*
 * Checks that a stamp from the hour repeated at the end of summer time gives back both moments,
 * earlier first, and one from the day before just its own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { placesOf, stampOf } from './stamps.ts'

afterEach(() => vi.unstubAllEnvs())

test.each([
  ['Europe/Berlin', '2026-10-25T00:30:00Z', '2026-10-25T01:30:00Z'],
  ['America/New_York', '2026-11-01T05:30:00Z', '2026-11-01T06:30:00Z'],
])('in %s the hour that the clocks repeat has two places for one stamp', (zone, ...moments) => {
  vi.stubEnv('TZ', zone)
  // In Berlin both moments read 02:30 local time, first at UTC+2, then at UTC+1.
  const places = moments.map((moment) => Date.parse(moment) * 1000 + 123_456)
  for (const place of places) expect(placesOf(stampOf(place))).toEqual(places)
  const dayBefore = (places[0] ?? 0) - 86_400_000_000
  expect(placesOf(stampOf(dayBefore))).toEqual([dayBefore])
})
