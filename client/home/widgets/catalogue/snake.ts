/*
 * Plays snake with functions that take a game and return the next one, leaving the old one
 * unchanged. `snDir` queues a turn and `snTick` carries it out. The caller keeps the game, sets it
 * running and decides when to step.
 */
import { pick } from '../../../kit/chance.ts'

export const SIDE = 10

const moves = { up: [0, -1], left: [-1, 0], right: [1, 0], down: [0, 1] } as const
export type Direction = keyof typeof moves

/** Cells are numbered row by row. */
export const cellAt = (x: number, y: number) => y * SIDE + x

export interface SnakeGame {
  /** From tail to head. */
  snake: number[]
  /**
   * The direction of the last step; `queued` is the one for the next.
   */
  direction: Direction
  queued: Direction
  apple: number
  score: number
  state: 'ready' | 'running' | 'over'
}

export const snInit = (): SnakeGame => ({
  snake: [cellAt(2, 5), cellAt(3, 5), cellAt(4, 5)],
  direction: 'right',
  queued: 'right',
  apple: cellAt(7, 5),
  score: 0,
  state: 'ready',
})

export function snDir(game: SnakeGame, queued: Direction): SnakeGame {
  const [[x, y], [nowX, nowY]] = [moves[queued], moves[game.direction]]
  // Opposite moves add up to zero on both axes. Comparing with the last step, not with `queued`,
  // keeps two quick presses from turning the snake into itself.
  const isReverse = x + nowX === 0 && y + nowY === 0
  return game.state !== 'running' || isReverse ? game : { ...game, queued }
}

const snOver = (game: SnakeGame): SnakeGame => ({ ...game, state: 'over' })

export function snTick(game: SnakeGame, random = Math.random): SnakeGame {
  const direction = game.queued
  const neck = game.snake.at(-1) ?? 0
  const x = (neck % SIDE) + moves[direction][0]
  const y = Math.floor(neck / SIDE) + moves[direction][1]
  const head = cellAt(x, y)
  // The edges are checked on x and y, since x = 10 in row 5 would give 60, a valid cell of the
  // next row.
  if (Math.min(x, y) < 0 || Math.max(x, y) >= SIDE || game.snake.includes(head)) return snOver(game)

  const snake = [...game.snake, head]
  if (head !== game.apple) return { ...game, direction, snake: snake.slice(1) }
  const free = Array.from({ length: SIDE * SIDE }, (_, cell) => cell).filter((cell) => !snake.includes(cell))
  const apple = pick(free, random) ?? game.apple
  return { ...game, direction, snake, apple, score: game.score + 1 }
}
