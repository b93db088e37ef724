/*
 * Holds the blackjack rules that need neither page nor timers: the deck, hand totals, the verdict
 * and the reading of a stored standing. `verdict` works on totals from `handTotal` and only words
 * the result; the chips are moved by the caller.
 */
import { recordOf } from '../../../../contract/fields.ts'
import { type Chance, shuffle } from '../../../kit/chance.ts'
import { countOf } from '../frame/stored.ts'

export const STAKE = 20
export const STARTING_CHIPS = 500

export interface Card {
  /** 1 is the ace, 13 the king. */
  rank: number
  suit: string
}

/** In its stored form: wins, losses, ties and hands (rounds) played. */
export interface Standing {
  chips: number
  w: number
  l: number
  t: number
  r: number
}

type Outcome = 'win' | 'loss' | 'tie'

export interface Message {
  headline: string
  detail?: string
  outcome?: Outcome
}

export function shuffledDeck(chance: Chance): Card[] {
  const cards = ['♠', '♥', '♦', '♣'].flatMap((suit) =>
    Array.from({ length: 13 }, (_, index) => ({ rank: index + 1, suit })),
  )
  return shuffle(cards, chance)
}

/**
 * Aces first count 1 and pictures 10. An ace and a king make 11, raised to 21; ace, 5 and 9 make
 * 15 and stay there, as 25 would bust.
 */
export function handTotal(cards: Card[]) {
  const low = cards.reduce((sum, { rank }) => sum + Math.min(rank, 10), 0)
  // Two aces at 11 would bust, so at most one counts high
  return low <= 11 && cards.some(({ rank }) => rank === 1) ? low + 10 : low
}

export function totalText(cards: Card[], hidesSecond = false) {
  if (cards.length === 0) return '—'
  // Counts the first card alone, so the text gives away nothing about the hidden one. An ace reads
  // "11 + ?".
  if (hidesSecond) return `${handTotal(cards.slice(0, 1))} + ?`
  const total = handTotal(cards)
  return total > 21 ? `${total} 爆` : String(total)
}

export function verdict(player: number, dealer: number, bet: number): Required<Message> {
  // Tested before the dealer's hand, so the player loses even if both are over 21.
  if (player > 21) return { headline: '💥 你爆了', detail: `${player} 点，超过 21`, outcome: 'loss' }
  if (dealer > 21) return { headline: '🎉 庄家爆了', detail: `你 +${bet}`, outcome: 'win' }
  if (player > dealer)
    return { headline: '🎉 你赢了', detail: `${player} 比 ${dealer} · +${bet}`, outcome: 'win' }
  if (player === dealer)
    return { headline: '🤝 平局', detail: `${player} 比 ${dealer} · 退回 ${bet}`, outcome: 'tie' }
  return { headline: '😢 庄家赢了', detail: `${dealer} 比 ${player} · -${bet}`, outcome: 'loss' }
}

/**
 * Up to four cards are 62 wide, five 54 and six 46. From seven on the width stays at 40.
 */
export const cardWidth = (cardsInRow: number) => Math.max(40, 62 - Math.max(0, cardsInRow - 4) * 8)

export function standingOf(stored: unknown): Standing {
  const { chips, w, l, t, r } = recordOf(stored)
  // Without a number of chips the whole record counts as absent and starts afresh, whatever the
  // other fields hold.
  if (typeof chips !== 'number') return { chips: STARTING_CHIPS, w: 0, l: 0, t: 0, r: 0 }
  return { chips: countOf(chips), w: countOf(w), l: countOf(l), t: countOf(t), r: countOf(r) }
}
