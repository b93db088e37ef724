import { type Chance, pick } from '../../../kit/chance.ts'
import { type Direction, steps } from '../frame/input.ts'

export interface Cell {
  x: number
  y: number
}

export interface Grid {
  columns: number
  rows: number
}

export interface Game extends Grid {
  /** Head first. */
  snake: [Cell, ...Cell[]]
  heading: Direction
  nextHeading: Direction
  /** None once the snake fills the grid. */
  food: Cell | undefined
  score: number
}

const reverseOf = { up: 'down', down: 'up', left: 'right', right: 'left' } as const
const isSame = (a: Cell, b: Cell) => a.x === b.x && a.y === b.y

export function gridFor(width: number, height: number): Grid & { cell: number } {
  const cell = Math.max(13, Math.floor(width / 16))
  return {
    cell,
    columns: Math.max(8, Math.floor(width / cell)),
    rows: Math.max(10, Math.floor(height / cell)),
  }
}

/** The cell side at which a grid fits the play area. A running game keeps its grid and is only scaled. */
export const cellSideFor = ({ columns, rows }: Grid, width: number, height: number) =>
  Math.max(2, Math.min(gridFor(width, height).cell, Math.floor(width / columns), Math.floor(height / rows)))

/** Milliseconds between two steps. */
export const stepInterval = (score: number) => 145 - 9 * Math.min(6, Math.floor(score / 5))

function freeCell({ columns, rows }: Grid, snake: Cell[], chance: Chance) {
  const taken = new Set(snake.map(({ x, y }) => y * columns + x))
  const index = pick(
    [...Array(columns * rows).keys()].filter((cell) => !taken.has(cell)),
    chance,
  )
  return index === undefined ? undefined : { x: index % columns, y: Math.floor(index / columns) }
}

export function newGame({ columns, rows }: Grid, chance: Chance): Game {
  const [x, y] = [Math.floor(columns / 2), Math.floor(rows / 2)]
  const snake: Game['snake'] = [
    { x, y },
    { x: x - 1, y },
    { x: x - 2, y },
  ]
  const food = freeCell({ columns, rows }, snake, chance)
  return { columns, rows, snake, heading: 'right', nextHeading: 'right', food, score: 0 }
}

/** True when the turn is accepted. During the countdown, pressing the current heading cancels a prepared turn. */
export function setDir(game: Game, direction: Direction, isCounting = false): boolean {
  if (direction === reverseOf[game.heading] || (direction === game.heading && !isCounting)) return false
  game.nextHeading = direction
  return true
}

export function step(game: Game, chance: Chance): 'moved' | 'ate' | 'died' {
  const { snake, columns, rows, food } = game
  game.heading = game.nextHeading
  const head = { x: snake[0].x + steps[game.heading].x, y: snake[0].y + steps[game.heading].y }
  const isOutside = head.x < 0 || head.y < 0 || head.x >= columns || head.y >= rows
  const isDead = isOutside || snake.some((cell) => isSame(cell, head))
  snake.unshift(head)
  if (isDead) return 'died'
  if (!food || !isSame(food, head)) {
    snake.pop()
    return 'moved'
  }
  game.score++
  game.food = freeCell(game, snake, chance)
  return 'ate'
}
