/*
 * Binds an agent to an outside chat and follows one message through it. One page is the app, the
 * other plays the phone, and they are linked only by the address in the QR code. The order
 * matters: consent comes before binding, the phone confirms before it writes, and the history is
 * looked up in the app after the unbinding.
 */
import type { Page } from '@playwright/test'
import jsQR from 'jsqr'
import sharp from 'sharp'
import { errorsOf, expect, test } from './support.ts'

async function readAndAgree(page: Page) {
  const sheet = page.getByRole('dialog', { name: '第三方通道风险确认' })
  await expect(sheet.getByRole('button', { name: '我已阅读并同意' })).toBeDisabled()
  // The button is disabled until the text has been scrolled to its end.
  await sheet.locator('.sheet-body').evaluate((area) => area.scrollTo(0, area.scrollHeight))
  await sheet.getByRole('button', { name: '我已阅读并同意' }).click()
  await expect(sheet).toBeHidden()
}

async function scanCode(page: Page) {
  const picture = await page.getByAltText('二维码').screenshot()
  // jsQR expects four bytes per pixel, hence the added alpha channel and the raw buffer. An empty
  // result means that no code was found.
  const { data, info } = await sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data ?? ''
}

test('consent, scan the code, talk from outside, find it in the app, unbind', async ({
  page,
  browser,
  newUser,
}) => {
  test.slow()
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/chat-access')
  await readAndAgree(page)
  await page.getByRole('button', { name: '微信接入' }).click()
  await page.getByRole('button', { name: '苏晚' }).click()
  await page.getByRole('button', { name: '去阅读' }).click()
  await readAndAgree(page)
  await page.getByRole('button', { name: '开始绑定' }).click()

  // Another device, without the login
  const phone = await browser.newPage()
  await phone.goto(await scanCode(page))
  await expect(phone.getByText('这是模拟页面')).toBeVisible()
  await expect(page.getByText('已扫码，请在微信里确认')).toBeVisible()
  await phone.getByRole('button', { name: '确认绑定' }).click()
  // The two notices are closed in this order, each by its own button.
  for (const name of ['微信接入成功', '控制面板用法'])
    await page.getByRole('dialog', { name }).getByRole('button', { name: '知道了' }).click()

  await phone.getByLabel('消息').fill('今天去看海了')
  await phone.getByRole('button', { name: '发送' }).click()
  await expect(phone.locator('.line:not(.own)').first()).toBeVisible()
  await expect(page.getByText('已回复·模拟微信号')).toBeVisible({ timeout: 15_000 })

  await page.getByRole('button', { name: '解绑微信' }).click()
  await page.getByRole('dialog', { name: '解绑微信确认' }).getByRole('button', { name: '解绑' }).click()
  await expect(page.getByRole('button', { name: '开始绑定' })).toBeVisible()
  // The phone is not reloaded, so its page has to notice the unbinding by itself.
  await expect(phone.getByRole('heading', { name: '地址已失效' })).toBeVisible()
  await phone.close()

  // Names the agent whose chat the private chat page is to open, so it is stored before going
  // there.
  await page.evaluate(() =>
    sessionStorage.setItem('pc_agent', JSON.stringify({ id: 'a1700000000002', name: '苏晚' })),
  )
  await page.goto('/#/private-chat')
  await expect(page.getByText('今天去看海了', { exact: true })).toBeVisible()
  expect(errors).toEqual([])
})
