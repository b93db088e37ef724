/*
 * Checks the countdown texts against a fixed local noon.
 */
import { expect, test } from 'vitest'
import { expiryCountdown, quotaCountdown, usageCountdown } from './countdowns.ts'

const now = new Date(2026, 0, 5, 12).getTime()

test.each([
  ['2026-01-08 17:00:00', '3天5小时', '77小时0分0秒'],
  ['2026-01-05 13:01:02', '1小时1分2秒', '1小时1分2秒'],
  ['2026-01-05 12:00:59', '0分59秒', '0分59秒'],
  ['2026-01-05 11:00:00', '', '0分0秒'],
  ['soon', '', '0分0秒'],
])('%s is %j to the expiry and %j of usage', (time, expiry, usage) => {
  expect([expiryCountdown(time, now), usageCountdown(time, now)]).toEqual([expiry, usage])
})

test('a quota in hours runs down from the moment it was read', () => {
  // 1.5 hours are 5400 s: a clock 900 ms behind the read counts as nothing passed, 61 s leave
  // 5339, and 9000 s stop at zero.
  const texts = [-900, 61_000, 9e6].map((passed) => quotaCountdown(1.5, now, now + passed))
  expect(texts).toEqual(['1小时30分0秒', '1小时28分59秒', '0分0秒'])
})
