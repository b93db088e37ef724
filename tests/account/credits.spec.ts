/*
 * Follows credits from a check-in and a paid order into the balance and the ledger, and then a
 * profile and a feedback with pictures. The payment happens in a popup of its own, so the first
 * page has to ask for the new balance afterwards.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('a check-in and a paid order raise the balance and stand in the ledger', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/me')
  await page.getByRole('button', { name: '签到', exact: true }).click()
  await expect(page.getByText('连续签到 1 天 · 明日可继续')).toBeVisible()

  await page.getByRole('link', { name: '充值' }).click()
  await page.getByRole('button', { name: '600 积分' }).click()
  // Listened for before the click, as the popup could otherwise open unnoticed.
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', { name: '支付宝支付' }).click()
  const payPage = await opened
  await payPage.getByRole('button', { name: '支付' }).click()
  await expect(payPage.getByText('已支付')).toBeVisible()
  await payPage.close()
  await page.getByRole('button', { name: '刷新积分' }).click()
  // 500 from the beginning, 10 for the check-in and 600 bought. The ledger below lists the same
  // three, newest first.
  await expect(page.getByText('1,110')).toBeVisible()

  await page.goto('/#/credits-detail')
  await expect(page.locator('.ledger-amount')).toHaveText(['+600', '+10', '+500'])
  expect(errors).toEqual([])
})

test('the profile keeps a nickname and a cover, and feedback takes its scaled screenshot along', async ({
  page,
  newUser,
}) => {
  const picture = 'client/public/pictures/sea.webp'
  await newUser(page)
  await page.goto('/#/profile')
  await page.locator('input[type=file]').last().setInputFiles(picture)
  await expect(page.getByText('封面已更换')).toBeVisible()
  await page.getByRole('button', { name: '昵称' }).click()
  await page.getByPlaceholder('输入昵称').fill('阿海')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText('已保存')).toBeVisible()
  await page.goto('/#/me')
  // The heading is looked for inside the element with a cover, so this one line proves that both
  // changes were kept.
  await expect(page.locator('.has-cover').getByRole('heading', { name: '阿海' })).toBeVisible()

  await page.goto('/#/customer-service')
  await page.getByPlaceholder('描述你遇到的问题').fill('封面有点糊')
  await page.locator('input[type=file]').setInputFiles(picture)
  const sent = page.waitForRequest('**/api/feedback')
  await page.getByRole('button', { name: '提交反馈' }).click()
  // The file is a WebP; JPEG in the request shows that the client has redrawn it before sending.
  expect((await sent).postData()).toContain('data:image/jpeg')
  await expect(page.getByRole('article')).toContainText('待处理')
})
