import { at } from '../../../shell/requests/requestTable.ts'
import { sendOnce } from '../../../shell/requests/send.ts'

/** The service credits each key once, so that a receipt can be posted again. */
export const receiptKey = (ts: number, receiver: string, coins: number) => `${ts}-${receiver}-${coins}`

/** Hands coins that were sent to the character. True when the service has answered. */
export async function postReceipt(receiver: string, coins: number, key: string): Promise<boolean> {
  try {
    const path = at`/api/agent/life/${receiver}/star-receive`
    const { ok, status } = await sendOnce(['makes', 'POST', path, { amount_coin: coins, biz_key: key }])
    if (!ok) throw new Error(`HTTP ${status}`)
    return true
  } catch (failure) {
    console.log('star-receive 失败（不阻塞）', failure)
    return false
  }
}
