/*
 * Checks that secrets quoted in an error's message are gone from the failures read back.
 */
import { expect, test } from 'vitest'
import { testService } from '../testService.ts'
import { diagnostics } from './diagnostics.ts'

test.each([
  'Incorrect API key provided: sk-proj-SECRET42.',
  'Authorization: Bearer SECRET42 was refused',
  'GET /pay?token=SECRET42&page=1',
  '{"api_key":"SECRET42","model":"a"}',
  `expired: eyJhbGciOiJIUzI1NiJ9.eyJ1c2VyX2lkIjoxfQ.SECRET42`,
])('failures are kept without keys and tokens: %s', (message) => {
  const { store, now, logIn } = testService()
  const { account } = logIn()
  const records = store.use(diagnostics)
  // The account matters: without one the message would be replaced by the error's name, and no
  // pattern would be tested.
  records.noteFailure(account, 'GET /api/x', new Error(message), now())
  // Searches the stack too, which repeats the message.
  expect(JSON.stringify(records.failures(account, 10))).not.toContain('SECRET42')
})
