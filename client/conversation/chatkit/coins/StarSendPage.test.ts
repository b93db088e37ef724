/*
 * Checks the page that sends coins, from the typed amount through an exchange of credits to the
 * payment and its report, and the card texts that come of it. The page tests run against a fake
 * service, whose recorded requests show what was paid. Particular care goes to payments whose
 * answer is late or lost, since paying twice must not happen; covers and texts are checked without
 * a page.
 */
import { expect, test } from 'vitest'
import { fakeService, heldAnswer, offline } from '../../../testing/fakeService.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import { useGiving } from '../useGiving.ts'
import { coverThemeOf } from './covers.ts'
import StarSendPage from './StarSendPage.vue'
import { groupStarCardText, readStarText, type StarSent, starCardText } from './starCard.ts'

/**
 * Mounts a page on a wallet of its own. `reported` gathers what the page says it has sent, which
 * is to be told apart from what the service was asked.
 */
async function open(balance_coin: number, props = {}) {
  const service = fakeService({
    'GET /api/user/star-wallet': { success: true, balance_coin },
    'GET /api/user/credits': { credits: 1 },
    'POST /api/user/star-*': { success: true },
  })
  const reported: StarSent[] = []
  const onSent = (sent: StarSent) => void reported.push(sent)
  const mounted = await mountScreen(StarSendPage, { props: { agentId: 'a', onSent, ...props } })
  const type = (label: string, text: string) =>
    mounted.page.get(`input[aria-label="${label}"]`).setValue(text)
  const send = async () => {
    await mounted.tap('✦')
    await mounted.wait(300)
  }
  return { ...mounted, service, type, send, reported }
}

// The missing coins are rounded up to full hundreds: 500 less 120 is 380, so 400 are exchanged;
// with 50 it is 450, so 500. The default typing mixes full-width digits with a letter and must
// still read as 500.
test.each([
  [120, [{ amount_coin: 400 }]],
  [50, [{ amount_coin: 500 }]],
  [500, []],
  [500, [], '500.00'],
])('500 coins from a wallet of %i first exchange %j', async (balance, exchanges, typed = '５a００') => {
  const { service, reported, type, send } = await open(balance)
  await type('转账金额', typed)
  await send()
  expect(service.bodies('POST */star-exchange')).toEqual(exchanges)
  expect(service.bodies('POST */star-send')).toEqual([
    { agent_id: 'a', kind: 'transfer', amount_coin: 500, note: '' },
  ])
  expect(reported).toEqual([
    { kind: 'transfer', amount: 500, note: '', count: 1, coverTheme: 'ink', coverImg: '' },
  ])
})

test('coins whose payment outlasts the screen are reported all the same, and no form opens before', async () => {
  const { service, reported, screen, send, wait } = await open(500)
  // The answer is held back so that the page can be unmounted while the payment is under way.
  const held = heldAnswer()
  service.answer({ 'POST /api/user/star-send': held.answer })
  await send()
  screen.unmount()
  const giving = useGiving()
  // Neither form may open while a payment is unsettled. The same call works further down, once the
  // answer has come.
  giving.openStarSender('transfer')
  giving.openGiftPanel('gift')
  expect([giving.starSender.value, giving.giftTab.value]).toEqual([undefined, undefined])
  held.give({ success: true })
  await wait(300)
  expect(reported).toHaveLength(1)
  giving.openStarSender('transfer')
  expect(giving.starSender.value).toBe('transfer')
})

test('a wrong amount, a missing count and a refused exchange send nothing', async () => {
  const { service, page, type, send } = await open(0, { kind: 'group_redpacket', showCount: true })
  // The refusal matters to the last row alone; the others fail on the amount or the count before
  // any exchange.
  service.answer({ 'POST /api/user/star-exchange': { success: false, error: '积分不足' } })
  for (const [amount = '', count = '', message] of [
    ['150', '3', '金额至少 100 星币（100 的倍数）'],
    ['100.5', '3', '金额至少 100 星币（100 的倍数）'],
    ['100', '', '请填写红包个数'],
    ['100', '150', '星币不足，积分兑换补足失败（积分不足）'],
  ]) {
    await type('转账金额', amount)
    await type('红包个数', count)
    await send()
    expect(page.get('[role="alert"]').text()).toBe(message)
  }
  expect(service.bodies('POST */star-send')).toEqual([])
})

test('a send whose answer was lost is repeated under its key by a page opened anew, and exchanges no more credits', async () => {
  const first = await open(0)
  first.service.answer({ 'POST /api/user/star-send': offline })
  await first.type('转账金额', '300')
  await first.send()
  first.screen.unmount()
  // A page for another kind is opened and tapped in between; the unsettled transfer has to survive
  // that.
  const between = await open(500, { kind: 'redpacket' })
  await between.send()
  between.screen.unmount()
  const { service, reported, page, send } = await open(0)
  expect(page.text()).toContain('上一笔没有收到结果')
  service.answer({ 'POST /api/user/star-send': offline })
  await send()
  expect(page.text()).toContain('网络错误，可能已经付了')
  service.answer({ 'POST /api/user/star-send': { success: true } })
  await send()
  // Gathers the sends of the first and the last page: one whose answer was lost, one lost repeat
  // and one that succeeds.
  const sends = [first, { service }].flatMap((one) => one.service.sent('POST */star-send'))
  expect(first.service.bodies('POST */star-exchange')).toHaveLength(1)
  expect(service.bodies('POST */star-exchange')).toEqual([])
  const keys = sends.map(({ headers }) => new Headers(headers).get('Idempotency-Key'))
  // The first entry proves that there is a key at all, the other two that the repeats carry the
  // same one.
  expect(keys).toEqual([expect.any(String), keys[0], keys[0]])
  // No amount was typed on this page; the 300 come from the send that was kept.
  expect(reported).toMatchObject([{ amount: 300 }])
})

// A cover is looked up per kind: oxblood holds for a red packet, while a transfer falls back to
// ink.
test.each([
  ['redpacket', 'jin', 'stone'],
  ['redpacket', 'oxblood', 'oxblood'],
  ['transfer', 'oxblood', 'ink'],
] as const)('a %s opens the stored cover %s as %s', (kind, stored, id) => {
  expect(coverThemeOf(kind, stored).id).toBe(id)
})

test('card texts are written in their forms and read back', () => {
  // The spaces around the note must not reach the card, and a blank note leaves out the colon too.
  const sent: StarSent = {
    kind: 'redpacket',
    amount: 300,
    note: ' 加油 ',
    count: 3,
    coverTheme: '',
    coverImg: '',
  }
  const transfer: StarSent = { ...sent, kind: 'transfer', note: '  ' }
  expect(starCardText(sent)).toBe('✨ 撒星红包 300 星币：加油')
  expect(starCardText(transfer)).toBe('⭐ 摘星转账 300 星币')
  expect(groupStarCardText(sent)).toBe('🧧 群红包 ⭐300 星币（3 个）：加油')
  expect(readStarText(groupStarCardText(sent))).toMatchObject({ amount: 300, count: 3, note: '加油' })
  // The name itself looks like an amount of coins, and the reader must still take 300 as the
  // amount.
  expect(readStarText(groupStarCardText(transfer, '7星币'))).toMatchObject({
    amount: 300,
    targetName: '7星币',
  })
  // A text without an amount is read as 100.
  expect(readStarText('🧧 群红包').amount).toBe(100)
})
