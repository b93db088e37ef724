/*
 * Exercises the list that holds characters, agents and groups together: searching, swiping,
 * deleting and opening entries. The swipe helpers send real touch events, because the distance a
 * finger travels decides what happens. Tests that need an agent with a stored chat call
 * meetJiangYe first, which puts the agent on the service and the chat and group into localStorage.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../support/support.ts'

/** A finger that moves sideways over the screen. */
async function swipe(page: Page, from: { x: number; y: number }, dx: number) {
  const screen = await page.context().newCDPSession(page)
  // The end of a touch has to be sent without points, so the position given for touchEnd is not
  // used.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x: number) =>
    screen.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [{ x, y: from.y }],
    })
  await touch('touchStart', from.x)
  // Eight small moves in place of one jump: a swipe of -120 advances 15 pixels at a time.
  for (let step = 1; step <= 8; step++) await touch('touchMove', from.x + (dx * step) / 8)
  await touch('touchEnd', from.x + dx)
}

const rowOf = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name })

async function swipeRow(page: Page, name: string, dx: number) {
  const box = await rowOf(page, name).boundingBox()
  if (!box) throw new Error(`No row for ${name}`)
  // Starts right of the middle, which leaves room to the left and stays clear of the screen edge,
  // where a swipe leads home. In a row 390 pixels wide, -120 runs from 234 to 114.
  await swipe(page, { x: box.x + box.width * 0.6, y: box.y + box.height / 2 }, dx)
}

/** An agent with a chat on the device, and a group with it. */
async function meetJiangYe(page: Page) {
  // The app has to be open first, since fetch and localStorage below belong to its origin.
  await page.goto('/#/characters')
  await page.evaluate(async () => {
    const agent = { id: 'a1', name: '江野', emoji: '🐺' }
    await fetch('/api/agent/profile/save', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Idempotency-Key': 'meet-jiang-ye' },
      body: JSON.stringify({ agent }),
    })
    // If the list inserted this as HTML, the broken image would set the title to 1. The search
    // test checks for that.
    const words = '<img src=x onerror="document.title=1">晚上见'
    localStorage.setItem(
      'rerev_private_chat_a1',
      JSON.stringify([{ role: 'assistant', content: words, ts: Date.now() }]),
    )
    localStorage.setItem(
      'wx_zq_groups',
      JSON.stringify([{ id: 'g1', name: '周末火锅局', memberIds: ['a1'] }]),
    )
  })
  // The stored chat and group were written behind the app's back, so it has to start again to read
  // them.
  await page.reload()
}

test('characters, agents and groups are found in one list', async ({ page, newUser }) => {
  await newUser(page)
  await meetJiangYe(page)
  // Three, because a new account already has two agents.
  await expect(page.getByRole('tab', { name: '智能体 3' })).toBeVisible()
  await expect(page.getByRole('tab', { name: '群聊 1' })).toBeVisible()

  await page.getByLabel('搜索角色、消息').fill('晚上见')
  // The words occur in the message and not in a name, so the search must cover the chats as well.
  await expect(page.getByRole('listitem')).toHaveCount(1)
  await expect(rowOf(page, '江野')).toContainText('<img src=x')
  expect(await page.title()).not.toBe('1')

  await page.getByLabel('清空搜索').tap()
  await page.getByRole('tab', { name: '群聊 1' }).tap()
  await expect(page.getByRole('heading', { name: '群聊' })).toBeVisible()
  await rowOf(page, '周末火锅局').tap()
  await expect(page).toHaveURL(/#\/agent\?tab=groupchat&group=g1$/)
})

test('a swiped row offers to delete, and only a done delete takes the chat along', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await meetJiangYe(page)
  const deleteJiangYe = async () => {
    await swipeRow(page, '江野', -120)
    await rowOf(page, '江野').getByRole('button', { name: '删除' }).tap()
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap()
  }
  const storedChat = () => page.evaluate(() => localStorage.getItem('rerev_private_chat_a1'))

  // The refusal comes with status 200 and an error in the body, so the app may not judge by the
  // status alone.
  await page.route('**/api/agent/profile/delete', (route) => route.fulfill({ json: { error: '稍后再试' } }))
  await deleteJiangYe()
  await expect(page.getByText('删除失败，请稍后重试')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // The chat exists only on this device. Dropping it before the service has agreed would lose it
  // for good.
  expect(await storedChat()).toContain('晚上见')

  await page.unroute('**/api/agent/profile/delete')
  await deleteJiangYe()
  await expect(page.getByText('已删除 江野')).toBeVisible()
  await expect(rowOf(page, '江野')).toHaveCount(0)
  expect(await storedChat()).toBeNull()
})

test('a short swipe neither uncovers the buttons nor opens the chat', async ({ page, newUser }) => {
  await newUser(page)
  await meetJiangYe(page)
  const actions = rowOf(page, '江野').getByRole('button', { name: '编辑' })
  await swipeRow(page, '江野', -40)
  // No transform means that the row has slid back completely after 40 pixels.
  await expect(rowOf(page, '江野').locator('.swipe-front')).toHaveCSS('transform', 'none')
  await expect(page).toHaveURL(/#\/characters$/)
  await swipeRow(page, '江野', -120)
  await rowOf(page, '周末火锅局').tap()
  await expect(page).toHaveURL(/#\/characters$/) // The tap only closed the row
  await swipeRow(page, '江野', -120)
  await actions.tap()
  await expect(page).toHaveURL(/#\/agent\?tab=create&edit=a1&back=/)
})

test('the official character can be met but not deleted', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/characters')
  const official = rowOf(page, '零雨')
  await expect(official).toBeVisible()
  await expect(official.getByRole('button', { name: '删除' })).toHaveCount(0)
  await official.tap()
  await expect(page).toHaveURL(/#\/intro\/zoririduv$/)
  await page.getByRole('button', { name: '跳过' }).tap()
  await expect(page).toHaveURL(/#\/chat\/zoririduv$/)

  // One step back reaches the list, so the skipped introduction is not in the history. It is not
  // shown a second time either.
  await page.goBack()
  await official.tap()
  await expect(page).toHaveURL(/#\/chat\/zoririduv$/)
})

test('a chat file goes on to the wizard with its text', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/characters')
  await page.getByRole('button', { name: '新建角色' }).tap()
  // The chooser opens during the tap, so waiting for it has to begin earlier.
  const picker = page.waitForEvent('filechooser')
  await page.getByRole('menuitem', { name: '导入聊天记录' }).tap()
  await (await picker).setFiles({
    name: 'chat.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('林夏：在吗'),
  })
  await expect(page.getByText('文件已上传，请在创建向导里继续分析')).toBeVisible()
  await expect(page).toHaveURL(/#\/create$/)
  await page.getByLabel('角色名称').fill('林夏')
  await page.getByRole('button', { name: '下一步' }).tap()
  // The wizard's second step already lists the file, so it was carried over from the previous
  // screen.
  await expect(page.getByText('chat.txt')).toBeVisible()
})

test('a swipe from the left edge leads home', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/characters')
  await expect(page.getByRole('heading', { name: '全部角色' })).toBeVisible()
  await swipe(page, { x: 30, y: 700 }, 50) // Let go too early
  await expect(page.locator('.roles-screen')).toHaveCSS('transform', 'none')
  await swipe(page, { x: 30, y: 700 }, 260)
  await expect(page).toHaveURL(/#\/$/)
})
