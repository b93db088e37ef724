/*
 * Drives `useComposing` with a stubbed visual viewport, whose height a test can change by hand,
 * and with waits that let the watchdog run. The returned state and the number of `blur` calls show
 * how the composing ended.
 */
import { expect, test, vi } from 'vitest'
import { mountComposable } from '../../testing/mountScreen.ts'
import { useComposing } from './useComposing.ts'

async function focusInput() {
  const viewport = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0 })
  vi.stubGlobal('visualViewport', viewport)
  const blur = vi.fn<() => void>()
  const { state, wait } = await mountComposable(() => useComposing(() => {}, blur))
  state.noteFocus()
  return { ...state, viewport, blur, wait }
}

test('with a hardware keyboard the composing layout ends, and the input keeps its focus', async () => {
  const { isComposing, blur, wait } = await focusInput()
  await wait(500)
  expect(isComposing.value).toBe(true)
  // By 1000 ms the watchdog has run after the 600 ms within which a keyboard is due.
  await wait(500)
  expect([isComposing.value, blur.mock.calls.length]).toEqual([false, 0])
})

test('an on-screen keyboard that closes without an event ends the composing and the focus', async () => {
  const { isComposing, viewport, blur, wait } = await focusInput()
  viewport.height -= 300
  viewport.dispatchEvent(new Event('resize'))
  await wait(3000)
  expect(isComposing.value).toBe(true)
  // No resize is dispatched here, so only the watchdog can notice the regained height.
  viewport.height += 300
  await wait(300)
  expect([isComposing.value, blur.mock.calls.length]).toEqual([false, 1])
})
