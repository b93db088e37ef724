/*
 * Plays the story screens from both entrances: a ready-made preset, and a world made up from the
 * user's own text. Buttons are found by name without picking the first match, so a second button
 * that fits the same name fails the step.
 */
import { expect, test } from '../support/support.ts'

test.use({ openRoutes: true })

test('a preset is opened, played for a turn, and the turn is taken back', async ({ page, newUser }) => {
  await newUser(page)
  // The wait is set up before the page opens, so a quick response can't be missed.
  const presets = page.waitForResponse('**/api/story/presets')
  await page.goto('/#/story')
  await (await presets).finished()
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).click()

  await tap(/群像剧/)
  await tap('翻开这一卷')
  await tap('去「传达室」看看')
  await expect(page.getByRole('button', { name: '问问阿婆' })).toBeVisible({ timeout: 20_000 })
  await expect(page.getByRole('log')).toContainText('苏老师连夜重抄了维修账')

  await tap('这一卷的动作')
  await tap(/回到上一轮/)
  // The place was named only by the turn just played, so its absence shows that the turn is gone.
  await expect(page.getByRole('log')).not.toContainText('传达室')
})

test('an invented world is started, and then stands in the study', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/story')
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).click()

  await tap(/短篇先玩/)
  await tap(/进入一卷/)
  await page
    .getByRole('textbox')
    .fill('故事叫《回信》。台风要来的夜里，我回到海边的灯塔，桌上放着一封昨天写的信。')
  await tap(/写好了/)
  await tap(/下一步/)
  await page.getByPlaceholder('名字', { exact: true }).first().fill('老顾')
  await tap('开始这一卷')
  await expect(page.getByText(/同场 · 老顾/)).toBeVisible()

  await page.goto('/#/my-study')
  await tap(/回信 原创 · 第 1 章 · 未开读/)
  await expect(page.getByRole('button', { name: '翻开这一卷' })).toBeVisible()
})
