/*
 * Takes a book through the story plaza: writing it with a cover, shelving it, opening it in the 3D
 * frame and taking it into the user's own stories. The second test cuts the network before a book
 * is opened, and expects the preview to stand in and to report the failed take.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test.use({ openRoutes: true })

test("a blank book is written with a cover, opens in 3D and is added to the user's stories", async ({
  page,
  newUser,
}) => {
  // WebGL runs in software here, and a busy machine takes long over each frame
  test.setTimeout(180_000)
  // Covers actions and waits such as `click` and `waitFor`; the `expect` assertions keep their own
  // timeout.
  page.setDefaultTimeout(60_000)
  const errors = errorsOf(page)
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  await newUser(page)
  await page.goto('/#/story-plaza')
  await tap('直接进馆')

  await tap('把你的故事放进来')
  const frame = page.locator('iframe')
  const address = await frame.getAttribute('src')
  await page.getByLabel('故事叫什么').fill('雨夜来信')
  await page
    .getByLabel('故事正文')
    .fill('雨下了一夜，渡口没有人。阿婆说：“船不会来了。”小满问她为什么，她只是摇头。')
  await page.locator('input[type="file"]').setInputFiles('client/public/assets/lighthouse.webp')
  await tap('AI 帮我读一遍')
  await expect(page.getByLabel('在场的人')).toHaveValue('阿婆、小满')
  await expect(page.getByRole('button', { name: /换一张/ })).toBeVisible()
  // The frame must keep its address while the book is being written, so the 3D page isn't loaded
  // anew.
  expect(await frame.getAttribute('src')).toBe(address)
  await tap('保存并放上书架')
  await tap('公开')

  await tap('雨夜来信')
  const take = frame.contentFrame().getByRole('button', { name: '带走这个故事' })
  await take.waitFor()
  // If the page obeyed this message, the book would close and the click below would find no
  // button.
  await page.evaluate(() => window.postMessage('{"type":"book3d-close"}', '*')) // Not from the frame
  await take.click()
  await page.waitForURL(/#\/story$/)
  const { items } = await (await page.request.get('/api/story/list')).json()
  expect(items).toMatchObject([{ title: '雨夜来信', cover_url: expect.stringContaining('/cover/') }])
  expect(errors).toEqual([])
})

test('when the 3D page and its take get no answer, the preview shows the book', async ({ page, newUser }) => {
  const tap = (name: string) => page.getByRole('button', { name }).first().click()
  await newUser(page)
  await page.goto('/#/story-plaza')
  await tap('直接进馆')
  await page.getByRole('button', { name: '最后一班渡船' }).waitFor()
  await page.context().setOffline(true)
  await tap('最后一班渡船')
  await tap('翻开《最后一班渡船》')
  await tap('带走这个故事')
  await expect(page.getByText('没打开，再试一次')).toBeVisible()
})
