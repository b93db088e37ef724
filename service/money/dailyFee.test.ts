/*
 * Checks which days dailyFee charges, what is left of the credits and what it answers, with the
 * date held at 10 December 2026.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { credits } from '../store/money/credits.ts'
import { testService } from '../testService.ts'
import { dailyFee } from './dailyFee.ts'

afterEach(() => void vi.useRealTimers())

// A life costs 32 a day. From 70, the 8th and 9th leave 6, the 10th can't be paid and the answer
// is false, yet the two paid days stay recorded.
test.each([
  ['the first day', 'proactive', '', 100, [10], 90, true],
  ['a day that is paid', 'moments', '2026-12-10', 100, [], 100, true],
  ['a clock set back by a time zone', 'moments', '2026-12-11', 100, [], 100, true],
  ['a clock that was far ahead', 'life', '2027-12-10', 100, [10], 68, true],
  ['missed days of moments', 'moments', '2026-12-01', 100, [10], 85, true],
  ['missed days of a life', 'life', '2026-12-01', 100, [8, 9, 10], 4, true],
  ['credits that run out on the way', 'life', '2026-12-01', 70, [8, 9], 6, false],
] as const)('%s', (_case, kind, paidDay, balance, days, left, isPaid) => {
  // Only Date is faked, so real timers still run. Without a zone, the text is read as local time.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-10T10:00:00') })
  const service = testService()
  const { account } = service.logIn(balance)
  const recorded: number[] = []
  const answer = dailyFee(service, kind)({ account, name: '林', paidDay }, (day) => {
    recorded.push(Number(day.slice(8)))
  })
  expect([answer, recorded, service.store.use(credits).balance(account)]).toEqual([isPaid, days, left])
})
