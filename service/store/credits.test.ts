/*
 * Checks that a refused charge leaves no trace in balance or ledger, while one within the balance
 * is booked in both.
 */
import { expect, test } from 'vitest'
import { testService } from '../testService.ts'
import { credits } from './credits.ts'

test('a charge over the balance takes nothing and writes no line', () => {
  const { store, logIn } = testService()
  const { account } = logIn(50)
  const money = store.use(credits)
  expect(money.charge(account, 60, '聊天')).toBe(false)
  expect(money.charge(account, 49.9, '聊天')).toBe(true)
  // In floating point 50 - 49.9 is 0.10000000000000142; the rounding in the update makes it 0.1.
  expect(money.balance(account)).toBe(0.1)
  expect(store.db.prepare('select amount, balance, note from credit_entry').all()).toEqual([
    { amount: -49.9, balance: 0.1, note: '聊天' },
  ])
})
