/*
 * Creates an agent from a one-line description, and has an existing agent send a message at a set
 * time. Both tests work through the forms and then look for the result where a user would meet it,
 * in the list or in the chat.
 */
import { errorsOf, expect, test } from '../support/support.ts'

test('an agent is made from one line and stands beside the first two', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/agent?tab=create&back=/proactive')
  await page.getByPlaceholder('例如：一个高冷').fill('一个高冷的御姐，名叫林霜，喜欢咖啡')
  await page.getByRole('button', { name: '智能生成' }).tap()
  await expect(page.getByLabel('角色名称')).toHaveValue('林霜')
  await page.getByRole('button', { name: '创建智能体' }).tap()
  await expect(page.getByText('🎉 智能体「林霜」创建成功！')).toBeVisible()
  // The back parameter of the address opened above decides where creation leads.
  await expect(page).toHaveURL(/#\/proactive$/)

  await page.goto('/#/agent?tab=list')
  // A list of patterns demands exactly three entries in this order, with the new agent first.
  await expect(page.getByRole('listitem')).toHaveText([/林霜/, /苏晚/, /程远/])
  await expect(page.getByRole('img', { name: '苏晚' })).toHaveJSProperty('naturalWidth', 400)
  expect(errors).toEqual([])
})

test('a message that is set for this minute arrives in the private chat', async ({ page, newUser }) => {
  test.slow()
  await newUser(page)
  await page.goto('/#/proactive')
  await page.getByText('苏晚').tap()
  await page.getByRole('button', { name: '定时任务' }).tap()
  await page.getByRole('button', { name: '＋ 添加定时任务' }).tap()
  await page.getByLabel('内容').fill('唱片到了')
  // A minute that ends before the request arrives would mean tomorrow
  await expect.poll(() => new Date().getSeconds(), { timeout: 10_000 }).toBeLessThan(54)
  await page.getByLabel('时间').fill(await page.evaluate(() => new Date().toTimeString().slice(0, 5)))
  await page.getByRole('button', { name: '确定' }).tap()
  await expect(page.getByText('任务已添加')).toBeVisible()

  // Asks the service itself, so the message is known to be stored before the chat is opened.
  const pushed = async () => (await page.request.get('/api/chat/a1700000000002/history')).text()
  await expect.poll(pushed, { timeout: 20_000 }).toContain('唱片到了')
  await page.goto('/#/agent?tab=list')
  await page.getByRole('button', { name: '苏晚' }).tap()
  await expect(page.getByRole('log').getByText('唱片到了')).toBeVisible()
})
