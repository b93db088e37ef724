/*
 * Runs a blackjack round from deal to payout on one `table` object and the caller's `standing`,
 * both changed in place. The stake leaves the chips at the deal, the player's actions follow, and
 * `finish` pays out and ends the round. Automatic endings go through `after`, which blocks the
 * player until then.
 */
import { type Card, handTotal, type Message, STAKE, STARTING_CHIPS, type Standing, verdict } from './rules.ts'

const DEALER_STANDS = 17
const MOST_DEALER_DRAWS = 12
/**
 * The counter to raise and how many times the bet is paid back. The bet has already been taken, so
 * 2 is a gain of one bet and 1 merely returns it.
 */
const payouts = { win: ['w', 2], tie: ['t', 1], loss: ['l', 0] } as const

/** Runs the hands. `changed` is called after every step, including automatic ones. */
export function openTable(standing: Standing, newDeck: () => Card[], changed: () => void) {
  const table = {
    phase: 'idle' as 'idle' | 'play' | 'done',
    /** An automatic step is about to follow; the player can't act meanwhile. */
    isBusy: false,
    player: [] as Card[],
    dealer: [] as Card[],
    bet: STAKE,
    message: { headline: '下注 20，点「开始」' } as Message,
  }
  let deck: Card[] = []

  const canAct = () => table.phase === 'play' && !table.isBusy
  const canDouble = () => canAct() && table.player.length === 2 && standing.chips >= 2 * table.bet

  function draw(hand: Card[]) {
    if (deck.length === 0) deck = newDeck()
    // `splice` on an empty deck yields nothing, so no undefined card can enter a hand.
    hand.push(...deck.splice(-1))
  }

  function after(ms: number, step: () => void) {
    // Only `finish` clears this, so each delayed step has to end there or the player stays locked
    // out.
    table.isBusy = true
    setTimeout(step, ms)
  }

  function finish(message: Required<Message>) {
    const [counter, payout] = payouts[message.outcome]
    standing[counter]++
    standing.chips += payout * table.bet
    Object.assign(table, { phase: 'done', isBusy: false, message })
    changed()
  }

  const judge = () => verdict(handTotal(table.player), handTotal(table.dealer), table.bet)

  function settle() {
    for (let draws = 0; draws < MOST_DEALER_DRAWS && handTotal(table.dealer) < DEALER_STANDS; draws++) {
      draw(table.dealer)
    }
    finish(judge())
  }

  function deal() {
    // Also holds while an automatic step is pending, so its timer can't hit a later round.
    if (table.phase === 'play') return
    const isRefilled = standing.chips < STAKE
    standing.chips = (isRefilled ? STARTING_CHIPS : standing.chips) - STAKE
    standing.r++
    deck = newDeck()
    const message = {
      headline: '要牌、停牌，或加倍',
      detail: isRefilled ? '筹码用完了，送你 500 重新开始' : '',
    }
    Object.assign(table, { phase: 'play', player: [], dealer: [], bet: STAKE, message })
    for (const hand of [table.player, table.dealer, table.player, table.dealer]) draw(hand)
    // Comes before `changed`, so that the buttons are already drawn as disabled.
    if (handTotal(table.player) === 21) after(380, settle)
    changed()
  }

  function hit() {
    if (!canAct()) return
    draw(table.player)
    const total = handTotal(table.player)
    // A bust skips `settle`, so the dealer draws no card; only the headline of the verdict is
    // replaced.
    if (total > 21) after(320, () => finish({ ...judge(), headline: '爆牌了 · 庄家不必再要牌' }))
    if (total === 21) after(380, settle)
    changed()
  }

  function double() {
    if (!canDouble()) return
    standing.chips -= table.bet
    table.bet *= 2
    draw(table.player)
    // Settles whatever the total, so the dealer still plays after a doubled bust.
    after(360, settle)
    changed()
  }

  function stand() {
    if (canAct()) settle()
  }

  return { table, canAct, canDouble, deal, hit, double, stand }
}
