import { ref } from 'vue'
import { type Fields, numberOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { coinsToExchange, isCoinAmount, type StarSendKind } from '../../../../contract/money/coins.ts'
import { clamp } from '../../../kit/numbers.ts'
import { readWallet, walletClient } from '../../../profile/wallet/walletClient.ts'
import {
  LOST_PURCHASE,
  lostPurchase,
  MAYBE_PAID,
  openRequests,
} from '../../../shell/requests/openRequests.ts'
import { reloadCredits } from '../../../shell/stores/userStore.ts'
import { isPaying } from '../useGiving.ts'
import type { StarSent } from './starCard.ts'

const MOST_STEPPED_COUNT = 99

/** What a typed figure is read from. Its decimal point stays, or "200.00" would turn into 20000. */
export const figureOf = (text: string) =>
  text.replace(/[０-９．]/g, (sign) => sign.normalize('NFKC')).replace(/[^\d.]/g, '')

const numberIn = (text: string) => Number(figureOf(text))

/** Exchanges credits for the coins that are missing. Answers the text of a refusal. */
async function topUp(amount: number): Promise<string | undefined> {
  try {
    const wallet = await readWallet()
    const missing = coinsToExchange(amount, wallet.balance_coin)
    if (missing === 0) return
    const reply = recordOf(await walletClient.exchange(missing, wallet))
    if (reply.success !== true) return `星币不足，积分兑换补足失败（${textOf(reply.error)}）`
    void reloadCredits()
  } catch {
    // The send goes on, and the service decides
  }
}

export function useStarSend(target: { kind: StarSendKind; agentId: string; showCount: boolean }) {
  /** A send whose answer got lost may have been carried out; it is known again after this page was closed, too. */
  const purpose = `star_${target.kind}_${target.agentId}`
  const lost = lostPurchase(purpose)
  const amount = ref(String(numberOf(lost.amount_coin, 100)))
  const count = ref(String(numberOf(lost.count, 3)))
  const note = ref(textOf(lost.note))
  const message = ref(lost.kind ? LOST_PURCHASE : '')

  function stepCount(by: 1 | -1) {
    count.value = String(clamp((Math.floor(numberIn(count.value)) || 1) + by, 1, MOST_STEPPED_COUNT))
  }

  /** Answers the text of a refusal. */
  async function post(body: Fields, coins: number): Promise<string | undefined> {
    // A repeat is not topped up: the wallet may be short only because the first try went through
    if (openRequests.find(purpose)?.about !== JSON.stringify(body)) {
      const refusal = await topUp(coins)
      if (refusal) return refusal
    }
    try {
      const reply = recordOf(await walletClient.send(purpose, body))
      if (reply.success !== true) return textOf(reply.error) || '发送失败'
    } catch {
      return `网络错误，${MAYBE_PAID}`
    }
  }

  /** Answers what was sent, or undefined with the reason in `message`. */
  async function send(): Promise<Omit<StarSent, 'coverTheme' | 'coverImg'> | undefined> {
    if (isPaying.value) return
    const { kind, agentId, showCount } = target
    const shares = showCount ? numberIn(count.value) : 1
    const sent = { kind, amount: numberIn(amount.value), note: note.value, count: shares }
    if (!isCoinAmount(sent.amount)) message.value = '金额至少 100 星币（100 的倍数）'
    else if (!Number.isInteger(shares) || shares < 1) message.value = '请填写红包个数'
    else message.value = ''
    if (message.value) return

    isPaying.value = true
    const body = { agent_id: agentId, kind, amount_coin: sent.amount, note: sent.note }
    message.value = (await post(showCount ? { ...body, count: shares } : body, sent.amount)) ?? ''
    isPaying.value = false
    return message.value ? undefined : sent
  }

  return { amount, count, note, message, isPaying, stepCount, send }
}
