/*
 * Covers the private chat with an agent: what survives a reload, a picture attached while its
 * upload is still running, and the jump to an old message found by search. `say` returns only when
 * the exchange is over, so lines sent one after another cannot overlap. The other waits are tied
 * to what the page shows or to a route the test holds open.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, test } from '../support/support.ts'

const chat = '/#/private-chat?aid=a1700000000002&noGreet=1'
const bubbles = (page: Page) => page.locator('.msg-row .bubble')

async function say(page: Page, text: string) {
  const answered = page.waitForResponse('**/api/agent/private_chat')
  await page.getByPlaceholder('说点什么...').fill(text)
  await page.keyboard.press('Enter')
  await answered
  // The response alone is not the end, as bubbles may still be pending or typing after it has
  // arrived.
  await expect(page.locator('.is-typing, .is-pending')).toHaveCount(0)
}

test('an agent answers; after a reload every bubble is there once, and a deleted one stays away', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(chat)
  await expect(page.getByText('和 苏晚 说说话吧')).toBeVisible()
  await say(page, '你好呀，我是阿树')
  await expect(page.getByText('本回答由 AI 生成，内容仅供参考，请仔细甄别')).toBeVisible()
  await say(page, '这句话要删掉')
  await page.locator('.bubble.user').last().click({ button: 'right' })
  await page.getByText('删除', { exact: true }).click()
  // The deletion has to show before the texts are taken, or the list compared after the reload
  // would still hold the deleted line.
  await expect(page.locator('.bubble.user')).toHaveCount(1)
  const texts = await bubbles(page).allTextContents()

  await page.reload({ waitUntil: 'networkidle' })
  await expect(bubbles(page)).toHaveText(texts)
})

test('a picture waits above the input row and goes with the next message; words need not wait for its upload', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(chat)
  let finishUpload = () => {}
  // The upload hangs until `finishUpload` is called. The variable gets its real function only when
  // the request arrives here, and does nothing before that.
  await page.route('**/upload_image*', async (route) => {
    await new Promise<void>((resolve) => (finishUpload = resolve))
    await route.continue()
  })
  await page.getByLabel('更多功能').click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '图片', exact: true }).click()
  await (await choosing).setFiles({ name: 'a.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await expect(page.getByRole('status', { name: '上传中' })).toBeVisible()
  // Sent while the upload is held, so this message must go out without the picture.
  await say(page, '等一下，发张图')
  finishUpload()
  await expect(page.getByText('带图发送：本条额外 +2 积分（含识图）')).toBeVisible()
  await say(page, '看这个')
  await expect(page.locator('.bubble.user')).toHaveCount(2)
  // The locator must match exactly one image. With two own bubbles on the page, this shows that
  // the picture went with one message and not with both.
  await expect(page.locator('.bubble.user img')).toHaveAttribute('src', /^\/api\/image\/uploaded\/.+\.png$/)
  await expect(page.getByLabel('待发送的图片')).toHaveCount(0)
})

test('a search hit far up in a long chat is brought to the middle of the list', async ({ page, newUser }) => {
  await newUser(page)
  // Runs before the page's own scripts, so the chat finds the 600 messages when it first reads its
  // storage. Even places are the user's and odd ones the agent's, nine seconds apart: message 200
  // lies 1,800,000 ms after the first.
  await page.addInitScript(() => {
    const messages = Array.from({ length: 600 }, (_, place) => ({
      role: place % 2 ? 'assistant' : 'user',
      content: `第${place}句`,
      ts: 1.7e12 + place * 9000,
    }))
    localStorage.setItem('rerev_private_chat_a1700000000002', JSON.stringify(messages))
  })
  await page.goto(chat)
  await expect(page.getByText('第599句')).toBeVisible()
  await page.waitForTimeout(1000) // The opening scrolls to the end a last time after 800 ms
  await page.getByLabel('更多功能').click()
  await page.getByRole('button', { name: '历史', exact: true }).click()
  await page.getByPlaceholder('搜索聊天记录').fill('第200句')
  await page.getByRole('button', { name: '第200句' }).click()
  const middleOf = async (part: Locator) => {
    // An element without a box yields NaN, and as NaN is never less than 4, the poll goes on until
    // both can be measured.
    const { y = Number.NaN, height = 0 } = (await part.boundingBox()) ?? {}
    return y + height / 2
  }
  const row = page.locator('.msg-row', { hasText: '第200句' })
  await expect
    .poll(async () => Math.abs((await middleOf(row)) - (await middleOf(page.getByRole('log')))))
    .toBeLessThan(4)
})
