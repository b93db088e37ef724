/*
 * Runs today's client against a service that seems to be of another version. Every API request of
 * the page passes through `ignoreAdditions`, which refuses newer paths and strips newer fields
 * from what goes out and what comes back. The tests then use the client as usual and check that
 * messages stay single, that an agent's record stays whole, and that a character can be made,
 * blocked and called back.
 */
import type { Page, Route } from '@playwright/test'
import { errorsOf, expect, test } from '../support/support.ts'

/** Paths by which today's client asks for more than other versions of the service know. */
const unknownPaths = /\/profile\/deleted$|\/proactive\/block\/|\/delete\/picture$|\/export\/prepare$/

/** What today's client and service tell each other besides. */
const additions = new Set([
  'changed',
  'removed',
  'removed_ids',
  'cleared',
  'refused',
  'blocked',
  'only_starters',
  'message_id',
  'client_msg_id',
  'reply_to',
  'instead',
  'written',
  'isAwaited',
  'isWriting',
  'from',
  'is_own',
  'price',
])

/** The record without the additions. The ids of messages are one, too; those of characters and posts are texts. */
const plain = (text: string) =>
  JSON.stringify(
    JSON.parse(text, (key, value) =>
      additions.has(key) || (key === 'id' && typeof value === 'number') ? undefined : value,
    ),
  )

/** Between the page and the service stands one of another version, which ignores the additions and sends none. */
async function ignoreAdditions(route: Route) {
  const request = route.request()
  const url = new URL(request.url())
  // Answered here with 404, without the real service hearing of it.
  if (unknownPaths.test(url.pathname))
    return route.fulfill({ status: 404, json: { success: false, error: '没有这个接口' } })
  for (const name of ['from', 'sum', 'device', 'unsent']) url.searchParams.delete(name)
  // The two named headers are taken out, and the rest are passed on.
  const { 'idempotency-key': _key, 'settings-version': _version, ...headers } = request.headers()
  const sent = request.postData()
  // Only bodies that begin as a JSON object are rewritten; for others, such as uploads,
  // `undefined` lets the original body through. `{"id":7,"from":"x","content":"a"}` becomes
  // `{"content":"a"}`, while an `id` that is a text stays.
  const postData = sent?.startsWith('{') ? plain(sent) : undefined
  const response = await route.fetch({ url: url.href, headers, postData })
  const isJson = response.headers()['content-type']?.startsWith('application/json')
  // An answer of another type, or without one, is passed on as it came, since parsing it as JSON
  // would fail.
  await route.fulfill(isJson ? { response, body: plain(await response.text()) } : { response })
}

const storedAgent = async (page: Page, name: string) => {
  // Requests made through `page.request` do not pass the page's routes, so this sees the stored
  // record with nothing stripped.
  const { agents } = await (await page.request.get('/api/agent/profile/list')).json()
  return (agents as { name: string }[]).find((agent) => agent.name === name)
}

test.beforeEach(async ({ page, newUser }) => {
  await newUser(page)
  // Has to be in place before a test opens its page, or the first requests would still carry the
  // additions.
  await page.route('**/api/**', ignoreAdditions)
})

test('a private chat with a service of another version holds each line once, and leaves its character whole', async ({
  page,
}) => {
  const errors = errorsOf(page)
  await page.goto('/#/private-chat?aid=a1700000000002&noGreet=1')
  const own = page.locator('.bubble.user')
  for (const text of ['你好呀，我是阿树', '这句话要删掉']) {
    await page.getByPlaceholder('说点什么...').fill(text)
    await page.keyboard.press('Enter')
    await expect(own.filter({ hasText: text })).toBeVisible()
    await expect(page.locator('.bubble.bot, .bubble.ai').last()).toBeVisible()
    // Both marks must be gone before the next line is typed, so that the two exchanges do not run
    // into each other.
    await expect(page.locator('.is-typing, .is-pending')).toHaveCount(0)
  }
  await own.last().click({ button: 'right' })
  await page.getByText('删除', { exact: true }).click()
  await expect(own).toHaveCount(1)
  const texts = await page.locator('.msg-row .bubble').allTextContents()
  await page.reload({ waitUntil: 'networkidle' })
  await expect(page.locator('.msg-row .bubble')).toHaveText(texts)

  await page.getByRole('button', { name: '更多', exact: true }).click()
  // Asked repeatedly, as the record may be written after the tap. An agent not found gives
  // `undefined`, which does not match either. The setting must not be empty, and the date must
  // begin with a year such as `2026-`.
  await expect
    .poll(() => storedAgent(page, '苏晚'))
    .toMatchObject({
      setting: expect.stringMatching(/.+/),
      known_since: expect.stringMatching(/^\d{4}-/),
    })
  expect(errors).toEqual([])
})

test('with a service of another version a character is made, and can be blocked and called back', async ({
  page,
}) => {
  await page.goto('/#/create')
  await page.getByLabel('角色名称').fill('林夏')
  await page.getByRole('button', { name: '下一步' }).tap()
  // A chat of three lines between two speakers, one of whom bears the name given to the character
  // in the step before.
  const buffer = Buffer.from('林夏：去看电影吗\n我：好啊\n林夏：八点开场')
  await page.locator('input[type=file]').setInputFiles({ name: 'chat.txt', mimeType: 'text/plain', buffer })
  await page.getByRole('button', { name: '下一步' }).tap()
  await page.getByRole('button', { name: '保存并开始聊天' }).tap()
  // The browser reports the name percent-encoded, so the pattern has to be encoded too.
  await expect(page).toHaveURL(new RegExp(`/chat/${encodeURIComponent('林夏')}$`))

  await page.goto('/#/char/林夏')
  await page.getByRole('button', { name: '拉黑' }).tap()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await page.getByRole('button', { name: '取消拉黑' }).tap()
  await expect(page.getByText('已取消拉黑')).toBeVisible()
  // Exact, because '取消拉黑' contains '拉黑' and would pass for a character that is still blocked.
  await expect(page.getByRole('button', { name: '拉黑', exact: true })).toBeVisible()
})
