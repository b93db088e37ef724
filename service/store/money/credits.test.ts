/*
 * Runs the credit ledger on a test service. One test gives, charges and refunds credits, then
 * reads the result from the store's sums and from the ledger route; the other feeds amounts that
 * can't be booked to each kind of move.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'
import { credits } from './credits.ts'

const chat = { category: 'chat', note: '主聊', role: '林屿' } as const
const morning = new Date(2026, 2, 7, 9, 5).getTime()

test('the ledger tells what was paid and given back, and a refund is no income', async () => {
  const { store, logIn, browser } = testService()
  const login = logIn(0)
  const { account } = login
  const money = store.use(credits)
  money.give(account, 50, { category: 'checkin', note: '签到' }, morning)
  // A refused charge writes no line, so the ledger below has three entries, not four.
  expect(money.charge(account, 60, chat, morning)).toBe(false)
  expect(money.charge(account, 49.9, chat, morning)).toBe(true)
  money.refund(account, 49.9, chat, morning)

  // The refund of 49.9 stays out of `topup` but counts in `daily`: 50 - 49.9 + 49.9 = 50.
  expect(money.sums(account, morning)).toEqual({ topup: 50, daily: 50 })
  const ts = '2026-03-07 09:05:00'
  expect((await browser(login)('/api/user/credits/ledger?page=1&limit=100')).log).toEqual([
    { category: 'chat', role: '林屿', desc: '主聊退回', amount: 49.9, balance: 50, ts },
    { category: 'chat', role: '林屿', desc: '主聊', amount: -49.9, balance: 0.1, ts },
    { category: 'checkin', desc: '签到', amount: 50, balance: 50, ts },
  ])
})

// 0.001 rounds to 0 hundredths, and MAX_VALUE is finite but overflows when multiplied by 100.
test.each([-50, 0, 0.001, Number.NaN, Number.POSITIVE_INFINITY, Number.MAX_VALUE])(
  '%d is no amount',
  (amount) => {
    const { store, logIn } = testService()
    const { account } = logIn(50)
    const money = store.use(credits)
    for (const move of [money.charge, money.give, money.refund]) {
      expect(() => move(account, amount, chat, morning)).toThrow(RangeError)
    }
    expect(money.balance(account)).toBe(50)
  },
)
