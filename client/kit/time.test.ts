/*
 * Checks patterns, lengths of time and the reading of dates, with expectations built from local
 * date parts as the functions themselves work in local time.
 */
import { expect, test } from 'vitest'
import { daysBetween, formatTime, minutesAndSeconds, toMillis } from './time.ts'

const moment = new Date(2026, 0, 5, 9, 3, 7)

test.each([
  [moment, 'YYYY-MM-DD HH:mm:ss', '2026-01-05 09:03:07'],
  [moment.getTime(), 'M月D日 周W H点', '1月5日 周一 9点'],
  [Number.NaN, 'HH:mm', ''],
])('%s as %s', (at, pattern, text) => {
  expect(formatTime(at, pattern)).toBe(text)
})

test('lengths of time are whole, never negative, and there also while unknown', () => {
  expect([187.9, -1, Number.NaN].map((seconds) => minutesAndSeconds(seconds))).toEqual([
    '3:07',
    '0:00',
    '0:00',
  ])
})

test('a bare date is its local midnight, and days are counted by midnights', () => {
  expect(toMillis('2026-01-05')).toBe(new Date(2026, 0, 5).getTime())
  // Only 9 hours and 4 minutes apart, yet one midnight lies between them.
  expect(daysBetween(new Date(2026, 0, 4, 23, 59), moment)).toBe(1)
})
