import { errorsOf, expect, test } from '../support/support.ts'

test('a user signs in, buys a chat card and starts it', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/square')
  await page.getByRole('button', { name: '签到 +10' }).click()
  await expect(page.getByText('连续签到 1 天')).toBeVisible()

  await page.getByRole('tab', { name: '积分商城' }).click()
  await page.getByRole('group', { name: '畅聊日卡' }).getByRole('button', { name: '兑换' }).click()
  await page.getByRole('button', { name: '确认兑换' }).click()
  await page.getByRole('button', { name: '快去使用吧' }).click()
  await page.getByRole('button', { name: '立即使用' }).click()
  await expect(page.getByText('使用中')).toBeVisible()
  await expect(page.getByText('畅聊卡生效中')).toBeAttached()
  expect(errors).toEqual([])
})

test('the grid shows the prize that the service drew, and a task takes a screenshot', async ({
  page,
  newUser,
}) => {
  test.slow() // The draw alone takes over five seconds
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/square')
  await page.getByRole('button', { name: '好运九宫格' }).click()
  await page.getByRole('img', { name: /奖品：.+/ }).waitFor()
  const drawn = page.waitForResponse('**/grid/play')
  await page.getByRole('button', { name: '开始', exact: true }).click()
  const { prize } = await (await drawn).json()
  await page
    .getByRole('dialog', { name: `获得 ${prize.name}` })
    .getByRole('button', { name: '收下' })
    .click()
  await page.getByRole('button', { name: '关闭' }).click()

  await page.getByRole('button', { name: '晒出你们的日常' }).click()
  await page.getByRole('button', { name: '提交任务' }).click()
  await page.getByRole('button', { name: '微博' }).click()
  await page.getByLabel('内容链接').fill('https://example.com/post')
  const buffer = await page.screenshot()
  await page.locator('input[type="file"]').setInputFiles({ name: 'post.png', mimeType: 'image/png', buffer })
  await page.getByRole('button', { name: '提交', exact: true }).click()
  await expect(page.getByText('待审核', { exact: true })).toBeVisible()
  expect(errors).toEqual([])
})
