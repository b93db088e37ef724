/*
 * Checks the greeting, hour and date for given times.
 */
import { expect, test } from 'vitest'
import { clockTexts } from './useClock.ts'

// 04:59 is the last minute of its greeting; the other four times are the first of theirs.
test.each([
  ['2026-01-04T04:59', '深夜在场', '04', '1月4日 · 星期日'],
  ['2026-01-05T05:00', '晨间在场', '05', '1月5日 · 星期一'],
  ['2026-12-26T11:00', '午后在场', '11', '12月26日 · 星期六'],
  ['2026-12-26T17:00', '暮色在场', '17', '12月26日 · 星期六'],
  ['2026-12-26T22:00', '今夜在场', '22', '12月26日 · 星期六'],
])('%s is greeted with %s', (time, greeting, hours, date) => {
  expect(clockTexts(new Date(time))).toMatchObject({ greeting, hours, date })
})
