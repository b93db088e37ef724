/*
 * Checks the countdown of a block on a fake clock that starts at 1000 seconds, since `expires_at`
 * is compared with the current time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useSafety } from './useSafety.ts'

const scope = effectScope()
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
})
afterEach(() => {
  vi.useRealTimers()
})

test('a block counts down and ends by itself; a later one starts afresh', () => {
  const { cvSafetyIntervention, safetySecondsLeft, safetyPercentLeft, showSafety } =
    scope.run(useSafety) ?? useSafety()
  const shown = () => cvSafetyIntervention.value && [safetySecondsLeft.value, safetyPercentLeft.value]
  const block = { level: 'high', title: '', text: '', banned: true, ban_duration: 60 }

  // 1030 - 1000 leaves 30 of 60 seconds, which is 50 percent.
  showSafety({ ...block, expires_at: 1030 })
  expect(shown()).toEqual([30, 50])
  vi.advanceTimersByTime(15_000)
  expect(shown()).toEqual([15, 25])
  // The clock is at 1015 now, so the new block has its full 60 seconds.
  showSafety({ ...block, expires_at: 1075 })
  expect(shown()).toEqual([60, 100])
  vi.advanceTimersByTime(60_000)
  expect(shown()).toBeUndefined()
})
