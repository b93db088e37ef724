import { recordOf } from '../../../../contract/fields.ts'
import { type Chance, pick } from '../../../kit/chance.ts'
import type { Direction } from '../frame/input.ts'
import { countOf } from '../frame/stored.ts'

export const SIZE = 4
const MOST_UNDOS = 5
const WINNING_TILE = 2048

/** `cells` holds the tiles' values in reading order, 0 for an empty cell. */
interface Position {
  cells: number[]
  score: number
}

export interface Game extends Position {
  /** Earlier positions, newest last. */
  history: Position[]
}

/** Where a tile went. An absorbed tile has merged into the one at `to`. */
interface Slide {
  from: number
  to: number
  isAbsorbed: boolean
}

const four = [0, 1, 2, 3]

/** The cells of a row or column, beginning at the edge that the tiles move toward. */
function lineCells(direction: Direction, line: number) {
  const isRow = direction === 'left' || direction === 'right'
  const cells = four.map((place) => (isRow ? line * SIZE + place : place * SIZE + line))
  return direction === 'right' || direction === 'down' ? cells.reverse() : cells
}

/** Puts a new tile on an empty cell and returns that cell. */
function spawn(cells: number[], chance: Chance) {
  const cell = pick(
    [...cells.keys()].filter((index) => !cells[index]),
    chance,
  )
  if (cell !== undefined) cells[cell] = chance() < 0.9 ? 2 : 4
  return cell
}

export function newGame(chance: Chance): Game {
  const cells = Array<number>(SIZE * SIZE).fill(0)
  spawn(cells, chance)
  spawn(cells, chance)
  return { cells, score: 0, history: [] }
}

function slide(before: number[], direction: Direction) {
  const cells = before.map(() => 0)
  const slides: Slide[] = []
  let gained = 0
  for (const line of four) {
    const places = lineCells(direction, line)
    const free = [...places]
    let mergeable: number | undefined
    for (const from of places) {
      const value = before[from]
      if (!value) continue
      if (mergeable !== undefined && cells[mergeable] === value) {
        cells[mergeable] = value * 2
        gained += value * 2
        slides.push({ from, to: mergeable, isAbsorbed: true })
        mergeable = undefined
      } else {
        mergeable = free.shift() ?? from
        cells[mergeable] = value
        slides.push({ from, to: mergeable, isAbsorbed: false })
      }
    }
  }
  return { cells, slides, gained, hasChanged: slides.some(({ from, to }) => from !== to) }
}

/** The game after a move, and what happened on the way; undefined when the move changes nothing. */
export function tryMove(game: Game, direction: Direction, chance: Chance) {
  const { cells, slides, gained, hasChanged } = slide(game.cells, direction)
  if (!hasChanged) return undefined
  const spawned = spawn(cells, chance)
  const history = [...game.history, { cells: game.cells, score: game.score }].slice(-MOST_UNDOS)
  return { game: { cells, score: game.score + gained, history }, slides, spawned }
}

export const undo = (game: Game): Game => ({
  ...game,
  ...game.history.at(-1),
  history: game.history.slice(0, -1),
})

export const isOver = ({ cells }: Position) =>
  !cells.includes(0) && !slide(cells, 'left').hasChanged && !slide(cells, 'up').hasChanged

/** Play goes on after the winning tile; it only changes what the end is called. */
export const endTitle = ({ cells }: Position) => (Math.max(...cells) >= WINNING_TILE ? '通关了' : '这局结束')

export const storedForm = ({ cells, score }: Position) => ({
  grid: four.map((row) => cells.slice(row * SIZE, (row + 1) * SIZE)),
  score,
})

const isFour = (list: unknown): list is unknown[] => Array.isArray(list) && list.length === SIZE
const isCell = (value: unknown): value is number =>
  typeof value === 'number' && (value === 0 || (value >= 2 && 2 ** Math.round(Math.log2(value)) === value))

/** A saved game; undefined when it is damaged or holds no tile. */
export function gameOf(stored: unknown): Game | undefined {
  const { grid, score } = recordOf(stored)
  if (!isFour(grid) || !grid.every(isFour)) return undefined
  const cells = grid.flat()
  return cells.every(isCell) && cells.some(Boolean)
    ? { cells, score: countOf(score), history: [] }
    : undefined
}
