/*
 * Places widgets on the desk from two sides, the catalogue in its iframe and the gallery of
 * components, and checks what the desk then shows. Several steps call functions the client puts on
 * `window`, as the surrounding application would.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('widgets from the catalogue live on the desk, and a full page is not told as success', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  const errors = errorsOf(page)
  await page.goto('/')
  await page.locator('[data-grid="2"]').waitFor()
  await page.goto('/#/widgets')
  const catalogue = page.frameLocator('iframe')
  async function add(name: string, size: string) {
    await catalogue.getByText(name).click()
    await catalogue.getByRole('button', { name: size, exact: true }).click()
    await catalogue.getByRole('button', { name: '5', exact: true }).click()
    await catalogue.getByText(`以 ${size} 添加到桌面`).click()
  }
  await catalogue.getByText('迷你贪吃蛇').click()
  await expect(catalogue.getByRole('dialog')).toBeVisible()
  // With a dialog open inside the iframe, the back key has to close that dialog first and stay on
  // the catalogue.
  await page.evaluate('__rerevGoBack()')
  await expect(catalogue.getByRole('dialog')).toBeHidden()

  await add('倒数日', '4×3')
  await expect(catalogue.getByText('已直接放置到桌面 · 第 5 页 · 4×3')).toBeVisible()
  await add('音乐频谱', '4×3')
  // Two widgets of 4×3 already lie on page 5, so the third finds no room. The page must say so,
  // and the catalogue's count must read 4 afterwards.
  await add('喵喵摆件', '4×3')
  await expect(page.getByText('该页已满，换一页再放')).toBeVisible()
  await expect(catalogue.getByText('已添加 4 个')).toBeVisible()

  await catalogue.getByLabel('返回').click()
  await page.locator('[data-grid="5"]').waitFor()
  // The bridge for the catalogue has to be gone from `window` once that screen is left.
  expect(await page.evaluate('"__widgetsBridge" in window')).toBe(false)
  await page.evaluate('__switchHomePage(document.querySelectorAll("[data-grid]").length)')
  await page.locator('[data-widget="count"]').click()
  await page.getByRole('button', { name: '3月', exact: true }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.locator('[data-widget="count"]')).toContainText('纪念日 · 天')
  expect(await page.evaluate('localStorage.rerev_countdown_date')).toBe('2026-03-01')

  await page.locator('[data-widget="music"]').click()
  // Playback starts some time after the click, so the position is polled; above 0 it is really
  // playing.
  await expect.poll(() => page.evaluate('__rerevSharedAudio.currentTime')).toBeGreaterThan(0)
  await page.locator('[data-widget="music"]').click()
  expect(await page.evaluate('__rerevSharedAudio.paused')).toBe(true)
  expect(errors).toEqual([])
})

test('a note written in the gallery is placed, and the reset takes it off the desk', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  const preview = page.locator('[data-preview="note"]')
  async function write(text: string) {
    await page.goto('/#/components')
    await preview.getByLabel('编辑便签').click()
    await page.getByPlaceholder('写点想记的～').fill(text)
    await page.getByRole('button', { name: '保存' }).click()
  }
  await write(' 买橘子 ')
  await preview.getByText('放到桌面').click()
  // The gallery's own button has the same name, so the last match is taken.
  await page.getByRole('button', { name: '放到桌面' }).last().click()

  await page.getByLabel('搜索软件功能').fill('首页')
  await page.getByRole('menuitem').click()
  // The block's name goes on after this prefix. The text checks below accept a single match only,
  // so they would also fail if rewriting the note placed a second one.
  const placed = page.locator('[data-block^="widget:note:"]')
  await expect(placed).toContainText('买橘子')
  await write('买橘子和梨')
  await page.goto('/#/')
  await expect(placed).toContainText('买橘子和梨')

  await page.goto('/#/components')
  await page.getByText('↺ 一键还原桌面').click()
  await page.getByRole('button', { name: '确定' }).click()
  // Without this wait the count of 0 could pass on a desk that isn't drawn yet.
  await page.locator('[data-grid="2"]').waitFor()
  await expect(placed).toHaveCount(0)
})
