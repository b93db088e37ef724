/*
 * Tests the plaza from both sides: taking a role away after a trial chat, and publishing one that
 * another account can find. The second test keeps two logged-in pages open, publishes and edits on
 * the first, looks from the second, and finally deletes the role on the first.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('a role is tried, then downloaded with its lines and its voice', async ({ page, newUser }) => {
  test.slow()
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/plaza')
  await page.getByRole('button', { name: /林见鹿/ }).click()
  await expect(page.getByText('保研名单出来那天')).toBeVisible()
  await page.getByRole('button', { name: '开始聊' }).click()
  // The index gives the expected count: one voice button after the first message, two after the
  // second. This also waits for each answer before sending on.
  for (const [sent, text] of ['你好呀', '今天有点累'].entries()) {
    await page.getByPlaceholder('说点什么…').fill(text)
    await page.getByRole('button', { name: '发送' }).click()
    await expect(page.getByRole('button', { name: '试听这句' })).toHaveCount(sent + 1)
  }
  // Two messages were sent and three remain, so the allowance began at five.
  await expect(page.getByText('试聊中 · 今日还可聊 3 句')).toBeVisible()
  await page.getByRole('button', { name: '带走继续聊' }).click()
  await expect(page).toHaveURL(/private-chat\?agentId=vu-linjianlu/)
  await expect(page.getByText('今天有点累', { exact: true })).toBeVisible()
  expect(await page.evaluate(() => localStorage.getItem('rerev_my_voices'))).toContain('图书馆学姐')
  expect(errors).toEqual([])
})

test('a published role is found by a second account, and keeps its avatar over an edit', async ({
  page,
  newUser,
  browser,
  baseURL,
}) => {
  test.slow()
  // The digits set this run's role apart in the search: a time ending in 12345 gives 灯塔12345.
  const name = `灯塔${Date.now() % 100_000}`
  async function publish(label: string) {
    await page.getByRole('button', { name: label }).click()
    await page.getByRole('checkbox').check()
    await page.getByRole('button', { name: '继续', exact: true }).click()
    await page.getByRole('button', { name: '完成' }).click()
  }
  await newUser(page)
  await page.goto('/#/plaza')
  await page.getByRole('button', { name: '发布', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: /苏晚/ }).click()
  await page.getByRole('button', { name: '下一步' }).click()
  await page.getByPlaceholder('角色名称').fill(name)
  await publish('📤 发布到广场')
  await page.getByRole('button', { name: '我的', exact: true }).click()
  await page.getByRole('button', { name: '编辑' }).click()
  // The second account must see these tags as plain text, not as bold type.
  await page.getByLabel('简介').fill('<b>改过的简介</b>')
  await publish('💾 保存修改')

  // A separate context keeps the two logins apart. It needs the baseURL, since the addresses below
  // are relative.
  const other = await (await browser.newContext({ baseURL })).newPage()
  await newUser(other)
  await other.goto('/#/plaza')
  await other.getByRole('button', { name: '搜索' }).click()
  await other.getByPlaceholder('搜索角色、标签、作者…').fill(name)
  await other.getByRole('button', { name: new RegExp(name) }).click()
  await expect(other.getByRole('dialog').getByText('<b>改过的简介</b>')).toBeVisible()
  await expect(other.getByRole('heading', { name: '背景故事' })).toBeVisible()
  // A picture that failed to load has width 0, so this shows that the avatar outlived the edit.
  await expect(other.getByRole('img', { name })).not.toHaveJSProperty('naturalWidth', 0)
  await other.context().close()

  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确认删除' }).click()
  await expect(page.getByText('还没有发布过角色')).toBeVisible()
})
