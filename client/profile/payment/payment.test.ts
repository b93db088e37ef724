/*
 * Tests which addresses count as pay pages, how an order is polled, what follows each answer of
 * the payment app, and how the shop takes a custom amount. The service is a fake whose answers a
 * test can swap or hold back. Which bridge method a test stubs decides the way of paying that the
 * code under test picks.
 */
import { expect, test, vi } from 'vitest'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { creditsRequest } from '../creditsRequest.ts'
import { fixedPacks } from './packs.ts'
import { payAddressOf } from './payAddress.ts'
import { payWithPack } from './payWithPack.ts'
import ShopPage from './ShopPage.vue'
import { startWapPayment } from './wapPayment.ts'

const order = { ok: true, pay_url: 'https://pay.example/1', order_no: 'n1' }
const packOf = (amount: number) => ({ amount, credits: amount * 100, plan_name: '' })

// The second case is a script address behind a space, capitals and a tab, which the URL parser
// strips. The last two take their scheme from the test page, so they rely on that page not being
// https.
test.each([
  'javascript:alert(1)',
  ' JaVa\tscript:alert(1)',
  'http://pay.example/',
  '//pay.example/outside/',
  '/api/x',
])('%s is no pay address', (address) => expect(payAddressOf(address)).toBeUndefined())

test('overlapping polls report a payment once; an unpaid order is asked for 99 times', async () => {
  vi.stubGlobal('AndroidBridge', { alipayWap: vi.fn<() => void>() })
  const slow = heldAnswer()
  const service = fakeService({
    'POST /api/pay/create_wap_order': order,
    'GET /api/pay/order_status/n1': slow.answer,
  })
  const { wait, toasts } = await mountComposable(() => ({}))
  const onPaid = vi.fn<() => void>()

  await startWapPayment({ api: creditsRequest, pkg: packOf(12), onPaid })
  // The first poll, at 3 s, hangs on the held answer. The second, at 6 s, is told "paid" and stops
  // the polling, so the held "paid" that arrives afterwards must not count again.
  await wait(3000)
  service.answer({ 'GET /api/pay/order_status/n1': { status: 'paid' } })
  await wait(3000)
  slow.give({ status: 'paid' })
  await wait(1000)
  expect(onPaid).toHaveBeenCalledOnce()
  expect(toasts().filter((text) => text.includes('支付成功'))).toHaveLength(1)

  service.answer({ 'GET /api/pay/order_status/n1': { status: 'pending' } })
  await startWapPayment({ api: creditsRequest, pkg: packOf(6.5), onPaid })
  await wait(400_000)
  // Two polls belong to the first order. For the second, ticks 1 to 99 ask and tick 100 only
  // stops, 300 s in and well within the 400 s waited.
  expect(service.sent('GET */n1')).toHaveLength(2 + 99)
  expect(service.bodies('POST */create_wap_order')).toEqual([{ product_id: 'tier12' }, { amount: '6.50' }])
})

// The last column is the number of web orders made: only the code "-5" here hands over to the web
// page.
test.each([
  ['{"resultStatus":"9000"}', '支付成功，积分稍后到账', 0],
  [{ resultStatus: '-5' }, '未检测到支付宝 App，改用网页支付', 1],
  ['{', '结果解析失败', 0],
  [undefined, '支付未完成', 0],
])('the payment app answers %o', async (result, toast, webOrders) => {
  vi.stubGlobal('AndroidBridge', { alipayPay: vi.fn<() => void>() })
  // Any object passes for an opened window, so the blocked path isn't taken.
  vi.stubGlobal('open', () => ({}))
  const service = fakeService({
    'POST /api/afdian/alipay-create-app': { ok: true, order_str: 's' },
    'POST /api/afdian/alipay-create': order,
  })
  const { wait, toasts } = await mountComposable(() => ({}))
  await payWithPack(
    fixedPacks[0],
    creditsRequest,
    () => {},
    () => {},
  )
  window.__alipayResult?.(result)
  await wait(10)
  expect(toasts()).toContain(toast)
  expect(service.sent('POST */alipay-create')).toHaveLength(webOrders)
  // The handler removes itself with the first answer, so a repeated one finds nothing to call.
  expect(window.__alipayResult).toBeUndefined()
})

test('the shop cleans a custom amount, and shows the pay page as a link when its window is blocked', async () => {
  vi.stubGlobal('open', () => null)
  const service = fakeService({
    'GET /api/server/status': { logged_in: true },
    'POST /api/afdian/alipay-create': order,
  })
  const { screen, page, tap } = await mountScreen(ShopPage)
  await screen.get('.custom').trigger('click')
  const field = screen.get('input')
  await field.setValue('500.019')
  await field.trigger('blur')
  expect(page.text()).toContain('单笔最高 500 元')
  // Cleaning drops the letter and the second point, which leaves "6.50", or 6.5 as a number in the
  // button and the order.
  await field.setValue('a6.5.0')
  await tap('支付宝支付 ¥6.5')
  expect(service.bodies('POST */alipay-create')).toEqual([{ plan_name: '充值 6.5 元', amount: 6.5 }])
  expect(page.get('a').attributes('href')).toBe(order.pay_url)
})
