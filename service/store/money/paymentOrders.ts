/*
 * Stores payment orders, which start as pending and move once, to paid or to cancelled. Both moves
 * go through the same update, which matches pending orders only, so neither can undo the other.
 */
import type { Store } from '../store.ts'

export interface PaymentOrder {
  order_no: string
  account_id: number
  cents: number
  credits: number
  status: 'pending' | 'paid' | 'cancelled'
  created_at: number
  paid_at: number | null
}

export function paymentOrders({ db }: Store) {
  const add = db.prepare(
    `insert into payment_order (order_no, account_id, cents, credits, status, created_at)
     values (?, ?, ?, ?, 'pending', ?) returning *`,
  )
  const find = db.prepare('select * from payment_order where order_no = ?')
  // Orders made in the same millisecond fall back to `rowid`, which keeps the later insert first.
  const list = db.prepare(
    `select * from payment_order where account_id = ? and status != 'cancelled'
     order by created_at desc, rowid desc limit ?`,
  )
  // No row comes back for an unknown order or one already closed, so a payment reported twice
  // yields its order once.
  const close = db.prepare(
    "update payment_order set status = ?, paid_at = ? where order_no = ? and status = 'pending' returning *",
  )

  return {
    add: (order: Omit<PaymentOrder, 'status' | 'paid_at'>) =>
      add.get(
        order.order_no,
        order.account_id,
        order.cents,
        order.credits,
        order.created_at,
      ) as unknown as PaymentOrder,
    find: (orderNo: string) => find.get(orderNo) as PaymentOrder | undefined,
    /** Newest first, without the cancelled ones. */
    list: (account: number, limit: number) => list.all(account, limit) as unknown as PaymentOrder[],
    /** Gives the order only to the one call that finds it pending. */
    markPaid: (orderNo: string, now: number) => close.get('paid', now, orderNo) as PaymentOrder | undefined,
    // Leaves a paid order as it is, and doesn't tell the caller so.
    cancel: (orderNo: string) => void close.get('cancelled', null, orderNo),
  }
}
