/*
 * Mounts the opener against a fake service and checks what it shows, emits and posts, and what it
 * writes back into the message. A message object outlives the screen that showed it, so passing
 * the same object to `show` again plays the reopening of a card from the chat's records. The share
 * splitting is tested directly, without a page.
 */
import { expect, test, vi } from 'vitest'
import { fakeService, offline } from '../../../testing/fakeService.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import { splitRedPacket } from './redPacket.ts'
import type { StarMessage } from './starCard.ts'
import ZqStarOpenPage from './ZqStarOpenPage.vue'

const receipts = 'POST /api/agent/life/:id/star-receive'
const show = (msg: StarMessage) => mountScreen(ZqStarOpenPage, { props: { msg } })

// There are never more shares than coins: 3 coins wanted in 8 shares give 3 shares of one coin
// each.
test.each([
  [100, 3, 3],
  [500, 1, 1],
  [100, 100, 100],
  [3, 8, 3],
])('%i coins in %i shares give %i shares of at least one coin that add up', (total, wanted, count) => {
  // The cuts are random, so a single round could pass by luck.
  for (let round = 0; round < 50; round++) {
    const shares = splitRedPacket(total, wanted)
    expect([shares.length, shares.reduce((sum, share) => sum + share)]).toEqual([count, total])
    expect(Math.min(...shares)).toBeGreaterThan(0)
  }
})

test('a group red packet is drawn once, and lists those who missed out last', async () => {
  const service = fakeService({ [receipts]: { success: true } })
  const msg = {
    redpacket: true,
    timestamp: 7,
    rp: { amount: 300, count: 2, members: ['a', 'b', 'c', 'd', 'e'] },
  }
  const { page, tap, screen } = await show(msg)
  await tap('開')
  await tap('查看领取详情')
  // A row with neither label gives undefined, which here is the second winner: two shares among
  // five members leave three who missed out.
  const rows = page.findAll('.claim').map((row) => /手气最佳|手慢了/.exec(row.text())?.[0])
  expect(rows).toEqual(['手气最佳', undefined, '手慢了', '手慢了', '手慢了'])
  screen.unmount()
  expect((await show(msg)).page.text()).toContain('2 人已领取')
  // One receipt for each winner. The second showing adds none, because an answered share has lost
  // its `unreported` key.
  expect(service.bodies(receipts)).toHaveLength(2)
})

test('a share whose receipt failed is posted again at the next showing, until it is answered', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const service = fakeService({ [receipts]: offline })
  const first = { text: '✨ 撒星红包 100 星币', ts: 7, rp: { amount: 100, count: 1, members: ['a'] } }
  await show(first)
  // The copy has only what survives JSON, so the retry has to work from the message's own data and
  // not from anything the first page remembered.
  const stored = JSON.parse(JSON.stringify(first))
  service.answer({ [receipts]: { success: true } })
  expect((await show(stored)).screen.emitted('reported')).toHaveLength(1)
  await show(stored)
  // Three showings make two posts: the failed one and its repeat under the same key. The third
  // finds no share left to report.
  expect(service.bodies(receipts)).toEqual(Array(2).fill({ amount_coin: 100, biz_key: '7-a-100' }))
})

test('a transfer posts the same key at each showing; a card without a payload posts nothing', async () => {
  const service = fakeService({ [receipts]: { success: true } })
  const msg = { timestamp: 7, rp: { amount: 500, targetId: 'a', note: '给你' } }
  await show(msg)
  const { screen, page } = await show(msg)
  expect(screen.emitted('revealed')).toEqual([[{ transfer: true, targetId: 'a', amount: 500, note: '给你' }]])
  // The order number ends in four random digits, so only their number is checked.
  expect(page.text()).toMatch(/2026 年 1 月 5 日 21:30\s*交易单号\s*202601052130\d{4}/)
  // Without `rp` there is neither a receiver nor an amount, and the receipt is dropped before any
  // request.
  await show({})
  expect(service.bodies('POST *')).toEqual(Array(2).fill({ amount_coin: 500, biz_key: '7-a-500' }))
})

test('a transfer counts as received only once the service has answered', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const service = fakeService({ [receipts]: offline })
  const msg = { timestamp: 7, rp: { amount: 500, targetId: 'a', opened: false } }
  expect((await show(msg)).page.text()).toMatch(/待收款.*星币还没送到/s)
  expect(msg.rp.opened).toBe(false)
  service.answer({ [receipts]: { success: true } })
  expect((await show(msg)).page.text()).toContain('已收款')
  expect(msg.rp.opened).toBe(true)
})
