/*
 * Plays rounds with stacked decks and fake timers and compares chips, counters and messages with
 * results worked out by hand. A last test taps at random and checks that the books balance at
 * every moment.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { pick } from '../../../kit/chance.ts'
import { seededChance } from '../../../testing/seededChance.ts'
import { shuffledDeck, standingOf } from './rules.ts'
import { openTable } from './table.ts'

beforeEach(() => {
  vi.useFakeTimers()
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.useRealTimers()
})

/** The ranks come in the order of drawing: player, dealer, player, dealer, then the rest. */
function dealt(ranks: readonly number[], chips = 500) {
  const standing = standingOf({ chips })
  // The table draws from the end of the deck, hence the reversal.
  const game = openTable(
    standing,
    () => ranks.map((rank) => ({ rank, suit: '♠' })).reverse(),
    () => {},
  )
  game.deal()
  return { ...game, standing }
}

// In the doubled win the player has 5 + 6 + 9 = 20 and the dealer 10 + 6 + 10 = 26. The chips go
// 500, 480, 460 and, with 80 paid out, 540.
test.each([
  [[10, 1, 8, 6], 'stand', '🎉 你赢了', '18 比 17 · +20', { chips: 520, w: 1 }],
  [[10, 10, 8, 8], 'stand', '🤝 平局', '18 比 18 · 退回 20', { chips: 500, t: 1 }],
  [[10, 10, 8, 9], 'stand', '😢 庄家赢了', '19 比 18 · -20', { chips: 480, l: 1 }],
  [[5, 10, 6, 6, 9, 13], 'double', '🎉 庄家爆了', '你 +40', { chips: 540, w: 1 }],
  [[10, 10, 6, 6, 9, 13], 'double', '💥 你爆了', '25 点，超过 21', { chips: 460, l: 1 }],
  [[10, 10, 6, 6, 9], 'hit', '爆牌了 · 庄家不必再要牌', '25 点，超过 21', { chips: 480, l: 1 }],
] as const)('%j, then %s: %s', (ranks, action, headline, detail, standing) => {
  const game = dealt(ranks)
  game[action]()
  vi.runAllTimers()
  expect(game.table.message).toMatchObject({ headline, detail })
  expect(game.standing).toMatchObject(standing)
  // The decks hold exactly the cards the round should use, so this catches a dealer who draws too
  // many or too few.
  expect(game.table.player.length + game.table.dealer.length).toBe(ranks.length)
})

test('a natural 21 takes no input and is settled once', () => {
  // Ace and king wait for the automatic settling, during which all four actions must be ignored.
  // The dealer stands on 19, so the 5 stays in the deck.
  const game = dealt([1, 10, 13, 9, 5])
  for (const act of [game.hit, game.double, game.stand, game.deal]) act()
  vi.runAllTimers()
  expect(game.standing).toEqual({ chips: 520, w: 1, l: 0, t: 0, r: 1 })
})

test('doubling needs 40 chips after the stake, and empty pockets are refilled', () => {
  // After the stake of 20, 50 chips leave 30 and 60 leave 40.
  expect([50, 60].map((chips) => dealt([2, 2, 2, 2], chips).canDouble())).toEqual([false, true])
  expect(dealt([2, 2, 2, 2], 10).standing.chips).toBe(480)
})

test('after random taps at random moments the record adds up', () => {
  const chance = seededChance(5)
  const standing = standingOf(undefined)
  const game = openTable(
    standing,
    () => shuffledDeck(chance),
    () => {},
  )
  for (let taps = 0; taps < 5000; taps++) {
    pick([game.deal, game.hit, game.double, game.stand], chance)?.()
    // Each wait is under 300 ms, shorter than any automatic step, so taps also fall into the
    // pauses.
    vi.advanceTimersByTime(chance() * 300)
    expect(standing.chips).toBeGreaterThanOrEqual(0)
    // A round is counted when dealt but won, lost or tied only when settled, so the sums differ by
    // one during play.
    expect(standing.w + standing.l + standing.t).toBe(standing.r - Number(game.table.phase === 'play'))
  }
})
