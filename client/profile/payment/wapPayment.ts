/*
 * Pays through the phone application: it orders a pack, hands the pay address to the native bridge
 * and then polls the service about the order. The launch result says only that the payment was
 * started; that it was paid is learned from the poll, which then calls `onPaid`. Starting another
 * payment ends the poll of the one before.
 */
import { idOf, textOf } from '../../../contract/fields.ts'
import { packAmounts } from '../../../contract/money/credits.ts'
import { callNative, hasNative } from '../../shell/native/nativeBridge.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { runStep } from '../../shell/steps.ts'
import type { CreditsApi } from '../creditsRequest.ts'
import type { RechargePack } from './packs.ts'
import { payAddressOf } from './payAddress.ts'

const POLL_MS = 3000
/**
 * The tick that reaches this number stops without asking, so an order is asked for at most 99
 * times, the last at 297 s.
 */
const LAST_TICK = 100
const PAID_PAUSE_MS = 600

interface WapPayment {
  api: CreditsApi
  pkg: RechargePack
  onPaid: (orderNo: string) => unknown
}

type WapLaunchResult =
  { launched: true; orderNo: string } | { launched: false; error: 'amount' | 'network' | 'create' }

export const hasAlipayWap = () => hasNative('alipayWap')

/** One poll for the whole application; it outlives the page that started it. */
let stopPolling = () => {}

function pollUntilPaid(orderNo: string, { api, onPaid }: WapPayment) {
  let ticks = 0
  let isStopped = false
  const timer = setInterval(() => void poll(), POLL_MS)

  function stop() {
    // Clearing the interval doesn't cancel a request already sent; the flag makes its late answer
    // count for nothing.
    isStopped = true
    clearInterval(timer)
  }

  async function poll() {
    if (++ticks >= LAST_TICK) return stop()
    const reply = await api('GET', at`/api/pay/order_status/${orderNo}`).catch(() => undefined) // The next tick asks again
    // Slow polls overlap, and only the first "paid" counts
    if (isStopped || reply?.status !== 'paid') return
    stop()
    showToast('支付成功，积分已到账', 'success')
    setTimeout(() => runStep(() => onPaid(orderNo)), PAID_PAUSE_MS)
  }

  // Reached only after a new order was made, so a failed order leaves the earlier poll running.
  stopPolling()
  stopPolling = stop
}

function notLaunched(error: 'amount' | 'network' | 'create', text: string): WapLaunchResult {
  showToast(text, 'error')
  return { launched: false, error }
}

/** Orders the pack, has the phone application open its pay page, and watches the order for five minutes. */
export async function startWapPayment(payment: WapPayment): Promise<WapLaunchResult> {
  const { amount } = payment.pkg
  // The negated comparison refuses NaN as well as 0 and negative amounts.
  if (!(amount > 0)) return notLaunched('amount', '请选择充值金额')
  // A fixed pack is ordered by its product id with no price sent along; other amounts go as text
  // with two decimals.
  const wanted = packAmounts.includes(amount)
    ? { product_id: `tier${amount}` }
    : { amount: amount.toFixed(2) }
  const reply = await payment.api('makes', 'POST', '/api/pay/create_wap_order', wanted).catch(() => undefined)
  if (!reply) return notLaunched('network', '创建订单失败：网络错误')

  const address = payAddressOf(reply.pay_url)
  const orderNo = idOf(reply.order_no)
  // Even an `ok` reply is refused without both values: the address is needed to open the page and
  // the number to poll.
  if (!reply.ok || !address || !orderNo) {
    return notLaunched('create', textOf(reply.error || reply.message) || '创建订单失败')
  }
  showToast('正在调起支付宝...', 'info')
  callNative('alipayWap', address)
  pollUntilPaid(orderNo, payment)
  return { launched: true, orderNo }
}
