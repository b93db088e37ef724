/*
 * Binds a simulated WeChat account from a second browser page, sends a message there and follows
 * it into the app. The app's page and the phone's page are watched in turn, as a step on one has
 * to show on the other, up to the unbinding that makes the phone's address invalid.
 */
import { beginWechatBinding, scanCode } from '../support/channelSteps.ts'
import { errorsOf, expect, test } from '../support/support.ts'

test('consent, scan the code, talk from outside, find it in the app, unbind', async ({
  page,
  browser,
  newUser,
}) => {
  test.slow()
  const errors = errorsOf(page)
  await newUser(page)
  await beginWechatBinding(page)

  // Another device, without the login
  const phone = await browser.newPage()
  await phone.goto(await scanCode(page))
  await expect(phone.getByText('这是模拟页面')).toBeVisible()
  await expect(page.getByText('已扫码，请在微信里确认')).toBeVisible()
  await phone.getByRole('button', { name: '确认绑定' }).click()
  // The two dialogs come one after the other, and the first must be closed to reach the second.
  for (const name of ['微信接入成功', '控制面板用法'])
    await page.getByRole('dialog', { name }).getByRole('button', { name: '知道了' }).click()

  await phone.getByLabel('消息').fill('今天去看海了')
  await phone.getByRole('button', { name: '发送' }).click()
  await expect(phone.locator('.line:not(.own)').first()).toBeVisible()
  await expect(page.getByText('已回复·模拟微信号')).toBeVisible({ timeout: 15_000 })

  await page.getByRole('button', { name: '解绑微信' }).click()
  await page.getByRole('dialog', { name: '解绑微信确认' }).getByRole('button', { name: '解绑' }).click()
  await expect(page.getByRole('button', { name: '开始绑定' })).toBeVisible()
  await expect(phone.getByRole('heading', { name: '地址已失效' })).toBeVisible()
  await phone.close()

  // The address below names no character, so the chat learns from this entry whose it is.
  await page.evaluate(() =>
    sessionStorage.setItem('pc_agent', JSON.stringify({ id: 'a1700000000002', name: '苏晚' })),
  )
  await page.goto('/#/private-chat')
  await expect(page.getByText('今天去看海了', { exact: true })).toBeVisible()
  expect(errors).toEqual([])
})
