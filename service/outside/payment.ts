import { Hono } from 'hono'
import { Refusal } from '../guards/refusal.ts'
import { orders, titleOf } from '../money/orders.ts'
import type { Service } from '../service.ts'
import type { PaymentOrder } from '../store/money/paymentOrders.ts'
import { paymentPage } from './paymentPage.ts'

export const paymentAddress = '/outside/pay'

const pageAddressOf = (order: PaymentOrder) => `${paymentAddress}/${order.order_no}`

/** How an order reaches the payer; undefined while payment is off. A real provider replaces this file and its page. */
export function paymentProvider({ settings }: Service) {
  if (!settings.paymentStandIn) return undefined
  return {
    payUrl: pageAddressOf,
    /** What the payment app's SDK is started with. */
    orderString: (order: PaymentOrder) =>
      new URLSearchParams({
        out_trade_no: order.order_no,
        subject: titleOf(order),
        total_amount: (order.cents / 100).toFixed(2),
      }).toString(),
  }
}

/** The stand-in's page, on which an order is paid without money or cancelled. */
export function payment(service: Service) {
  const book = orders(service)
  const routes = new Hono()

  function orderOf(orderNo: string) {
    const order = service.settings.paymentStandIn ? book.find(orderNo) : undefined
    if (!order) throw new Refusal(404, '没有这个订单')
    return order
  }

  routes.get('/:order', (c) => {
    const order = orderOf(c.req.param('order'))
    return c.html(paymentPage(order, pageAddressOf(order)), 200, {
      'cache-control': 'no-store',
      'content-security-policy':
        "default-src 'none'; style-src 'unsafe-inline'; img-src data:; form-action 'self'; frame-ancestors 'none'",
    })
  })

  for (const [action, close] of Object.entries({ pay: book.settle, cancel: book.cancel })) {
    routes.post(`/:order/${action}`, (c) => {
      const order = orderOf(c.req.param('order'))
      close(order.order_no)
      return c.redirect(pageAddressOf(order), 303)
    })
  }
  return routes
}
