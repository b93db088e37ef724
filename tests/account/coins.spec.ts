/*
 * Spends coins in a chat in three ways and then checks the wallet's entries and balance against
 * them.
 */
import { expect, test } from '../support/support.ts'

test('a red packet, a gift and takeout become cards, are answered, and stand in the wallet', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  await page.goto(`/#/chat/${encodeURIComponent('林小满')}`)
  const tap = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click()
  const choose = async (action: string) => {
    await tap('更多')
    await tap(action)
  }
  // The sibling selector accepts only an assistant's row after the user's card, so an earlier
  // greeting doesn't count as an answer.
  const expectAnswered = (text: string) =>
    expect(page.locator(`.row.user:has-text("${text}") ~ .row.assistant`).first()).toBeVisible()

  await choose('红包')
  await tap(/发红包/)
  await expectAnswered('✨ 撒星红包 100 星币')

  await choose('送礼')
  await tap(/耳机/)
  await tap('送出')
  // After the red packet 300 - 100 = 200 coins are left, 320 too few for a gift of 520. At 100
  // coins a credit that takes 4 credits.
  await expect(page.getByText('需用 4 积分兑换 400 星币来完成这笔送礼')).toBeVisible()
  await tap('取消')
  await expect(page.getByText('星币不足', { exact: true })).toBeVisible()
  await tap('送出')
  await tap('确定')
  await expectAnswered('GIFT FOR YOU')

  await choose('点外卖')
  await tap(/半糖茶点/)
  await tap('增加数量')
  await tap('去结算')
  await tap(/下单/)
  await expectAnswered('预计 20 分钟送达')

  await page.goto('/#/wallet')
  await expect(page.locator('.entry-amount')).toHaveText([/-12/, /-520/, /\+400/, /-100/, /\+300/])
  await tap('兑换星币')
  await tap('确认兑换')
  // 200 + 400 - 520 - 12 = 68, and the exchange of one more credit adds 100.
  await expect(page.locator('.balance-figure')).toHaveText('168')
})
