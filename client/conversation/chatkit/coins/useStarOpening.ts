import { onMounted, ref, shallowRef } from 'vue'
import { drawRedPacket } from './redPacket.ts'
import { opensAsRedPacket, type StarMessage, type StarResult, type StarRevealed } from './starCard.ts'
import { postReceipt, receiptKey } from './starReceipt.ts'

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
    receiptKey(message.ts || message.timestamp || Date.now(), receiver, coins)

  /** True when the service has answered the receipt. */
  async function report(receiver: string, coins: number, key: string): Promise<boolean> {
    if (!receiver || !coins || posted.has(key)) return false
    posted.add(key)
    return postReceipt(receiver, coins, key)
  }

  /**
   * A share keeps its key until the service has answered, so that a failed receipt is retried when the card is next
   * opened.
   */
  async function reportShares() {
    const answered = await Promise.all(
      (card.results ?? []).map(async (share) => {
        if (!share.unreported || !(await report(share.mid, share.amount, share.unreported))) return false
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

  /** Opened means received, so the card waits for the service's answer. */
  async function acceptTransfer() {
    const { targetId = '', note = '' } = card
    const answer = report(targetId, amount, keyOf(targetId, amount))
    tell.revealed({ transfer: true, targetId, amount, note })
    const isOwed = targetId && amount
    if (isOwed && !(await answer)) return
    card.opened = isOpened.value = true
    tell.reported()
  }

  onMounted(() => {
    if (!isRedPacket) void acceptTransfer()
    else if (card.opened) void reportShares()
    else if (card.count === 1) openOneShare()
  })

  return { card, isRedPacket, isOpened, results, draw }
}
