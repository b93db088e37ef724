/*
 * Follows a conversation with a character through the page: sending, failing and retrying,
 * reloading, scrolling back, showing markup and changing the character during a reply. Small
 * locators tell the user's rows from the character's, and `say` sends a line without waiting for
 * its answer. Tests that need the answer therefore register their own wait first. Some replace or
 * hold network answers by routes, so that failures and delays come at a known moment.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../support/support.ts'

const chat = (slug: string) => `/#/chat/${encodeURIComponent(slug)}`
const rows = (page: Page) => page.locator('.row')
const ownWords = (page: Page, text: string) => page.locator('.row.user').filter({ hasText: text })
const replies = (page: Page) => page.locator('.row.assistant')

async function say(page: Page, text: string) {
  await page.getByPlaceholder('说点什么...').fill(text)
  await page.getByRole('button', { name: '发送', exact: true }).click()
}

/** True when the last message can be seen whole, above the input row. */
const isLastInView = (page: Page) =>
  page.evaluate(() => {
    const last = Array.from(document.querySelectorAll('.row')).at(-1)?.getBoundingClientRect()
    const list = document.querySelector('.list')?.getBoundingClientRect()
    // One pixel of overhang at the bottom is allowed for fractional layout. A row taller than the
    // list can never pass, as its top would lie above the list.
    return Boolean(last && list && last.bottom <= list.bottom + 1 && last.top >= list.top)
  })

test('a character answers, and everything is there again after a reload', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto(chat('林小满'))
  const answered = page.waitForResponse('**/send')
  await say(page, '你好呀，我是阿树')
  await expect(ownWords(page, '你好呀，我是阿树')).toBeVisible()
  await expect(page.getByPlaceholder('说点什么...')).toBeFocused()
  await answered
  // A reply comes in several bubbles, a second or two apart; the notice shows once the last one stands
  await expect(page.locator('.row.user ~ .row.assistant .notice')).toBeVisible({ timeout: 15_000 })
  await expect.poll(() => isLastInView(page)).toBe(true)

  // The texts are read only after the notice and the scrolling have settled. Compared as an array,
  // they must agree in number and order, so a lost or doubled bubble fails as well.
  const said = await page.locator('.row .bubble').allTextContents()
  await page.reload()
  await expect(page.locator('.row .bubble')).toHaveText(said)
})

test('a message that could not be sent says so, and goes out when tried again', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto(chat('林小满'))
  await page.route('**/send', (route) => route.fulfill({ status: 500, json: { error: '服务出错了' } }))
  await say(page, '在忙吗')
  await expect(page.getByText('发送失败: 服务出错了')).toBeVisible()
  // Without this the retry would meet the same made-up error and could not succeed.
  await page.unroute('**/send')
  await page.getByRole('button', { name: '↻ 重试' }).click()
  await expect(page.getByRole('button', { name: '↻ 重试' })).toBeHidden()
  await expect(page.locator('.row.user ~ .row.assistant').first()).toBeVisible()
})

test('scrolling back brings older messages and keeps the place of those being read', async ({
  page,
  firstUser,
}) => {
  await firstUser(page)
  await page.goto(chat('林小满'))
  await expect(rows(page).first()).toBeAttached()
  await page.waitForLoadState('networkidle')
  const newest = await rows(page).last().textContent()
  // Only a request with `before=` counts, which the first load of the history may not satisfy. It
  // is registered ahead of the scrolling that triggers it.
  const history = page.waitForResponse(/history\?.*before=/)
  const jumps = await page.evaluate(async () => {
    const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))
    const list = document.querySelector('.list')
    let largest = 0
    // At most 110 steps of 80 pixels, so 8800 pixels in all. Reaching the top early does not end
    // the loop, which leaves time for older rows to arrive.
    for (let step = 0; list && step < 110; step++) {
      const middle = list.getBoundingClientRect().top + list.clientHeight / 2
      // The row being read is the first whose lower edge lies below the middle of the list.
      const read = Array.from(document.querySelectorAll('.row')).find(
        (row) => row.getBoundingClientRect().bottom > middle,
      )
      const before = read?.getBoundingClientRect().top ?? 0
      // Near the top less than 80 may be left: with `scrollTop` at 30 the row should move by 30,
      // and at 0 it should stay where it is.
      const wanted = Math.min(80, list.scrollTop)
      list.scrollTop -= wanted
      // A frame's callback runs before that frame is painted, so a second one lets the page react
      // to the scrolling before the row is measured.
      await frame()
      await frame()
      // A row that went from 300 to 380 after a step of 80 gives 380 - 300 - 80 = 0. Had 200
      // pixels of older messages pushed it down uncorrected, it would give 200. A row no longer in
      // the document has no position and is passed over.
      if (read?.isConnected)
        largest = Math.max(largest, Math.abs(read.getBoundingClientRect().top - before - wanted))
    }
    return largest
  })
  await history
  expect(jumps).toBeLessThan(40) // A line with the time may come or go between the rows
  expect(await rows(page).count()).toBeGreaterThan(50)

  await say(page, '翻到以前的聊天了')
  await expect(ownWords(page, '翻到以前的聊天了')).toBeInViewport()
  // The sent line or its reply must now stand last, in place of the row remembered before the
  // scrolling.
  expect(await rows(page).last().textContent()).not.toBe(newest)
})

test('the markup of a message is shown, and a tap opens its picture', async ({ page, newUser }) => {
  await newUser(page)
  const picture = '/api/market/stickers/download/pack_builtin_yellow/s01'
  const content = `**重** [大哭] [点我](https://a.cn/?a=1&b=2) ![图](${picture}) <img src=x onerror=alert(1)>`
  await page.route('**/history', (route) =>
    route.fulfill({ json: [{ role: 'assistant', content, ts: '20260105_213000_000000' }] }),
  )
  await page.goto(chat('林小满'))
  const words = page.locator('.words')
  await expect(words.locator('strong')).toHaveText('重')
  await expect(words.getByAltText('大哭')).toBeVisible()
  const link = words.getByRole('link', { name: '点我' })
  await expect(link).toHaveAttribute('href', 'https://a.cn/?a=1&b=2')
  await expect(link).toHaveAttribute('target', '_blank')
  await words.locator(`img[src="${picture}"]`).click()
  await expect(page.locator(`#layers img[src="${picture}"]`)).toBeVisible()
})

test('a reply on its way stays with its own character', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto(chat('林小满'))
  let release = () => {}
  // The executor runs at once, so `release` is the real resolver before any request can reach the
  // route.
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  await page.route('**/send', async (route) => {
    await held
    await route.continue()
  })
  await say(page, '只说给小满听')
  // The request must have left the page before the character changes, or there would be no reply
  // on its way.
  await page.waitForRequest('**/send')
  // Without its leading slash the address is a bare fragment such as `#/chat/…`. The document
  // stays loaded, and with it the pending request.
  await page.evaluate((path) => location.assign(path), chat('顾砚').slice(1))
  await expect(page.locator('.page-topbar')).toContainText('顾砚')
  const answered = page.waitForResponse('**/send')
  release()
  await answered
  await page.waitForTimeout(2500) // As long as two bubbles would take to come
  await expect(page.getByText('只说给小满听')).toBeHidden()
  await expect(page.locator('.page-topbar')).toContainText('顾砚')

  await page.evaluate((path) => location.assign(path), chat('林小满').slice(1))
  await expect(ownWords(page, '只说给小满听')).toBeVisible()
  await expect(replies(page).last()).toBeVisible()
})
