/*
 * Turns the service's order list into typed rows, taking the first filled field where a value may
 * come under several names, and counting "matched" as well as "paid" as paid.
 */
import { listOf, numberOf, recordOf, textOf } from '../../../contract/fields.ts'

export interface AlipayOrder {
  id: string
  credits: number
  /** In yuan. */
  amount: number
  time: string
  isPaid: boolean
}

export const ordersOf = (listed: unknown) =>
  listOf(listed, (entry): AlipayOrder => {
    const order = recordOf(entry)
    return {
      id: textOf(order.out_trade_no || order.order_id),
      credits: numberOf(order.credits_added, 0),
      amount: numberOf(order.total_amount, 0),
      time: textOf(order.time || order.paid_time || order.created_at),
      isPaid: order.status === 'matched' || order.status === 'paid',
    }
  })
