/*
 * Plays one turn of a preset story and takes it back, judging both by the text of the log.
 */
import { expect, test } from './support.ts'

test.use({ openRoutes: true })

test('a preset is opened, played for a turn, and the turn is taken back', async ({ page, newUser }) => {
  await newUser(page)
  // Set up before the navigation, so the response can't slip by unnoticed.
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
  await expect(page.getByRole('log')).not.toContainText('传达室')
})
