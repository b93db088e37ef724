import { recordOf, textsOf } from '../../../../contract/fields.ts'
import { type Chance, shuffle } from '../../../kit/chance.ts'
import { countOf } from '../frame/stored.ts'

export const COLUMNS = 4
export const SIZES = [4, 5, 6]
const FIRST_SIZE = 5
const POOL = Array.from('🍎🍋🍇🍉🍑🥑🌽🍄🌻🌵🐱🐶🐼🦊🐸🐙🐳🦋🌙🎈🎁🚀')

/** The game in its stored form; `opened` and `matched` hold 1 or 0 for each card. */
export interface Game {
  /** Rows. */
  n: number
  deck: string[]
  moves: number
  elapsed: number
  done: boolean
  opened: number[]
  matched: number[]
}

export function newGame(n: number, chance: Chance): Game {
  const glyphs = shuffle(POOL, chance).slice(0, 2 * n)
  const deck = shuffle([...glyphs, ...glyphs], chance)
  return { n, deck, moves: 0, elapsed: 0, done: false, opened: deck.map(() => 0), matched: deck.map(() => 0) }
}

const waitingCards = ({ deck, opened, matched }: Game) =>
  [...deck.keys()].filter((card) => opened[card] && !matched[card])

/** What two open cards turn out to be; undefined while fewer are open. */
export function openPair(game: Game): 'equal' | 'different' | undefined {
  const [first, second] = waitingCards(game).map((card) => game.deck[card])
  if (second === undefined) return undefined
  return first === second ? 'equal' : 'different'
}

/** Turns a card face up. False when the tap doesn't count. */
export function tap(game: Game, card: number): boolean {
  if (game.done || openPair(game) || game.opened[card] || game.matched[card]) return false
  game.opened[card] = 1
  game.moves++
  return true
}

/** Equal cards stay open, different ones turn back. */
export function settlePair(game: Game) {
  const pair = openPair(game)
  if (!pair) return
  for (const [place, card] of waitingCards(game).entries()) {
    if (pair === 'equal' && place < 2) game.matched[card] = 1
    else game.opened[card] = 0
  }
  game.done = game.matched.every(Boolean)
}

/** The last size, and the saved game if it can be played on. A pair that was left open is settled. */
export function savedGameOf(stored: unknown): { n: number; game?: Game } {
  const saved = recordOf(stored)
  const n = SIZES.find((size) => size === saved.n) ?? FIRST_SIZE
  const deck = textsOf(saved.deck)
  const flags = (list: unknown) => deck.map((_, card) => (Array.isArray(list) && list[card] ? 1 : 0))
  const matched = flags(saved.matched)
  const hasOneTwin = (glyph: string, card: number) =>
    deck.filter((other, index) => other === glyph && matched[index] === matched[card]).length === 2
  if (saved.done || deck.length !== COLUMNS * n || !deck.every(hasOneTwin) || matched.every(Boolean))
    return { n }
  const game = {
    n,
    deck,
    moves: countOf(saved.moves),
    elapsed: countOf(saved.elapsed),
    done: false,
    opened: flags(saved.opened),
    matched,
  }
  settlePair(game)
  return { n, game }
}

interface Result {
  time: number
  moves: number
}

export function bestOf(bests: unknown, n: number): Result | undefined {
  const { time, moves } = recordOf(recordOf(bests)[n])
  return typeof time === 'number' ? { time: countOf(time), moves: countOf(moves) } : undefined
}

/** The shorter time wins, and at equal times the fewer moves. */
export const beats = ({ time, moves }: Result, best: Result | undefined) =>
  !best || time < best.time || (time === best.time && moves < best.moves)
