/*
 * Checks the grid arithmetic: finding free cells, shifting blocks, moving between pages, listing
 * slots and measuring the screen. Layouts are written as short texts, which `blocksFrom` turns
 * into blocks and `textOf` turns back, so a whole arrangement is compared as one string, list
 * order included.
 */
import { expect, test } from 'vitest'
import type { LauncherBlock } from '../records.ts'
import {
  findFreeCell,
  measureGrid,
  moveBlockToPage,
  pageSlots,
  pagesInUse,
  placeBlockAt,
  type Rows,
} from './grid.ts'

const rows: Rows = { rowsFirst: 5, rowsLater: 6 }

/** "a0 b4:2x2" is the block a in cell 0 and b in cell 4, two wide and two high, all on page 2 but for "c0@3". */
const blocksFrom = (text: string): LauncherBlock[] =>
  text.split(' ').map((part) => {
    const [, id = '', cell, w, h, page] = /^([a-z]+)(\d+)(?::(\d)x(\d))?(?:@(\d))?$/.exec(part) ?? []
    const place = { id, page: Number(page ?? 2), gridIndex: Number(cell) }
    return w ? { ...place, type: 'widget', w: Number(w), h: Number(h) } : { ...place, type: 'app' }
  })
const textOf = (blocks: LauncherBlock[]) =>
  blocks.map(({ id, page, gridIndex }) => `${id}${gridIndex}${page === 2 ? '' : `@${page}`}`).join(' ')

// With 20 cells in four columns, a block may not wrap: two wide beside 0, 1 and 2 skips cell 3 and
// goes to 4.
test.each([
  [2, 1, [0, 1], 2],
  [2, 1, [0, 1, 2], 4],
  [4, 1, [3], 4],
  [3, 3, [0], 1],
  [4, 2, [8], 0],
  [4, 3, [8], undefined],
])('%i × %i beside %j goes to cell %s', (w, h, taken, cell) => {
  expect(findFreeCell(20, { w, h }, new Set(taken))).toBe(cell)
})

// Blocks from the target on shift by the moved block's width, then search forward for room. One
// that began above the target searches from its old cell instead, so b goes from 0 to 1. In the
// last case c wants cell 20, so it leaves for page 3, where d holds cell 0.
test.each([
  ['to an empty cell', 'a0 b1', 'a', 7, 'a7 b1'],
  ['to a taken cell, the rest moves on by one', 'a0 b4 c5 d9', 'a', 4, 'a4 b5 c6 d10'],
  ['a wide one snaps to the left', 'a0:2x1 b5 c6', 'a', 5, 'a4 b7 c8'],
  ['a wide one snaps to the right', 'a0:2x1 b7', 'a', 7, 'a6 b9'],
  ['an app on a widget takes the first free cell', 'a9 b0 c4:2x2', 'a', 5, 'a1 b0 c4'],
  ['a high one pushes away what its lower rows cover', 'a16:2x2 b0 c1 d4 e5', 'a', 0, 'a0 b2 c3 d6 e7'],
  ['one that began above the target moves, too', 'a12 b0:1x2 c5', 'a', 4, 'a4 b1 c6'],
  ['a widget at the lower edge stays on the page', 'a0:2x2 b1', 'a', 16, 'a12 b1'],
  ['what no longer fits goes to the next page', 'a0 b18 c19 d0@3', 'a', 18, 'a18 b19 c1@3 d0@3'],
])('%s', (_name, before, id, cell, after) => {
  expect(textOf(placeBlockAt(blocksFrom(before), id, cell, 2, rows))).toBe(after)
})

test('a block on its way to a full page goes one further', () => {
  // Page 3 has 24 cells, and b and c cover them all.
  expect(textOf(moveBlockToPage(blocksFrom('a0 b0:4x4@3 c16:4x2@3'), 'a', 3, rows))).toBe('b0@3 c16@3 a0@4')
})

test('a page shows its empty cells, and as many rows as its blocks reach', () => {
  // Block b in cell 14 stretches the page from three rows to four. Cells 1, 4 and 5 lie under a
  // and give no slot of their own.
  const slots = pageSlots(blocksFrom('a0:2x2 b14'), 2, { rowsFirst: 3, rowsLater: 3 })
  expect(slots.map(({ cell, block }) => block?.id ?? cell)).toEqual([
    'a',
    2,
    3,
    6,
    7,
    8,
    9,
    10,
    11,
    12,
    13,
    'b',
    15,
  ])
  expect(pagesInUse(blocksFrom('a0 b0@5'))).toEqual([1, 2, 5])
})

test('cells and rows follow the screen', () => {
  // A cell is (360 - 3 × 8) / 4 = 84 wide. Later pages gain the title's 158, so 746 / 92 gives 8
  // rows instead of 6.
  const measure = measureGrid(360, 600)
  expect(measure).toMatchObject({ cell: 84, rows: { rowsFirst: 6, rowsLater: 8 } })
  expect(measure?.scale.toFixed(3)).toBe('0.955')
  expect(measureGrid(0, 600)).toBeUndefined()
})
