/*
 * Plays through leaving a screen while its save is still running, under fake timers. Since `ask`
 * agrees, leaving succeeds in all three rows, and only the number of questions tells them apart.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { askBeforeDiscarding, mayLeave, useUnsaved } from './unsaved.ts'

beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

test.each([
  { save: 'succeeds', isAsked: false },
  { save: 'fails', isAsked: true },
  { save: 'gets no answer', isAsked: true },
])('who leaves during a save that $save is asked: $isAsked', async ({ save, isAsked }) => {
  const ask = vi.fn<() => Promise<boolean>>(async () => true)
  askBeforeDiscarding(ask)
  const [isUnsaved, isSaving] = [ref(true), ref(true)]
  const screen = effectScope()
  // The checks and saves live in module-wide sets; without stopping the scope, this row's refs
  // would still count in the next one.
  onTestFinished(() => screen.stop())
  screen.run(() => useUnsaved(() => isUnsaved.value, isSaving))

  const left = mayLeave()
  await vi.advanceTimersByTimeAsync(100)
  expect(ask).not.toHaveBeenCalled()
  if (save === 'succeeds') isUnsaved.value = false
  if (save !== 'gets no answer') isSaving.value = false
  // Together with the first 100 ms this passes the 1000 ms that `mayLeave` waits at most, so the
  // row without an answer gets its question.
  await vi.advanceTimersByTimeAsync(1000)
  expect([await left, ask.mock.calls.length]).toEqual([true, Number(isAsked)])
})
