/*
 * Plays the guide with fake timers while a dialog opens and closes.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useHomeGuide } from './useHomeGuide.ts'

test('the second page peeks in only once no dialog covers the home screen', async () => {
  vi.useFakeTimers()
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
    localStorage.clear()
  })
  let isCovered = false
  const guide = scope.run(() => useHomeGuide(() => isCovered))
  void guide?.runHomeGuide()
  // The guide is already in its first wait of 500 ms, so it has to look for a dialog again
  // afterwards.
  isCovered = true
  await vi.advanceTimersByTimeAsync(600)
  expect(guide?.peek.value).toBe(0)
  await vi.advanceTimersByTimeAsync(4400)
  expect(localStorage.getItem('hasSeenHomeGuide_v2')).toBeNull()

  isCovered = false
  // The next recheck comes within 250 ms and the wait takes 500, so the page is in by 750 ms. It
  // goes back 750 ms later, and the run ends after another 350.
  await vi.advanceTimersByTimeAsync(800)
  expect(guide?.peek.value).toBe(30)
  await vi.advanceTimersByTimeAsync(1100)
  expect(guide?.peek.value).toBe(0)
  expect(guide?.isRunning.value).toBe(false)
  expect(localStorage.getItem('hasSeenHomeGuide_v2')).toBe('1')
})
