/*
 * Covers what happens before and around the login: the loading page on its own and under the phone
 * application, the functions on `window`, the way home from a closed route and the clearing of old
 * speech. Listeners and injected objects are set up before the navigation they concern, because
 * the page may use them as soon as it loads.
 */
import { errorsOf, expect, test } from './support/support.ts'

test('behind the loading page the client opens and asks for a login', async ({ page }) => {
  const errors = errorsOf(page)
  const isCardAsked = page.waitForRequest('**/api/server/chatcard-status')
  await page.goto('/loading.html')
  await expect(page.locator('#stageTxt')).toHaveText('正在校验你的会话…')
  await page.waitForURL((address) => address.pathname === '/')
  await expect(page.locator('#app input').first()).toBeVisible()
  await isCardAsked // From the start on, not half a minute after the login
  expect(errors).toEqual([])
})

test('the phone application drives the loading page, until a failed start ends it', async ({ page }) => {
  // Put in place before the page's own scripts run, so they find the bridge from their first line
  // on.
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
  // A failure is final: `done` after it mustn't mark the page as finished, and no animation may
  // still be running.
  await drive('done')
  await expect(page.locator('#loading')).not.toHaveClass(/done/)
  const moving = () => document.getAnimations().filter(({ playState }) => playState === 'running').length
  expect(await page.evaluate(moving)).toBe(0)
})

test('the window functions are there before anybody logs in', async ({ page }) => {
  await page.goto('/')
  await expect(page.getByLabel('手机号')).toBeVisible()
  const names = `showToast __rerevConfirm __rerevPrompt openImagePreview showChatcardAlert __rerevGoBack __setStoryTop
    __syncTopbarStatusBar __clearAccountLocalData __rerevDismissKeyboard __petNotify __stopPetWatch __openMusicPlayer`
  const missing = await page.evaluate(
    (all) => all.filter((name) => typeof Reflect.get(window, name) !== 'function'),
    names.split(/\s+/),
  )
  expect(missing).toEqual([])
  // With nothing to go back from, the function answers false.
  expect(await page.evaluate('__rerevGoBack()')).toBe(false)
})

test('a closed route leads home', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/story-plaza')
  await expect(page.getByLabel('当前时间')).toBeVisible()
  await expect(page).toHaveURL(/#\/$/)
})

test('speech older than a week is deleted at the start', async ({ page, firstUser }) => {
  // A week is 168 hours, so the two records lie one hour on either side of the limit.
  const hour = 3_600_000
  await firstUser(page)
  await page.goto('/loading.css') // The same origin, without the client
  // Writes the given records and answers with all keys. Both happen in one transaction, so the
  // keys include the new records; an empty list only reads. The connection is closed before
  // answering, so it can't stand in the client's way.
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
  // The client deletes at a moment of its own after the start, hence the polling.
  await expect.poll(() => keysAfter([])).toEqual(['young'])
})
