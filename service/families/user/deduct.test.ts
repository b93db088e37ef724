/*
 * Checks the limits of a deduction at the edges of a balance of 50.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'

test('a deduction takes only an amount above 0 and within the balance', async () => {
  const { browser, logIn } = testService()
  const ask = browser(logIn(50))
  const deduct = (amount: unknown) => ask('/api/user/credits/deduct', { amount, note: '桌宠复活卡' })
  // The text '5' fails although its number would fit, and 50.1 exceeds the balance.
  for (const amount of [-5, 0, '5', null, 50.1]) expect(await deduct(amount)).toMatchObject({ ok: false })
  expect(await deduct(20.5)).toMatchObject({ ok: true, credits: 29.5 })
})
