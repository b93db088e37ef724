/*
 * Takes a group chat from its creation to what remains after a reload: greetings, a red packet, a
 * mention and the members' memories. The steps build on one another, and most wait until the AI
 * notice stands in the last row before going on. Errors are collected from the start and checked
 * at the end.
 */
import { errorsOf, expect, test } from '../support/support.ts'

// A tap on a sheet that still slides in hits the row below
test.use({ contextOptions: { reducedMotion: 'reduce' } })

test('a new group greets its members, answers a red packet and a mention, and is there after a reload', async ({
  page,
  newUser,
}) => {
  test.slow()
  const errors = errorsOf(page)
  const tap = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().tap()
  const rows = page.locator('.group-row')
  const untilQuiet = () => expect(rows.last()).toContainText('本回答由 AI 生成')
  await newUser(page)
  await page.goto('/#/agent?tab=groupchat&newGroup=1')
  await page.getByLabel('群聊名称').fill('晚饭后')
  await tap('创建')
  await tap('更多')
  await page.getByText('群聊成员').tap()
  // Members join one at a time, each after the greeting before it has ended.
  for (const name of ['苏晚', '程远']) {
    await page.getByRole('checkbox', { name }).tap()
    await untilQuiet()
  }
  await tap('关闭')

  await tap('更多功能')
  await tap('群红包')
  await tap(/发群红包/)
  // Counts the rows with a bubble that follow the card, two for the two members.
  await expect(page.locator('.group-row:has(.star-card) ~ .group-row .bubble')).toHaveCount(2)
  await untilQuiet()
  await page.locator('.star-card').tap()
  await page.getByRole('dialog').getByText('開').tap()
  await expect(page.locator('.star-card')).toContainText('已拆开，看看谁抢到了')
  await tap('完成')

  await tap('提及成员')
  await tap('程远')
  // The text names 苏晚 but the mention picks 程远, who must answer first: the mention outweighs the
  // name.
  await page.getByPlaceholder('输入消息…').fill('苏晚，我喜欢火锅')
  await tap('发送')
  await untilQuiet()
  await expect(page.locator('.group-row:has-text("火锅") ~ .group-row .name').first()).toHaveText('程远')

  await page.goto('/#/agent?tab=groupchat')
  // The address before differs only in its fragment, so `goto` alone would not load the page anew.
  await page.reload()
  await expect(page.locator('.star-card')).toContainText('2 人已领取')
  await tap('更多')
  await page.getByText('角色记忆').tap()
  await expect(page.getByRole('dialog').getByText(/火锅/)).toHaveCount(2)
  expect(errors).toEqual([])
})
