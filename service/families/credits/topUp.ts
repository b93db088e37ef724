/*
 * Creates payment orders for credits and shows an account its own orders. The three creating
 * routes meet in `createOrder`, which settles the amount, makes sure that a payment provider is
 * there, and then records the order and builds its payment link or app string within `pay.once`.
 * The client can afterwards poll the status of one order or list the latest ones.
 */
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import { packAmounts, topUpLimits } from '../../../contract/money/credits.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal, refusalBody } from '../../guards/refusal.ts'
import { orders } from '../../money/orders.ts'
import { paidWork } from '../../money/paidWork.ts'
import { paymentProvider } from '../../outside/payment.ts'
import type { Service } from '../../service.ts'
import { localTime } from '../../store/localTime.ts'
import { paymentOrders } from '../../store/money/paymentOrders.ts'

const LISTED_ORDERS = 100

/**
 * The amount is checked as decimal text, so 12.5 and "12.50" both become 12.5, while "1e2", "-5"
 * and 12.345 fail. The pattern stops at three digits before the point, so a limit above 999.99
 * would need a wider one.
 */
const Yuan = v.pipe(
  v.union([v.number(), v.string()]),
  v.transform(String),
  v.regex(/^\d{1,3}(\.\d{1,2})?$/),
  v.transform(Number),
  v.minValue(topUpLimits.least),
  v.maxValue(topUpLimits.most),
)
const ByAmount = v.object({ amount: Yuan })
/**
 * The ids are built from `packAmounts` and turned back into the amount by dropping the prefix; the
 * picklist has refused other ids by then.
 */
const ByProduct = v.pipe(
  v.object({ product_id: v.picklist(packAmounts.map((amount) => `tier${amount}`)) }),
  v.transform(({ product_id }) => ({ amount: Number(product_id.replace('tier', '')) })),
)
/**
 * The first match wins: a body with both a listed product and an amount is charged by the product.
 */
const Wanted = v.union([ByProduct, ByAmount])
const wrongAmount = { error: `充值金额须在 ${topUpLimits.least}–${topUpLimits.most} 元之间，最多两位小数` }

/** The three ways to order credits differ only in how the order is handed to the payer. */
export function topUp(service: Service) {
  const book = orders(service)
  const pay = paidWork(service)
  const routes = new Hono<{ Variables: { account: number } }>()

  async function createOrder(c: Context, handOver: 'page' | 'app') {
    const { amount } = await checkedBody(c, Wanted, wrongAmount)
    const provider = paymentProvider(service)
    if (!provider) throw new Refusal(403, '充值暂未开通')
    return pay.once(c, () => {
      // Orders are kept in whole cents, and 1.15 * 100 is 114.99999999999999 in floating point, so
      // it has to be rounded to 115.
      const order = book.create(c.get('account'), Math.round(amount * 100))
      const way =
        handOver === 'app' ? { order_str: provider.orderString(order) } : { pay_url: provider.payUrl(order) }
      return { ok: true, order_no: order.order_no, ...way }
    })
  }

  routes.post('/afdian/alipay-create', loggedIn, (c) => createOrder(c, 'page'))
  routes.post('/afdian/alipay-create-app', loggedIn, (c) => createOrder(c, 'app'))
  routes.post('/pay/create_wap_order', loggedIn, (c) => createOrder(c, 'page'))

  routes.get('/pay/order_status/:order', loggedIn, (c) => {
    const order = book.find(c.req.param('order'))
    // An unknown order and another account's get the same answer, which doesn't reveal that the
    // number exists.
    if (order?.account_id !== c.get('account')) return c.json(refusalBody('没有这个订单'), 404)
    return c.json({ ok: true, status: order.status })
  })

  routes.get('/afdian/alipay-orders', loggedIn, (c) => {
    const own = service.store.use(paymentOrders).list(c.get('account'), LISTED_ORDERS)
    return c.json({
      orders: own.map((order) => ({
        out_trade_no: order.order_no,
        credits_added: order.credits,
        total_amount: order.cents / 100,
        time: localTime(order.paid_at ?? order.created_at),
        status: order.status,
      })),
    })
  })
  return routes
}
