/*
 * Checks the day arithmetic one minute before midnight, where rounding the wrong way would show.
 */
import { expect, test } from 'vitest'
import { almanacTerms, dayName, daysLeft, daysSince } from './dayValues.ts'

const lateEvening = new Date(2026, 0, 31, 23, 59)

// Tomorrow is a minute away but rounds up to 1, while yesterday's midnight, almost two days back,
// rounds down to 1.
test.each([
  ['2026-02-01', 1, 0],
  ['2026-01-31', 0, 0],
  ['2026-01-30', 0, 1],
  ['2026-02', 0, 0],
  ['', 0, 0],
])('"%s" is %i days ahead and %i days ago', (date, ahead, ago) => {
  expect([daysLeft(date, lateEvening), daysSince(date, lateEvening)]).toEqual([ahead, ago])
})

test('the day names begin again on the 31st', () => {
  expect([dayName(new Date(2026, 0, 30)), dayName(lateEvening)]).toEqual(['三十', '初一'])
})

// The key is 2026031, which is 7 modulo 8, so strides of 3 pick places 7, 2 and 5 of the favoured
// list.
test('the almanac strides through its lists from the key of the date', () => {
  expect(almanacTerms(lateEvening)).toEqual({ favoured: '栽种 祈福 沐浴', avoided: '动土 破土 借贷' })
})
