/*
 * Takes a character through its editor and its detail page. The first test uploads a generated
 * picture and inspects the stored avatar pixel by pixel. The second gives a remark and then
 * deletes the character under that name.
 */
import sharp from 'sharp'
import { expect, test } from '../support/support.ts'

test('a cropped picture is saved as a rounded avatar of 400 pixels', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/edit')
  await page.getByRole('button', { name: /林小满/ }).tap()
  await expect(page.getByLabel('花名')).toHaveValue('林小满')

  // The source is not square and has no alpha channel, so the square shape and any transparency
  // found later come from the app.
  const buffer = await sharp({ create: { width: 120, height: 80, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  await page
    .locator('input[type=file]')
    .first()
    .setInputFiles({ name: 'red.png', mimeType: 'image/png', buffer })
  await expect(page.locator('.crop-mask')).toBeVisible()
  await page.getByRole('button', { name: '右旋转' }).tap()
  await page.getByRole('button', { name: '完成' }).tap()
  await page.getByRole('button', { name: '保存修改' }).tap()
  await expect(page.getByText('保存成功')).toBeVisible()

  const stored = await (await page.request.get('/api/skills/林小满/avatar')).body()
  const { data, info } = await sharp(stored).raw().toBuffer({ resolveWithObject: true })
  // The raw data holds four bytes per pixel, row by row. Pixel (200, 2) therefore starts at byte
  // (2 * 400 + 200) * 4 = 4000.
  const pixel = (x: number, y: number) => [...data.subarray((y * 400 + x) * 4).subarray(0, 4)]
  expect([info.width, info.height]).toEqual([400, 400])
  // The corner has alpha 0, while points close to the top and right edges are opaque red, so the
  // picture fills the circle right up to its rim.
  expect([pixel(10, 10)[3], pixel(200, 2), pixel(397, 200)]).toEqual([0, [255, 0, 0, 255], [255, 0, 0, 255]])
})

test('a remark becomes the title of the chat, and deleting does not lead back into it', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(`/#/chat/${encodeURIComponent('林小满')}`)
  await page.getByRole('button', { name: '角色详情' }).tap()
  await page.getByRole('button', { name: /^备注/ }).tap()
  // The blanks must be trimmed: with them kept, the heading checked below would not read as one
  // word.
  await page.getByRole('dialog').getByRole('textbox').fill(' 小面包 ')
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByText('小面包的朋友圈')).toBeVisible()
  await page.goBack()
  await page.locator('.topbar-title', { hasText: '小面包' }).tap()

  await page.getByRole('button', { name: '删除好友' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByText('已删除「小面包」')).toBeVisible()
  await expect(page).toHaveURL(/#\/$/)
})
