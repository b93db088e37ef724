/*
 * Checks day counts, the bar and month ends; the late hour shows that dates count, not hours.
 */
import { expect, test } from 'vitest'
import { dateOf, daysTo, nearness } from './countdown.ts'

// 400 days would give about -10 percent, which is raised to 4.
test.each([
  ['2026-01-10', 0, 100],
  ['2026-01-05', -5, 100],
  ['2027-02-14', 400, 4],
])('%s is %i days away and fills %i percent of the bar', (date, days, filled) => {
  expect(daysTo(date, new Date(2026, 0, 10, 23).getTime())).toBe(days)
  expect(nearness(days)).toBe(filled)
})

test('a day that the month lacks becomes its last', () => {
  expect([dateOf(2028, 2, 31), dateOf(2027, 2, 31)]).toEqual(['2028-02-29', '2027-02-28'])
})
