/*
 * Drives the gift and takeout panel by its visible labels against a fake service, and checks the
 * requests it sends and the cards it reports through `onSent`. Much of it concerns payments whose
 * answer got lost: the panel is unmounted and opened anew, and must repeat the same purchase
 * instead of starting a second one.
 */
import { expect, test } from 'vitest'
import { question } from '../../../shell/notices/notices.ts'
import { type FakeRequest, fakeService, offline } from '../../../testing/fakeService.ts'
import { fillStorage } from '../../../testing/fullStorage.ts'
import { mountScreen } from '../../../testing/mountScreen.ts'
import GiftTakeoutPanel from './GiftTakeoutPanel.vue'
import type { GiftSent } from './giftCard.ts'

/**
 * Each call makes a service of its own, so the requests of two panels can be told apart. `answers`
 * is spread last and replaces the defaults; the takeout dish `water` has no price on purpose.
 */
async function open(props: Record<string, unknown>, answers = {}) {
  const service = fakeService({
    'GET /api/user/star-wallet': { success: true, balance_coin: 50 },
    'GET /api/moments/agents': { agents: [{ agent_id: 'a', name: '小雨' }] },
    'GET /api/gift/shop': { success: true, gifts: [{ id: 'rose', name: '玫瑰', emoji: '🌹', price: 30 }] },
    'GET /api/shop/menu': {
      success: true,
      shops: [
        { id: 's', name: '面馆', mode: 'takeout' },
        { id: 'm', name: '商场', mode: 'shopping' },
      ],
      items: [
        { id: 'water', shop_id: 's', name: '水' },
        { id: 'n', shop_id: 's', name: '面', emoji: '🍜', price: 20 },
      ],
    },
    ...answers,
  })
  const reported: GiftSent[] = []
  const onSent = (sent: GiftSent) => void reported.push(sent)
  const mounted = await mountScreen(GiftTakeoutPanel, { props: { target: 'a', onSent, ...props } })
  await mounted.wait(500)
  return { ...mounted, service, reported }
}

test('a receiver that has no id loads no shop', async () => {
  const { page, service } = await open({ target: 'private' })
  expect(page.text()).toContain('无法识别送礼/点外卖对象')
  // Looks at requests sent, not at their answers: the shop must not even be asked for.
  expect(service.sent('GET /api/gift/shop')).toEqual([])
})

test('a wallet that cannot be read shows no balance rather than 0', async () => {
  const { page } = await open({}, { 'GET /api/user/star-wallet': { success: false } })
  // The dash keeps an unknown balance apart from an empty wallet.
  expect(page.get('.balance').text()).toBe('✦ —')
})

test('a refused gift keeps its form, and a sent one reports its card', async () => {
  const { page, reported, service, tap, wait, toasts } = await open({})
  service.answer({ 'POST /api/gift/send': () => new Response('Bad Gateway', { status: 502 }) })
  await tap('玫瑰')
  // Starting from one rose, ten taps would make 11, but the card below says 9, so the quantity
  // stops there: 9 × 30 = 270.
  for (let taps = 0; taps < 10; taps++) await tap('增加数量')
  await page.get('input').setValue('给你')
  await tap('送出')
  await wait(200)
  expect(toasts()).toEqual(['接口异常(HTTP 502)：Bad Gateway'])
  service.answer({ 'POST /api/gift/send': { success: true } })
  // Nothing is filled in again before this tap, so the reported quantity and note prove that the
  // refusal left the form alone.
  await tap('送出')
  await wait(200)
  expect(reported).toMatchObject([
    { text: '🎁 送出了 🌹玫瑰×9：给你', price: 270, card: { price: 30, total: 270, targetName: '小雨' } },
  ])
})

test.each(['', 'full'])(
  'a gift whose answer was lost is paid once, also from a panel opened anew on a %s device',
  async (device) => {
    // With a full storage the open purchase has to be remembered by some other means until the
    // next panel.
    if (device) fillStorage()
    // `answer` learns whether the request already carries the buyer's consent to an exchange, so
    // one handler can serve both steps of a send.
    const sendGift = async (answer: (agreed: boolean) => unknown) => {
      const panel = await open(
        {},
        { 'POST /api/gift/send': ({ body }: FakeRequest) => answer(body.confirm === true) },
      )
      // A gift whose answer was lost is chosen already
      if (!panel.page.text().includes('送出')) await panel.tap('玫瑰')
      await panel.tap('送出')
      await panel.wait(200)
      return panel
    }
    // The first request is told that an exchange is needed. Only the confirmed one that follows
    // the question goes offline, so that is the one whose outcome is unknown.
    const lost = await sendGift((agreed) => (agreed ? offline() : { success: false, require_convert: true }))
    question.answer(true)
    await lost.wait(5000)
    expect(lost.toasts()).toEqual(['送礼失败：网络错误，可能已经付了，原样再点一次就清楚，不会重复扣'])
    lost.screen.unmount()
    const again = await sendGift(() => ({ success: true }))
    expect(again.reported).toHaveLength(1)
    // The lost panel sent an unconfirmed request first, so only its last one can be compared. The
    // repeat must match in body and key, or it would count as a new purchase.
    const last = (sent: FakeRequest[]) => [sent.at(-1)?.body, sent.at(-1)?.headers.get('Idempotency-Key')]
    expect(last(again.service.sent('POST /api/gift/send'))).toEqual(
      last(lost.service.sent('POST /api/gift/send')),
    )
    again.screen.unmount()
    const next = await sendGift(() => ({ success: true }))
    // Once the repeat has been answered, nothing of it lingers: the next gift starts without
    // `confirm` and with a quantity of one.
    expect(next.service.bodies('POST /api/gift/send')).toEqual([
      { agent_id: 'a', gift_id: 'rose', qty: 1, note: '' },
    ])
  },
)

test('an order whose answer was lost stands in the panel that is opened next, and is paid once', async () => {
  const first = await open({ tab: 'takeout' }, { 'POST /api/shop/order': offline })
  for (const name of ['面馆', '增加数量', '去结算', '下单']) await first.tap(name)
  await first.wait(5000)
  first.screen.unmount()
  const { service, page, tap, wait, reported } = await open({ tab: 'takeout' })
  service.answer({ 'POST /api/shop/order': { success: true } })
  // The notice shows before anything is tapped, and the order can be placed without choosing
  // dishes again.
  expect(page.text()).toContain('上一笔没有收到结果')
  await tap('下单')
  await wait(200)
  expect(reported).toHaveLength(1)
  const keyOf = ({ headers }: FakeRequest) => headers.get('Idempotency-Key')
  const orders = [first, { service }].flatMap((panel) => panel.service.sent('POST /api/shop/order'))
  // A set of one key means that every attempt, from either panel, named the same order.
  expect(new Set(orders.map(keyOf)).size).toBe(1)
})

test('a dish without a price is counted but not ordered', async () => {
  const { page, reported, service, tap, wait } = await open({ tab: 'takeout' })
  service.answer({ 'POST /api/shop/order': { success: true } })
  // The second shop has the mode `shopping`, so the takeout tab leaves it out.
  expect(page.text()).not.toContain('商场')
  await tap('面馆')
  // Adds one of each dish, the one without a price included.
  for (const plus of page.findAll('[aria-label="增加数量"]')) await plus.trigger('click')
  await tap('去结算')
  await tap('下单')
  await wait(200)
  expect(service.bodies('POST /api/shop/order')).toEqual([
    { agent_id: 'a', mode: 'takeout', items: [{ id: 'n', qty: 1 }], secret: false },
  ])
  // `count` is 2 because the water is included, while the text and the total of 20 cover only the
  // noodles that were ordered.
  expect(reported).toMatchObject([
    { text: '🍜 给你点了外卖：🍜面×1', card: { shopName: '面馆', count: 2, total: 20, eta: 20 } },
  ])
})
