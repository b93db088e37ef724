import { recordOf, textOf } from '../../../../contract/fields.ts'
import { type Chance, pick } from '../../../kit/chance.ts'
import { type Direction, steps } from '../frame/input.ts'
import { countOf } from '../frame/stored.ts'

export const SIZES = [3, 4, 5]
const FIRST_SIZE = 4

/** The game in progress, in its stored form. */
export interface Puzzle {
  n: number
  img: string
  /** The piece on each cell in reading order; 0 is the empty cell. */
  board: number[]
  moves: number
  /** Whole seconds played. */
  elapsed: number
}

interface Result {
  moves: number
  time: number
}

export const isSolved = (board: number[]) => board.every((piece, cell) => piece === (cell + 1) % board.length)

export function neighbour(cell: number, direction: Direction, n: number): number | undefined {
  const column = (cell % n) + steps[direction].x
  const row = Math.floor(cell / n) + steps[direction].y
  return Math.min(column, row) >= 0 && Math.max(column, row) < n ? row * n + column : undefined
}

const neighbours = (cell: number, n: number) =>
  (['up', 'down', 'left', 'right'] as const).flatMap((direction) => neighbour(cell, direction, n) ?? [])

/** The board after the piece on `cell` slid into the empty cell; undefined when the two share no side. */
export function moveTo(board: number[], n: number, cell: number): number[] | undefined {
  const empty = board.indexOf(0)
  if (!neighbours(empty, n).includes(cell)) return undefined
  return board.map((piece, index) => (index === cell ? 0 : index === empty ? (board[cell] ?? 0) : piece))
}

/** Shuffled by legal moves, so it can always be solved. */
export function shuffledBoard(n: number, chance: Chance): number[] {
  let board = Array.from({ length: n * n }, (_, cell) => (cell + 1) % (n * n))
  let cameFrom = -1
  for (let left = n * n * (n <= 4 ? 26 : 18); left > 0 || isSolved(board); left--) {
    const empty = board.indexOf(0)
    const next = pick(
      neighbours(empty, n).filter((cell) => cell !== cameFrom),
      chance,
    )
    board = moveTo(board, n, next ?? empty) ?? board
    cameFrom = empty
  }
  return board
}

/** Only half of all arrangements can be reached by sliding; the parity of their inversions tells which. */
function isSolvable(board: number[], n: number) {
  const pieces = board.filter(Boolean)
  const inversions = pieces.flatMap((piece, index) =>
    pieces.slice(index).filter((later) => later < piece),
  ).length
  const rowsBelowEmpty = n - 1 - Math.floor(board.indexOf(0) / n)
  return (inversions + (n % 2 === 0 ? rowsBelowEmpty : 0)) % 2 === 0
}

/** The saved size, and the saved game if it can be played on. */
export function savedPuzzleOf(stored: unknown): { n: number; puzzle?: Puzzle } {
  const { n: size, img, board, moves, elapsed } = recordOf(stored)
  if (!Array.isArray(board) || board.length === 0) return { n: FIRST_SIZE }
  const n = SIZES.find((known) => known === size) ?? FIRST_SIZE
  const isWhole = board.length === n * n && [...board.keys()].every((piece) => board.includes(piece))
  if (!isWhole || isSolved(board) || !isSolvable(board, n)) return { n }
  return { n, puzzle: { n, img: textOf(img), board, moves: countOf(moves), elapsed: countOf(elapsed) } }
}

export function resultOf(stored: unknown): Result | undefined {
  const { moves, time } = recordOf(stored)
  return countOf(moves) > 0 ? { moves: countOf(moves), time: countOf(time) } : undefined
}

export const beats = ({ moves, time }: Result, best: Result | undefined) =>
  moves > 0 && (!best || moves < best.moves || (moves === best.moves && time < best.time))
