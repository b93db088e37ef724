import { html } from 'hono/html'
import type { PaymentOrder } from '../store/money/paymentOrders.ts'

/**
 * Keyed by order status. Each status other than "pending" needs its text here.
 */
const outcomes = {
  paid: '已支付，积分已到账。请回到应用，点「刷新积分」。',
  cancelled: '订单已取消，可以关闭这个页面了。',
}

export function paymentPage(order: PaymentOrder, address: string) {
  // One form serves both actions: `formaction` on the second button overrides the form's own
  // address.
  const ending =
    order.status === 'pending'
      ? html`<form method="post" action="${address}/pay">
          <button class="pay">支付</button>
          <button formaction="${address}/cancel">取消</button>
        </form>`
      : html`<p role="status">${outcomes[order.status]}</p>`

  // Amounts are held in cents: 1990 is shown as ¥19.90, and 5 as ¥0.05.
  return html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <link rel="icon" href="data:," />
      <title>模拟支付</title>
      <style>
        :root { color-scheme: light dark; font: 16px/1.6 system-ui, sans-serif; text-align: center; }
        body { max-width: 340px; margin: 14vh auto; padding: 0 24px; }
        h1 { font-size: 20px; }
        small { color: color-mix(in srgb, CanvasText 70%, Canvas); overflow-wrap: anywhere; }
        form { display: grid; gap: 12px; margin: 32px 0; }
        button { height: 48px; border: 1px solid GrayText; border-radius: 24px; background: none; font: inherit; }
        .pay { border: 0; background: CanvasText; color: Canvas; }
        .amount { margin: 32px 0 0; font-size: 48px; }
      </style>
      <h1>模拟支付</h1>
      <p>这不是真实的支付页面，不会扣除任何钱款。</p>
      <div class="amount">¥${(order.cents / 100).toFixed(2)}</div>
      <div>${order.credits} 积分</div>
      ${ending}
      <small>订单号 ${order.order_no}</small>
    </html>`
}
