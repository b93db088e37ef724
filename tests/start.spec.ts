import type { Page } from '@playwright/test'
import { logIn } from './login.ts'
import { expect, test } from './support.ts'

/** Errors that reach nobody but the page. */
function errorsOf(page: Page) {
  const errors: string[] = []
  page.on('pageerror', ({ message }) => errors.push(message))
  page.on('console', (line) => {
    if (/content security policy/i.test(line.text())) errors.push(line.text())
  })
  return errors
}

test('behind the loading page the client opens and asks for a login', async ({ page }) => {
  const errors = errorsOf(page)
  await page.goto('/loading.html')
  await expect(page.locator('#stageTxt')).toHaveText('正在校验你的会话…')
  await page.waitForURL((address) => address.pathname === '/')
  await expect(page.locator('#app input').first()).toBeVisible()
  expect(errors).toEqual([])
})

test('the phone application drives the loading page, until a failed start ends it', async ({ page }) => {
  await page.addInitScript(() => Object.assign(window, { AndroidBridge: {} }))
  await page.goto('/loading.html')
  type Controller = Record<'setStage' | 'setProgress' | 'fail' | 'done', (value?: unknown) => void>
  const drive = (step: keyof Controller, value?: unknown) =>
    page.evaluate(
      ([name, given]) => {
        const { whLoading } = window as unknown as { whLoading: Controller }
        whLoading[name as keyof Controller](given)
      },
      [step, value] as const,
    )
  await drive('setStage', '正在启动本地服务…')
  await drive('setProgress', 95)
  await expect(page.locator('#stageTxt')).toHaveText('正在启动本地服务…')
  await expect(page.locator('#barFill')).toHaveAttribute('style', /width: 95%/)
  await drive('fail')
  await drive('done')
  await expect(page.locator('#loading')).not.toHaveClass(/done/)
  const moving = () => document.getAnimations().filter(({ playState }) => playState === 'running').length
  expect(await page.evaluate(moving)).toBe(0)
})

test('every route opens its screen, the closed ones lead home', async ({ page, context, service }) => {
  test.slow()
  const errors = errorsOf(page)
  await logIn(context, service)
  await page.goto('/')
  await expect(page.locator('.app-root')).toBeVisible()
  const visits = await page.evaluate(async () => {
    const { __rerevRouter: router } = window as unknown as { __rerevRouter: import('vue-router').Router }
    const led: Record<string, string> = {}
    for (const { path } of router.options.routes) {
      const address = path.replace(':name', 'privacy').replace(/:\w+/, 'demo')
      await router.push(address)
      await new Promise((resolve) => setTimeout(resolve, 50))
      if (router.currentRoute.value.path !== address) led[address] = router.currentRoute.value.path
    }
    return { led, count: router.options.routes.length }
  })
  expect(visits).toEqual({
    count: 59,
    led: { '/pet-panel': '/', '/story': '/', '/story-plaza': '/', '/my-study': '/' },
  })
  expect(errors).toEqual([])
})

test('speech older than a week is deleted at the start', async ({ page, context, service }) => {
  const hour = 3_600_000
  await logIn(context, service)
  await page.goto('/loading.css') // The same origin, without the client
  const keysAfter = (writes: [key: string, age: number][]) =>
    page.evaluate(
      (records) =>
        new Promise<unknown>((resolve, reject) => {
          const opening = indexedDB.open('rerev_tts_cache', 1)
          opening.onupgradeneeded = () => opening.result.createObjectStore('audio')
          opening.onerror = reject
          opening.onsuccess = () => {
            const store = opening.result.transaction('audio', 'readwrite').objectStore('audio')
            for (const [key, age] of records)
              store.put({ key, blob: new Blob(['a']), t: Date.now() - age }, key)
            const asking = store.getAllKeys()
            asking.onsuccess = () => {
              opening.result.close()
              resolve(asking.result)
            }
          }
        }),
      writes,
    )
  expect(
    await keysAfter([
      ['old', 169 * hour],
      ['young', 167 * hour],
    ]),
  ).toHaveLength(2)
  await page.goto('/')
  await expect.poll(() => keysAfter([])).toEqual(['young'])
})
