/*
 * Moves the service's clock by hand and counts which jobs each tick starts.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { scheduler } from './scheduler.ts'
import { testService } from './testService.ts'

test("jobs run by the service's clock, and a failing or hanging one holds up no other", async () => {
  const { service } = testService()
  const told = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => told.mockRestore())
  const broken = vi.fn<() => void>(() => {
    throw new Error('broken')
  })
  const hanging = vi.fn<() => Promise<void>>(() => new Promise(() => {}))
  const ranAt: number[] = []
  const jobs = scheduler(service)
  jobs.every('broken', 1000, broken)
  jobs.every('hanging', 1000, hanging)
  jobs.every('sound', 1000, (now) => ranAt.push(now))

  // The last moment comes from a clock that was set back
  for (const moment of [50_000, 50_999, 51_000, 90_000, 10_000]) {
    service.now = () => moment
    // A new scheduler finds the same jobs, as the store keeps their state. The tick isn't awaited
    // because the hanging job never lets it end.
    void scheduler(service).tick()
    // Gives the failed run time to leave the set of running jobs.
    await new Promise(setImmediate)
  }
  // 50,999 is missing: only 999 ms had passed.
  expect(ranAt).toEqual([50_000, 51_000, 90_000, 10_000])
  expect(broken).toHaveBeenCalledTimes(4)
  expect(hanging).toHaveBeenCalledTimes(1)
})
