import { randomBytes } from 'node:crypto'
import { CREDITS_PER_YUAN } from '../../contract/money/credits.ts'
import type { Service } from '../service.ts'
import { localDay } from '../store/localTime.ts'
import { credits } from '../store/money/credits.ts'
import { type PaymentOrder, paymentOrders } from '../store/money/paymentOrders.ts'

/** Made from the amount and never from what a client names, since the payer reads it. */
export const titleOf = (order: PaymentOrder) => `充值 ${order.cents / 100} 元`

/** Top-up orders. A payment provider shows them to the payer, and calls `settle` for those that were paid. */
export function orders({ store, now }: Service) {
  const records = store.use(paymentOrders)

  return {
    find: records.find,
    cancel: records.cancel,
    create: (account: number, cents: number) =>
      records.add({
        // The payer's browser has no login, so the number must not be guessable
        order_no: localDay(now()).replaceAll('-', '') + randomBytes(12).toString('hex'),
        account_id: account,
        cents,
        credits: Math.round((cents * CREDITS_PER_YUAN) / 100),
        created_at: now(),
      }),
    /** Credits a pending order once, however often the provider reports it. */
    settle: (orderNo: string) =>
      store.transaction(() => {
        const order = records.markPaid(orderNo, now())
        if (!order) return
        store
          .use(credits)
          .give(order.account_id, order.credits, { category: 'topup', note: titleOf(order) }, now())
      }),
  }
}
