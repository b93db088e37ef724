/*
 * Plays one puzzle across interruptions: the back key, a return to the screen and a full reload.
 * The count of questions, the credits spent and the clue must come through each of them, and
 * giving up ends the game in the statistics.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('a puzzle is left, resumed after a reload and ends in the statistics', async ({ page, firstUser }) => {
  const errors = errorsOf(page)
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  await firstUser(page)
  await page.goto('/#/ai-games')
  await button(/^海龟汤 ta/).click()
  await page.getByRole('radio', { name: '浓汤' }).click()
  await button('开始游戏').click()
  await button('要条线索').click()
  await expect(page.getByText('本局已花 3 积分')).toBeVisible()

  // The phone's back key leaves the screen from any view
  await page.getByRole('textbox').fill('她认识那个')
  await page.evaluate('__rerevGoBack()')
  await expect(page).not.toHaveURL(/ai-games/)
  await page.goto('/#/ai-games')
  await button(/已问 1\/20 · 已花 3 积分/).click()
  await expect(page.getByRole('textbox')).toHaveValue('她认识那个')
  await button('返回').click()
  await page.reload()
  await button(/已问 1\/20 · 已花 3 积分/).click()
  await expect(page.getByText('线索 1/3 · 占 1 问')).toBeVisible()
  await page.getByRole('textbox').fill('是故意的吗')
  await button('发送').click()
  await button('放弃看汤底').click()
  // The clue took one question and the message sent after the reload another, hence two questions
  // and one clue.
  await expect(page.getByText('放弃 · 用 2 问 · 线索 1 条')).toBeVisible()

  await button('战绩').click()
  await expect(page.getByText(/^海龟汤 · /)).toBeVisible()
  expect(errors).toEqual([])
})
