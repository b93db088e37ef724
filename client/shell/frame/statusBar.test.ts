import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userStore } from '../stores/userStore.ts'
import { useStatusBar } from './statusBar.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  { where: 'with a page on the screen', loggedIn: true, colour: '#FFFFFF' },
  { where: 'at the login page that took its place', loggedIn: false, colour: null },
])('$where the status bar has the colour $colour', ({ loggedIn, colour }) => {
  vi.stubGlobal('fetch', async () => Response.json({ code: 1 }))
  userStore.loggedIn = true
  const screen = mount({
    setup: useStatusBar,
    render: () => null,
  })
  if (!loggedIn) {
    userStore.loggedIn = false
    screen.unmount()
  }
  vi.advanceTimersByTime(1000)
  expect(window.__statusBarColorOverride).toBe(colour)
})
