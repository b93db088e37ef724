/*
 * Checks that a failure without a login is recorded under its route pattern, so that other
 * accounts reading the error list don't see the secret from the address.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { testService } from '../testService.ts'

test("the failure of a request without a login doesn't show others the secret in its address", async () => {
  const { ask, browser, logIn, store } = testService()
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => told.mockRestore())
  const { qrUrl } = await browser(logIn())('/api/qq/bind/start', {})
  const page = new URL(String(qrUrl)).pathname
  // The trigger makes the next insert into this table fail, which turns the confirmation into a
  // 500.
  store.db.exec(
    "create trigger full before insert on messenger_chat begin select raise(fail, 'disk full'); end",
  )
  expect((await ask(`${page}/confirm`, { method: 'POST' })).status).toBe(500)

  const seen = await browser(logIn())('/api/diagnostics/errors')
  expect(seen.errors).toMatchObject([{ source: 'POST /outside/messenger/:secret/confirm' }])
})
