/*
 * Brings chats in from outside, as files for a new character or as pasted text for the archive.
 * The files go through the wizard's steps, and the last test rearranges them there by touch. The
 * shared sample chat contains a preference of the user's, which the first test later expects to
 * find as a memory.
 */
import { expect, test } from '../support/support.ts'

const chat = '林夏：哈哈笨蛋，去看电影吗\n我：好啊，我喜欢吃爆米花\n林夏：笨蛋，电影八点开场'
const file = (name: string, text: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(text) })

test('a chat file becomes a character whose memory the memory page shows', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/create')
  await page.getByLabel('角色名称').fill('林夏')
  await page.getByRole('button', { name: '下一步' }).tap()
  // The first file is JSON that breaks off. It must be reported without keeping the good one from
  // being analysed.
  await page.locator('input[type=file]').setInputFiles([file('cut.json', '[{"a":'), file('chat.txt', chat)])
  await expect(page.getByText('文件不完整或已损坏')).toBeVisible()
  await page.getByRole('button', { name: '下一步' }).tap()
  await page.getByRole('button', { name: '保存并开始聊天' }).tap()
  await expect(page).toHaveURL(new RegExp(`/chat/${encodeURIComponent('林夏')}$`))

  await page.goto('/#/memory')
  await page.getByRole('tab', { name: '角色的记忆' }).tap()
  await page.getByRole('button', { name: /林夏/ }).tap()
  await page.getByText('你喜欢爆米花').tap()
  await page.getByRole('button', { name: '删除' }).tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByText('已删除')).toBeVisible()
  // Read from the service, so that a deletion on the screen alone would not pass.
  expect(await (await page.request.get('/api/skills/林夏/memory')).text()).not.toContain('爆米花')
})

test('pasted talk is archived under its new name', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/import')
  await page.getByRole('button', { name: '直接粘贴' }).tap()
  await page.getByRole('textbox').fill('我：今天好累\nAI：怎么了，跟我说说')
  await page.getByRole('button', { name: '开始解析' }).tap()
  await page.getByPlaceholder('给这段对话起个名字').fill('很累的一天')
  await page.getByRole('button', { name: '存为档案' }).tap()
  await expect(page.getByText('新增 1 段档案')).toBeVisible()
  await page.getByRole('button', { name: /很累的一天/ }).tap()
  await expect(page.getByRole('dialog')).toContainText('怎么了，跟我说说')
})

test('a held file is dragged to another slot with a finger', async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/create')
  await page.getByLabel('角色名称').fill('林夏')
  await page.getByRole('button', { name: '下一步' }).tap()
  await page.locator('input[type=file]').setInputFiles([file('a.txt', chat), file('b.txt', chat)])
  const names = page.locator('.tile-name')
  // Measured before the touch begins, because tiles may move while one is dragged.
  const [from, to] = [await names.first().boundingBox(), await names.last().boundingBox()]
  if (!from || !to) throw new Error('No slots')

  // Playwright's own touchscreen can only tap, so holding and moving go through the DevTools
  // protocol, which needs Chromium.
  const screen = await page.context().newCDPSession(page)
  await screen.send('Input.dispatchTouchEvent', {
    type: 'touchStart',
    touchPoints: [{ x: from.x, y: from.y }],
  })
  // The finger rests until the tile counts as held. Only then does a move drag it.
  await expect(page.locator('.is-held')).toBeVisible()
  await screen.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: to.x, y: to.y }] })
  await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await expect(names).toHaveText(['b.txt', 'a.txt'])
})
