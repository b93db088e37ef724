/*
 * Checks the puzzle's rules and its choice of pictures without a page. Seeded shuffles go through
 * the same check that saved games pass on loading, so the shuffle and the solvability test must
 * agree.
 */
import { expect, test } from 'vitest'
import { seededChance } from '../../../testing/seededChance.ts'
import { pictureCandidates } from './pictures.ts'
import { beats, moveTo, savedPuzzleOf, shuffledBoard } from './rules.ts'

test.each([3, 4, 5])(
  'every shuffled board of size %i is unsolved, solvable and comes back with its time',
  (n) => {
    for (let seed = 0; seed < 30; seed++) {
      const puzzle = { n, img: '/a.png', board: shuffledBoard(n, seededChance(seed)), moves: 7, elapsed: 65 }
      expect(savedPuzzleOf(puzzle).puzzle).toEqual(puzzle)
    }
  },
)

// The last board has a single swapped pair, thus one inversion; on an odd size an odd count cannot
// be solved.
test.each([
  ['solved', [1, 2, 3, 4, 5, 6, 7, 8, 0]],
  ['holding a piece twice', [1, 1, 3, 4, 5, 6, 7, 0, 8]],
  ['too short', [1, 0, 2]],
  ['unsolvable', [2, 1, 3, 4, 5, 6, 7, 8, 0]],
])('a saved board that is %s leaves only its size', (_, board) => {
  expect(savedPuzzleOf({ n: 3, board })).toEqual({ n: 3 })
})

// The empty cell 3 starts the second row. Cell 2 comes just before it in reading order but ends
// the row above, so it must not move.
test('a piece does not slide around the edge', () => {
  const board = [1, 2, 3, 0, 4, 5, 6, 7, 8]
  expect([...board.keys()].filter((cell) => moveTo(board, 3, cell))).toEqual([0, 4, 6])
})

test('fewer moves beat a shorter time', () => {
  const results = [
    { moves: 29, time: 90 },
    { moves: 30, time: 50 },
    { moves: 30, time: 60 },
    { moves: 31, time: 1 },
  ]
  // An equal result does not count as better.
  expect(results.map((result) => beats(result, { moves: 30, time: 60 }))).toEqual([true, true, false, false])
})

test('the pictures are the newest 40 of the album, else the built-in twelve', () => {
  const album = Array.from({ length: 55 }, (_, timestamp) => ({ timestamp, imageUrl: `/${timestamp}.png` }))
  const pictures = pictureCandidates([
    ...album,
    { timestamp: 99 },
    { timestamp: 98, imageUrl: 'javascript:1' },
    null,
  ])
  // Timestamps 54 down to 15 make 40; the entries 99 and 98 have no usable address.
  expect([pictures.length, pictures[0], pictures.at(-1)]).toEqual([40, '/54.png', '/15.png'])
  expect(pictureCandidates('damaged')).toHaveLength(12)
})
