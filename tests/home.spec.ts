/*
 * Drives the home screen by touch and by mouse, and checks where icons, folders and links end up,
 * in several tests after a reload too. `finger` turns raw touch events into press, moveTo and
 * letGo, which share one position and so have to be called in that order. `openApps` swipes to the
 * page of app icons with such a finger and hands it to the test for the drags that follow. Icons
 * are found by their data-block id and pages by their data-grid number.
 */
import type { CDPSession, Locator, Page } from '@playwright/test'
import { expect, test } from './support/support.ts'

interface Point {
  x: number
  y: number
}

/**
 * How long a press rests before it moves, so that it lifts an icon. `openApps` presses for 0 ms
 * instead, which makes the same movement a swipe.
 */
const LIFT_MS = 700
/** A tap right after a drag counts as its end. */
const NO_TAP_MS = 350

const block = (page: Page, id: string) => page.locator(`[data-block="${id}"]`)

/**
 * Gives the point in the coordinates of the viewport, as touch and mouse events expect it. A box
 * at x 40 that is 60 wide gives x 70. An element that isn't visible has no box, and the error
 * tells so before a drag starts from nowhere.
 */
async function middleOf(element: Locator): Promise<Point> {
  const box = await element.boundingBox()
  if (!box) throw new Error('Not on the screen')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/** A finger on the screen of a phone. */
async function finger(page: Page) {
  // Playwright's own touchscreen offers just a tap, while a drag needs its start, moves and end
  // sent one by one.
  const screen: CDPSession = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints })
  // Where the finger is now. It outlives each call, so a second moveTo goes on from the end of the
  // first.
  let at: Point = { x: 0, y: 0 }
  return {
    async press(element: Locator, ms = LIFT_MS) {
      at = await middleOf(element)
      await touch('touchStart', at)
      await page.waitForTimeout(ms)
    },
    async moveTo(to: Point) {
      // Kept apart because `at` changes within the loop, while each step is measured from the
      // start. From x 20 to x 320 the moves go to 70, 120, 170, 220, 270 and, with the sixth,
      // exactly 320.
      const from = at
      for (let step = 1; step <= 6; step++) {
        at = { x: from.x + ((to.x - from.x) * step) / 6, y: from.y + ((to.y - from.y) * step) / 6 }
        await touch('touchMove', at)
      }
    },
    // An end carries no points: it says that no finger is left on the screen.
    letGo: () => touch('touchEnd'),
  }
}

async function openApps(page: Page) {
  await page.goto('/')
  const touch = await finger(page)
  await touch.press(page.getByLabel('当前时间'), 0)
  await touch.moveTo({ x: 20, y: 90 })
  await touch.letGo()
  await expect(block(page, 'app:proactive')).toBeInViewport({ ratio: 1 })
  await page.waitForTimeout(300) // Lets the slide finish
  return touch
}

test.beforeEach(({ page, newUser }) => newUser(page))

test('the first screen knows who talked last, and leads to them and to a starred character', async ({
  page,
  service,
  firstUser,
}) => {
  await firstUser(page)
  const name = '顾砚'
  // Requests made through page.request get no Origin from the browser, as a POST by the page
  // itself would, so it is given here.
  const headers = { origin: new URL(service).origin }
  await page.request.post(`/api/chat/${name}/send`, { headers, data: { message: '晚安' } })
  await page.goto('/')
  await expect(page.getByLabel('当前时间')).toHaveText(/^\d\d:\d\d$/)
  const card = page.getByRole('article')
  await expect(card.getByRole('heading')).toHaveText(name)

  await page.getByRole('button', { name: '添加星标角色' }).tap()
  const picker = page.getByRole('dialog', { name: '添加到首页' })
  await picker.getByRole('button', { name }).tap()
  await expect(picker).toBeHidden()
  await page.getByRole('button', { name, exact: true }).tap()
  await expect(page).toHaveURL(/#\/chat\//)
  // Remembered so that the card's link, tried after going back, can be held to the very same chat
  // as the starred character.
  const chat = page.url()

  await page.goBack()
  await card.getByRole('link', { name: '继续聊天' }).tap()
  await expect(page).toHaveURL(chat)
})

test('the tap after a brisk swipe opens its app', async ({ page }) => {
  await page.goto('/')
  await expect(page.getByLabel('当前时间')).toBeVisible()
  const screen = await page.context().newCDPSession(page)
  // The events carry their own times, so that the swipe is as brisk on a busy machine
  const begin = Date.now() / 1000
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ms: number, ...touchPoints: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: begin + ms / 1000 })
  await touch('touchStart', 0, { x: 320, y: 90 })
  // Five moves of 50 pixels, one for every 20 ms: x goes from 320 to 270 at 20 ms and reaches 70
  // at 100 ms. The finger leaves 5 ms later, still in full motion.
  for (let ms = 20; ms <= 100; ms += 20) await touch('touchMove', ms, { x: 320 - 2.5 * ms, y: 90 })
  await touch('touchEnd', 105)
  // Comes without any pause, unlike the taps after a drag, because it must open the app and not be
  // swallowed as the end of the swipe.
  await block(page, 'app:album').tap()
  await expect(page).toHaveURL(/#\/album/)
})

test('an icon dragged over the edge is on the other page after a reload', async ({ page }) => {
  const touch = await openApps(page)
  // Passed as a string, the call is evaluated in the page, where this global lives and TypeScript
  // doesn't ask for its type.
  await page.evaluate('__addDesktopWidget({ size: "2×2", page: 3, name: "倒数日" })')
  await touch.press(block(page, 'app:proactive').locator('[data-drawn="shown"]'))
  await touch.moveTo({ x: 385, y: 600 })
  // The finger rests near the edge until the page has turned. Moving on sooner could drop the icon
  // on the page it came from.
  await expect(page.locator('[data-grid="3"]')).toBeInViewport({ ratio: 0.9 })
  await touch.moveTo({ x: 250, y: 400 })
  await page.evaluate('__homeBackOne()') // Turns no page while something is held
  await expect(page.locator('.ghost')).toBeVisible()
  await touch.letGo()
  await expect(page.locator('[data-grid="3"]').getByRole('button', { name: '自主发言' })).toBeInViewport()

  await page.reload()
  // Both counts are needed: one icon on page 3 and none on page 2 mean that it was moved, not
  // copied.
  await expect(page.locator('[data-grid="3"] [data-block="app:proactive"]')).toHaveCount(1)
  await expect(page.locator('[data-grid="2"] [data-block="app:proactive"]')).toHaveCount(0)
})

test('two apps make a folder, which gives way when one is carried out', async ({ page }) => {
  const touch = await openApps(page)
  const album = await middleOf(block(page, 'app:album'))
  await touch.press(block(page, 'app:listen'))
  await touch.moveTo(album)
  await touch.letGo()

  await page.waitForTimeout(NO_TAP_MS)
  await expect(page.locator('[data-block^="folder:"]')).toHaveAttribute('data-block', /^folder:\d{13}$/)
  await page.getByRole('button', { name: '文件夹' }).tap()
  await page.getByTitle('重命名').tap()
  await page.getByPlaceholder('文件夹名字').pressSequentially('  常用 ') // Replaces the old name
  await page.keyboard.press('Enter')
  const overlay = page.locator('.folder-overlay')
  await expect(overlay.getByRole('heading')).toHaveText('常用')

  // The same touch goes on after the folder closes: the press lifts the icon out of the overlay,
  // and moveTo carries it over the page beneath.
  await touch.press(overlay.getByRole('button', { name: '一起听' }))
  await expect(overlay).toBeHidden()
  await touch.moveTo({ x: 330, y: 650 })
  await touch.letGo()
  await expect(page.getByText('已移出文件夹')).toBeVisible()
  // With one app left, the folder itself is gone and both apps are blocks of their own again.
  await expect(page.locator('[data-block^="folder:"]')).toHaveCount(0)
  await expect(block(page, 'app:album')).toBeInViewport()
  await expect(block(page, 'app:listen')).toBeInViewport()
})

test('a mouse drops an icon on the delete strip, a question protects it, and it can come back', async ({
  page,
}) => {
  await openApps(page)
  // Measures the icon anew at each call, then rests as long as a finger would. The five steps give
  // the page movements to follow instead of a single jump to the strip at the top.
  const dropOnStrip = async () => {
    const { x, y } = await middleOf(block(page, 'app:album'))
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.waitForTimeout(LIFT_MS)
    await page.mouse.move(200, 20, { steps: 5 })
    await page.mouse.up()
  }
  await dropOnStrip()
  const question = page.getByRole('dialog')
  await expect(question).toContainText('删除「相册」？')
  await question.getByRole('button', { name: '取消' }).click()
  await expect(question).toBeHidden()
  await expect(block(page, 'app:album')).toBeVisible()

  await dropOnStrip()
  await question.getByRole('button', { name: '确定' }).click()
  await expect(block(page, 'app:album')).toHaveCount(0)
  await page.reload()
  // The neighbour comes first because a count of 0 also holds on a page that has drawn nothing
  // yet.
  await expect(block(page, 'app:listen')).toHaveCount(1)
  await expect(block(page, 'app:album')).toHaveCount(0)

  // Where the question said, and on a start that hasn't shown the home screen yet
  await page.goto('/#/settings-hub')
  // Going to another hash keeps the document that is already loaded, so it takes this reload to
  // start the client on the settings page.
  await page.reload()
  await page.getByRole('button', { name: '恢复默认图标' }).click()
  await expect(page.getByText('已恢复 1 个图标')).toBeVisible()
  await expect(block(page, 'app:album')).toHaveCount(1)
})
