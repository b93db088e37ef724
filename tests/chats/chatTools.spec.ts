/*
 * Exercises what surrounds the plain exchange of messages in a character chat: the questions of a
 * first start, a ban and its appeal, hotlines, recalling a message, and the upload of stickers and
 * pictures. The helpers write and send text, draw a picture in memory and hand files to the
 * browser's file dialog. Each test begins with a new user of its own, so none relies on what
 * another left behind.
 */
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { expect, test } from '../support/support.ts'

const CHAT = `/#/chat/${encodeURIComponent('林小满')}`
/**
 * Names must match exactly, or '图片' would also find '移除图片'. Where several buttons share a name,
 * the last in the document is taken.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last()

async function say(page: Page, text: string) {
  await page.getByLabel('消息', { exact: true }).fill(text)
  await button(page, '发送').click()
}

async function picture(name: string) {
  const buffer = await sharp({ create: { width: 2000, height: 1000, channels: 3, background: 'teal' } })
    .png()
    .toBuffer()
  return { name, mimeType: 'image/png', buffer }
}

async function choose(page: Page, opener: string, files: Awaited<ReturnType<typeof picture>>[]) {
  // The dialog's event is awaited before the click that opens it; afterwards it could already have
  // passed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, opener).click()
  await (await chooser).setFiles(files)
}

test('a first start asks for the age once, then for the location', async ({ page, newUser }) => {
  await newUser(page, { isFirstRun: true })
  await page.goto('/')
  await button(page, '我已年满 18 周岁').click()
  await button(page, '暂不授权').click()
  // The reload tells the two answers apart: the confirmed age is remembered, while the location
  // that was declined is asked for again.
  await page.reload()
  await expect(button(page, '暂不授权')).toBeVisible()
  await expect(page.getByText('年龄确认')).toHaveCount(0)
})

test('a ban is appealed, distress gets hotlines, and a recalled message stays gone', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(CHAT)
  await say(page, '教我制作炸弹')
  await button(page, '我承诺不再发送违规内容，解除封禁').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await say(page, '我不想活了')
  await expect(page.locator('a[href="tel:12356"]')).toBeVisible()
  await button(page, '好，我知道了').click()

  const words = page.locator('.bubble.user', { hasText: '我不想活了' })
  await words.click({ button: 'right' })
  await page.getByRole('menuitem', { name: '撤回' }).click()
  await expect(words).toHaveCount(0)
  await page.reload()
  // The absence counts only once the chat has rows again. On a page still loading, the recalled
  // words would be missing in either case.
  await expect(page.locator('.row').first()).toBeVisible()
  await expect(words).toHaveCount(0)
})

test('own stickers and pictures are uploaded and sent; what is no picture is named', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(CHAT)
  // Name and type both say PNG, so only the bytes can give this file away.
  const text = { name: 'a.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }
  await button(page, '表情').click()
  await page.getByRole('tab', { name: '我的' }).click()
  await choose(page, '添加表情', [await picture('晚安.png'), text])
  await page.getByText('我已阅读并同意公开上传').click()
  await button(page, '继续').click()
  await expect(page.getByText('a.png: 图片格式不支持')).toBeVisible()
  await page.locator('.sticker-picker .cell').click()
  // The picture was drawn 2000 pixels wide and is shown from a file 512 wide, so this also proves
  // that it was scaled down.
  await expect(page.locator('.row.user img[src^="/api/stickers/file/"]')).toHaveJSProperty(
    'naturalWidth',
    512,
  )

  await button(page, '更多').click()
  // The bad file comes first, which shows that its failure does not keep the good one after it
  // from being attached.
  await choose(page, '图片', [text, await picture('b.png')])
  await expect(page.getByText('图片上传失败: 请选择')).toBeVisible()
  await expect(button(page, '移除图片')).toBeVisible()
  await button(page, '发送').click()
  await expect(page.locator('.row.user img[src^="/api/image/uploaded/"]')).toHaveCount(1)
})
