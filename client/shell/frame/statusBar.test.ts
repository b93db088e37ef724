/*
 * Mounts a bare component around useStatusBar, with the real router and user store, and reads what
 * it leaves on the window and the root element. The clock is faked because the colour is painted
 * from timers, which a test must move on by hand.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../testing/fakeService.ts'
import { router } from '../router.ts'
import { userStore } from '../stores/userStore.ts'
import { useStatusBar } from './statusBar.ts'

// A navigation compiles its screen, which takes a busy machine longer than a test may usually last
vi.setConfig({ testTimeout: 60_000 })

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 12) }) // By day
  fakeService({ '*': { code: 1 } })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  { where: 'with a page on the screen', loggedIn: true, colour: '#FFFFFF' },
  { where: 'at the login page that took its place', loggedIn: false, colour: null },
])('$where the status bar has the colour $colour', ({ loggedIn, colour }) => {
  userStore.loggedIn = true
  const screen = mount({
    setup: useStatusBar,
    render: () => null,
  })
  if (!loggedIn) {
    // Logged out before the unmount, while the timers of the mount are still pending. They fire
    // afterwards and must not paint over the null that the unmount leaves.
    userStore.loggedIn = false
    screen.unmount()
  }
  // Passes both timers set by the mount, at 80 and 400 ms.
  vi.advanceTimersByTime(1000)
  expect(window.__statusBarColorOverride).toBe(colour)
})

test('a chat keeps its background when it is opened once more, and takes it along when it is left', async () => {
  const { style } = document.documentElement
  const screen = mount({ setup: useStatusBar, render: () => null })
  await router.push('/private-chat?aid=7')
  style.setProperty('--active-page-bg', 'url(/sea.png)')
  // The router reports a push to the current address as a failed navigation, and on a failure the
  // background isn't cleared.
  await router.push('/private-chat?aid=7')
  expect(style.getPropertyValue('--active-page-bg')).toBe('url(/sea.png)')
  // The background goes as soon as the navigation ends; the clock isn't moved for it.
  await router.push('/me')
  expect(style.getPropertyValue('--active-page-bg')).toBe('')
  screen.unmount()
})
