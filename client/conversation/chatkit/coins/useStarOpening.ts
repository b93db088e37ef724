import { onMounted, ref, shallowRef } from 'vue'
import { jsonPost } from '../../../kit/jsonPost.ts'
import { at } from '../../../shell/requests/requestTable.ts'
import { drawRedPacket } from './redPacket.ts'
import { opensAsRedPacket, type StarMessage, type StarResult, type StarRevealed } from './starCard.ts'

interface Listeners {
  revealed(outcome: StarRevealed): void
  reported(): void
}

/** One showing of a card. It writes `opened` and `results` into the message's own `rp`. */
export function useStarOpening(message: StarMessage, tell: Listeners) {
  const card = message.rp ?? {}
  const amount = card.amount ?? 0
  const isRedPacket = opensAsRedPacket(message)
  // The caller's record need not be reactive, so the views follow these
  const isOpened = ref(Boolean(card.opened))
  const results = shallowRef((card.opened && card.results) || [])
  const posted = new Set<string>()

  const keyOf = (receiver: string, coins: number) =>
    `${message.ts || message.timestamp || Date.now()}-${receiver}-${coins}`

  /** True when the service has answered the receipt. */
  async function postReceipt(receiver: string, coins: number, key: string): Promise<boolean> {
    if (!receiver || !coins || posted.has(key)) return false
    posted.add(key)
    try {
      const body = { amount_coin: coins, biz_key: key }
      const { ok, status } = await fetch(at`/api/agent/life/${receiver}/star-receive`, jsonPost(body))
      if (!ok) throw new Error(`HTTP ${status}`)
      return true
    } catch (failure) {
      console.log('star-receive 失败（不阻塞）', failure)
      return false
    }
  }

  /**
   * A share keeps its key until the service has answered, so that a failed receipt is retried when the card is next
   * opened.
   */
  async function reportShares() {
    const answered = await Promise.all(
      (card.results ?? []).map(async (share) => {
        if (!share.unreported || !(await postReceipt(share.mid, share.amount, share.unreported))) return false
        delete share.unreported
        return true
      }),
    )
    if (answered.includes(true)) tell.reported()
  }

  function reveal(drawn: StarResult[], count: number) {
    for (const share of drawn) if (share.amount > 0) share.unreported = keyOf(share.mid, share.amount)
    card.opened = isOpened.value = true
    card.results = results.value = drawn
    void reportShares()
    tell.revealed({ winners: drawn, amount, count })
  }

  function draw() {
    if (card.opened) return
    const drawn = drawRedPacket(card, Date.now())
    reveal(drawn.results, drawn.count)
  }

  function openOneShare() {
    const mid = card.targetId || card.members?.[0] || message.agentId
    reveal(mid ? [{ mid, amount, miss: false, ts: Date.now() }] : [], 1)
  }

  function acceptTransfer() {
    const { targetId = '', note = '' } = card
    card.opened = true
    void postReceipt(targetId, amount, keyOf(targetId, amount))
    tell.revealed({ transfer: true, targetId, amount, note })
  }

  onMounted(() => {
    if (!isRedPacket) acceptTransfer()
    else if (card.opened) void reportShares()
    else if (card.count === 1) openOneShare()
  })

  return { card, isRedPacket, isOpened, results, draw }
}
