/*
 * Steps for tests that bind a chat channel: agreeing to the risk sheet, starting the WeChat
 * binding, which asks for that agreement twice, and reading the QR code from a screenshot.
 */
import type { Page } from '@playwright/test'
import jsQR from 'jsqr'
import sharp from 'sharp'
import { expect } from './support.ts'

export async function readAndAgree(page: Page) {
  const sheet = page.getByRole('dialog', { name: '第三方通道风险确认' })
  await expect(sheet.getByRole('button', { name: '我已阅读并同意' })).toBeDisabled()
  // The button stays disabled until the text is scrolled to its end.
  await sheet.locator('.sheet-body').evaluate((area) => area.scrollTo(0, area.scrollHeight))
  await sheet.getByRole('button', { name: '我已阅读并同意' }).click()
  await expect(sheet).toBeHidden()
}

/** What the shown QR code says. */
export async function scanCode(page: Page) {
  const picture = await page.getByAltText('二维码').screenshot()
  // jsQR expects four bytes for each pixel, hence the alpha channel.
  const { data, info } = await sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return jsQR(new Uint8ClampedArray(data), info.width, info.height)?.data ?? ''
}

export async function beginWechatBinding(page: Page) {
  await page.goto('/#/chat-access')
  await readAndAgree(page)
  await page.getByRole('button', { name: '微信接入' }).click()
  await page.getByRole('button', { name: '苏晚' }).click()
  await page.getByRole('button', { name: '去阅读' }).click()
  await readAndAgree(page)
  await page.getByRole('button', { name: '开始绑定' }).click()
}
