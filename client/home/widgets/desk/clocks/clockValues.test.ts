/*
 * Checks worldTimes at 04:05 UTC in January and July: London, New York and Paris gain an hour, the
 * others don't.
 */
import { expect, test } from 'vitest'
import { worldTimes } from './clockValues.ts'

test.each([
  ['2026-01-15T04:05:00Z', ['12:05', '13:05', '04:05', '23:05', '05:05']],
  ['2026-07-15T04:05:00Z', ['12:05', '13:05', '05:05', '00:05', '06:05']],
])('the world clock keeps summer time: %s', (moment, times) => {
  expect(worldTimes(new Date(moment)).map(({ time }) => time)).toEqual(times)
})
