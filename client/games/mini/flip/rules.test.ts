/*
 * Plays whole games with random taps, resuming a stored copy at each open pair, and checks which
 * saved games are turned down.
 */
import { expect, test } from 'vitest'
import { seededChance } from '../../../testing/seededChance.ts'
import { newGame, openPair, savedGameOf, settlePair, tap } from './rules.ts'

test.each([4, 5, 6])('random play with %i rows ends, also when it is resumed with a pair open', (n) => {
  const chance = seededChance(n)
  let game = newGame(n, chance)
  while (!game.done) {
    tap(game, Math.floor(chance() * game.deck.length))
    if (!openPair(game)) continue
    expect(game.deck.some((_, card) => tap(game, card))).toBe(false)
    // The JSON round trip mimics storage. `savedGameOf` settles the open pair itself, so the copy
    // must equal the original once that is settled too.
    const resumed = savedGameOf(JSON.parse(JSON.stringify(game))).game
    settlePair(game)
    expect(resumed).toEqual(game)
    game = resumed ?? game
  }
  expect(game.matched).toEqual(Array(4 * n).fill(1))
})

const sound = newGame(4, seededChance(1))

// Each change breaks one condition: five rows, for instance, need 20 cards, but this deck has 16.
test.each([
  ['finished', { done: true }],
  ['of another size', { n: 5 }],
  ['holding a card without a twin', { deck: sound.deck.with(0, '?') }],
  ['holding half a matched pair', { matched: sound.matched.with(0, 1) }],
])('a saved game that is %s is not resumed', (_, change) => {
  expect(savedGameOf({ ...sound, ...change }).game).toBeUndefined()
})
