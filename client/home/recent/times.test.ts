/*
 * Pins how times of many forms become epoch milliseconds, and how a list then words them by their
 * distance from now. Values that can't be read give 0, which the list shows as an empty text.
 */
import { expect, test } from 'vitest'
import { toMillis } from '../../kit/time.ts'
import { formatListTime } from './times.ts'

/**
 * Months count from 0, and the result depends on the device's time zone, as the stamps without a
 * zone do.
 */
const local = (...parts: [number, number, number, number?, number?, number?]) => new Date(...parts).getTime()

test.each([
  ['seconds', 1767225600, 1767225600000],
  ['seconds as text', ' 1767225600 ', 1767225600000],
  ['milliseconds', 1767225600000, 1767225600000],
  ['milliseconds as text', '1767225600000', 1767225600000],
  ['a stamp of the service', '20260105_213045_123456', local(2026, 0, 5, 21, 30, 45)],
  ['a stamp without microseconds', '20260105-213045', local(2026, 0, 5, 21, 30, 45)],
  ['a date text', '2026-01-05T21:30:45Z', Date.UTC(2026, 0, 5, 21, 30, 45)],
  ['no date', '昨天见', 0],
  ['an empty text', '', 0],
  ['a negative number', -5, 0],
  ['nothing', undefined, 0],
])('%s is read', (_form, value, expected) => {
  expect(toMillis(value)).toBe(expected)
})

test.each([
  ['today', local(2026, 0, 31, 8, 5), '08:05'],
  ['a minute before midnight', local(2026, 0, 30, 23, 59), '昨天'],
  ['six days ago', local(2026, 0, 25, 1), '周日'],
  ['a week ago', local(2026, 0, 24, 23), '1/24'],
  ['a later day', local(2026, 1, 3), '2/3'],
  ['never', 0, ''],
])('%s', (_when, at, expected) => {
  // Now is 00:00:30 on 31 January, so 23:59 is only 90 seconds ago but already yesterday: calendar
  // days count, not spans of 24 hours.
  expect(formatListTime(at, local(2026, 0, 31, 0, 0, 30))).toBe(expected)
})
