/*
 * Follows a user through the square: signing in and using a chat card, then drawing at the grid
 * and handing in a task. Both tests collect page errors from before the user is set up and expect
 * none at the end. The draws reach the real service, and just the lot in its answer is replaced on
 * the way back.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('a user signs in, buys a chat card and starts it', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/square')
  await page.getByRole('button', { name: '签到 +10' }).click()
  await expect(page.getByText('连续签到 1 天')).toBeVisible()

  await page.getByRole('tab', { name: '积分商城' }).click()
  // Looked for within its group, since a button with this label can stand on other goods too.
  await page.getByRole('group', { name: '畅聊日卡' }).getByRole('button', { name: '兑换' }).click()
  await page.getByRole('button', { name: '确认兑换' }).click()
  await page.getByRole('button', { name: '快去使用吧' }).click()
  await page.getByRole('button', { name: '立即使用' }).click()
  await expect(page.getByText('使用中')).toBeVisible()
  await expect(page.getByText('畅聊卡生效中')).toBeAttached()
  expect(errors).toEqual([])
})

test('the grid shows the lot that the service drew, and a task takes a screenshot', async ({
  page,
  newUser,
}) => {
  test.slow() // Each draw alone takes over five seconds
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/square')
  await page.getByRole('button', { name: '好运九宫格' }).click()
  await page.getByRole('img', { name: /奖品：.+/ }).waitFor()
  for (const { lot, told, answer } of [
    { lot: { name: '谢谢参与', type: 'none' }, told: '谢谢参与', answer: '好的' },
    { lot: { name: '5 积分', type: 'credit' }, told: '获得 5 积分', answer: '收下' },
  ]) {
    // The draw itself is left to chance, which a test can't wait for
    await page.route('**/grid/play', async (route) => {
      // The draw is really made, and its answer is kept except for the prize's name, type and
      // rarity. In the second round the newer handler is asked first, so its 5 points win over the
      // first lot.
      const drawn = await (await route.fetch()).json()
      await route.fulfill({ json: { ...drawn, prize: { ...drawn.prize, ...lot, rarity: 'common' } } })
    })
    await page.getByRole('button', { name: '开始', exact: true }).click()
    const result = page.getByRole('dialog', { name: told, exact: true })
    await result.getByRole('button', { name: answer }).click()
    await expect(result).toBeHidden()
    // With 1 ms there is no time to wait: a wrong message that shows briefly would otherwise be
    // gone before the check gave up.
    await expect(page.getByText('获得 谢谢参与')).toBeHidden({ timeout: 1 })
  }
  await expect(page.getByText('🎉 获得 5 积分')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()

  await page.getByRole('button', { name: '晒出你们的日常' }).click()
  await page.getByRole('button', { name: '提交任务' }).click()
  await page.getByRole('button', { name: '微博' }).click()
  await page.getByLabel('内容链接').fill('https://example.com/post')
  // The page's own picture serves as the upload, a real PNG held in memory.
  const buffer = await page.screenshot()
  await page.locator('input[type="file"]').setInputFiles({ name: 'post.png', mimeType: 'image/png', buffer })
  await page.getByRole('button', { name: '提交', exact: true }).click()
  await expect(page.getByText('待审核', { exact: true })).toBeVisible()
  expect(errors).toEqual([])
})
