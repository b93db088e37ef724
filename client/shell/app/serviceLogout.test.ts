/*
 * Drives the logout against a fake service that can be switched between failing and answering, and
 * counts the requests it receives.
 */
import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { finishLogout, forgetLogout, logOutOfService } from './serviceLogout.ts'

test('a logout that the service did not hear is told again until it has heard, and never ends a new login', async () => {
  vi.useFakeTimers()
  let isDown = true
  const service = fakeService({
    '*/logout': () => (isDown ? Response.json({ error: 'x' }, { status: 500 }) : { success: true }),
  })
  await logOutOfService()
  const finished = finishLogout()
  // Attempts fall at 0 and 3000 ms, after the one of `logOutOfService`; the next, at 6000, finds
  // the service up.
  await vi.advanceTimersByTimeAsync(4000)
  isDown = false
  await vi.advanceTimersByTimeAsync(4000)
  await finished
  const told = service.sent('*/logout').length
  expect(told).toBeGreaterThan(2)

  isDown = true
  await logOutOfService()
  forgetLogout()
  await finishLogout()
  // The one extra request is `logOutOfService`'s own: with the mark forgotten, `finishLogout`
  // sends nothing.
  expect(service.sent('*/logout')).toHaveLength(told + 1)
  expect(deviceStorage.text('rerev_logout_unheard')).toBeUndefined()
  vi.useRealTimers()
})
