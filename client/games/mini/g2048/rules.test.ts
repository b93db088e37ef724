/*
 * Checks the 2048 rules through their exported functions: single-row merges, whole random games,
 * damaged saves and the title at the end. The random games use a seeded chance, so a failure can
 * be repeated.
 */
import { expect, test } from 'vitest'
import { pick } from '../../../kit/chance.ts'
import { seededChance } from '../../../testing/seededChance.ts'
import { endTitle, gameOf, isOver, newGame, storedForm, tryMove, undo } from './rules.ts'

const directions = ['up', 'down', 'left', 'right'] as const
const sum = (cells: number[]) => cells.reduce((total, value) => total + value)
const empty = [0, 0, 0, 0]

// The other rows start empty. A tile merges at most once per move, so 4 4 8 becomes 8 8 and not
// 16.
test.each([
  [[2, 2, 2, 2], 'left', [4, 4, 0, 0], 8],
  [[2, 2, 2, 0], 'left', [4, 2, 0, 0], 4],
  [[2, 2, 2, 0], 'right', [0, 0, 2, 4], 4],
  [[4, 4, 8, 0], 'left', [8, 8, 0, 0], 8],
] as const)('%j moved %s gives %j', (row, direction, after, score) => {
  const moved = tryMove(
    { cells: [...row, ...empty, ...empty, ...empty], score: 0, history: [] },
    direction,
    () => 0.99,
  )
  expect([moved?.game.cells.slice(0, 4), moved?.game.score]).toEqual([after, score])
})

test('random play loses no tile, can undo five moves, and ends exactly when nothing moves', () => {
  const chance = seededChance(1)
  for (let round = 0; round < 10; round++) {
    let game = newGame(chance)
    while (!isOver(game)) {
      // Directions that change nothing give undefined, which the empty list drops from the choice.
      const next =
        pick(
          directions.flatMap((direction) => tryMove(game, direction, chance)?.game ?? []),
          chance,
        ) ?? game
      // Merging keeps the sum of the tiles, so the sum may grow only by the new 2 or 4.
      expect([2, 4]).toContain(sum(next.cells) - sum(game.cells))
      expect(gameOf(storedForm(undo(next)))).toEqual({ ...game, history: [] })
      game = next
    }
    expect(directions.some((direction) => tryMove(game, direction, chance))).toBe(false)
    expect(game.history).toHaveLength(5)
    // Each step of the reduce undoes one move, which leads back to the oldest position kept.
    expect(game.history.reduce(undo, game)).toEqual({ ...game.history[0], history: [] })
  }
})

// In turn: no tile at all, not a power of two, negative, a string, too short, and no list.
test.each([[empty], [[2, 3, 0, 0]], [[2, -2, 0, 0]], [['2', 0, 0, 0]], [[2, 0, 0]], [null]])(
  'a saved game whose first row is %j is not restored',
  (row) => expect(gameOf({ grid: [row, empty, empty, empty], score: 4 })).toBeUndefined(),
)

test('a game that ends with the 2048 tile or a larger one is called won', () => {
  const titles = [1024, 2048, 4096].map((largest) => endTitle({ cells: [2, largest], score: 0 }))
  expect(titles).toEqual(['这局结束', '通关了', '通关了'])
})
