/*
 * Drives the real router through its guards: old or blocked addresses, a screen that fails to
 * load, and the way back from a create screen. The router and the tab's storage are shared, so
 * tests that depend on the starting page push it first.
 */
import { expect, test, vi } from 'vitest'
import { tabStorage } from '../kit/storage.ts'
import { toasts } from './notices/notices.ts'
import { createBackTarget, router } from './router.ts'

// A navigation compiles its screen, which takes a busy machine longer than a test may usually last
vi.setConfig({ testTimeout: 60_000 })

test.each(['/story', '/story/7', '/pet-panel/x', '/my-study?a=1'])('%s leads home', async (path) => {
  await router.push('/me')
  await router.push(path)
  expect(router.currentRoute.value.fullPath).toBe('/')
})

test("the user stays, and hears of it, when a screen can't be loaded", async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const forget = router.addRoute({ path: '/lost', component: () => Promise.reject(new Error('offline')) })
  await router.push('/me')
  await expect(router.push('/lost')).rejects.toThrow('offline')
  forget()
  expect(router.currentRoute.value.path).toBe('/me')
  expect(toasts.value.at(-1)?.text).toBe('页面加载失败，请稍后重试')
})

test('a create screen leads back to where the user came from', async () => {
  // Entering `/create` stores `/characters`. The next step goes from one create screen to another,
  // so it doesn't overwrite that.
  await router.push('/characters')
  await router.push('/create')
  await router.push('/agent?tab=create')
  expect(createBackTarget()).toBe('/characters')
})

// Anything without a leading slash, or that is itself a create screen, gives the fallback; a bare
// `/agent` gets `tab=list`.
test.each([
  [undefined, '/me'],
  ['/create?x=1', '/me'],
  ['https://evil.cn', '/me'],
  ['/agent', '/agent?tab=list'],
  ['/agent?tab=create', '/me'],
  ['/agent?tab=groupchat', '/agent?tab=groupchat'],
])('from %s back to %s', (stored, expected) => {
  if (stored) tabStorage.setText('mi-rel-create-back', stored)
  expect(createBackTarget('/me')).toBe(expected)
})
