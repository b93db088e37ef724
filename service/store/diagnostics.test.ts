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
  const { store, now } = testService()
  const records = store.use(diagnostics)
  records.noteFailure(undefined, 'GET /api/x', new Error(message), now())
  expect(JSON.stringify(records.failures(1, 10))).not.toContain('SECRET42')
})
