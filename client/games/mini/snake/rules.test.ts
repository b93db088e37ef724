import { expect, test } from 'vitest'
import { pick } from '../../../kit/chance.ts'
import { seededChance } from '../../../testing/seededChance.ts'
import { cellSideFor, gridFor, newGame, setDir, step, stepInterval } from './rules.ts'

const grid = { columns: 8, rows: 10 }

test('in random play the snake grows by what it eats, and food never lies under it', () => {
  const chance = seededChance(3)
  let eaten = 0
  for (let round = 0; round < 200; round++) {
    const game = newGame(grid, chance)
    while (step(game, chance) !== 'died') {
      expect(game.snake).toHaveLength(game.score + 3)
      expect(game.snake).not.toContainEqual(game.food)
      setDir(game, pick(['up', 'down', 'left', 'right'] as const, chance) ?? 'up')
    }
    eaten += game.score
  }
  expect(eaten).toBeGreaterThan(10)
})

test('of two turns within a step the later counts, and neither may reverse the last step', () => {
  const game = newGame(grid, () => 0)
  for (const direction of ['up', 'down', 'left'] as const) setDir(game, direction)
  step(game, () => 0)
  expect(game.snake[0]).toEqual({ x: 4, y: 6 })
})

test('the cell that the tail is just leaving is deadly', () => {
  const game = newGame(grid, () => 0)
  game.snake = [
    { x: 4, y: 4 },
    { x: 4, y: 5 },
    { x: 5, y: 5 },
    { x: 5, y: 4 },
  ]
  expect(step(game, () => 0)).toBe('died')
})

test('it speeds up every five foods, up to 30', () => {
  expect([4, 5, 29, 30, 80].map(stepInterval)).toEqual([145, 136, 100, 91, 91])
})

test('after a turn of the phone the whole grid still fits', () => {
  const upright = gridFor(390, 540)
  expect([cellSideFor(upright, 390, 540), cellSideFor(upright, 844, 110)]).toEqual([24, 5])
})
