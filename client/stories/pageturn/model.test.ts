/*
 * Checks the book's position, route, flight, layout and gesture arithmetic on plain values,
 * without drawing anything. Expected views are written as face keys, left cell before right, so an
 * empty cell shows up as an empty string. Limits are pinned by tables of worked numbers. Routes
 * and flights are instead tested by rules that must hold for each pair of positions in a range of
 * small books, with the leaf numbering worked out again in the test.
 */
import { expect, test } from 'vitest'
import { keyDirection, measureBook, stackThickness } from './layout.ts'
import {
  blockCount,
  commitDecision,
  dragDirection,
  peekAmount,
  releaseVelocity,
  settleDuration,
} from './motion.ts'
import { planTurn } from './planTurn.ts'
import {
  type BookShape,
  clampPosition,
  firstPosition,
  isRigidLeaf,
  lastPosition,
  type PageFace,
  pageKey,
  spreadAt,
  turnRoute,
} from './positions.ts'

const keyOf = (face?: PageFace) => (face ? pageKey(face) : '')
const hardback: BookShape = { sheets: 3, covers: 'hard' }

// Each row ends with the first position and its view, then the last position and its view, for a
// book of three sheets.
test.each([
  ['hard', 'spread', -2, '|cover:front:outside', 3, 'cover:back:outside|'],
  ['hard', 'single', -2, '|cover:front:outside', 3, '|cover:back:outside'],
  ['inside', 'spread', -1, 'cover:front:inside|front:0', 2, 'back:2|cover:back:inside'],
  ['inside', 'single', -2, '|cover:front:inside', 2, '|cover:back:inside'],
  ['none', 'spread', -1, '|front:0', 1, 'back:1|front:2'],
  ['none', 'single', -1, '|front:0', 1, '|front:2'],
] as const)('the two ends of a book with covers %s in the layout %s', (covers, layout, ...ends) => {
  const shape = { sheets: 3, covers }
  // NaN falls back to the first position and 99.5 is cut down to the last. The flat list has the
  // same order as the end of a row.
  const found = [Number.NaN, 99.5].flatMap((value) => {
    const position = clampPosition(value, layout, shape)
    const { left, right } = spreadAt(position, layout, shape)
    return [position, `${keyOf(left)}|${keyOf(right)}`]
  })
  expect(found).toEqual(ends)
})

/**
 * Sheets 2 and 3 are boards, so six sheets give two neighbouring boards with soft runs on both
 * sides. Books of 0, 1 and 2 sheets contain neither board. Pairs with equal ends are included and
 * must give an empty route.
 */
function* everyTurn() {
  for (const covers of ['hard', 'inside', 'none'] as const) {
    for (const layout of ['spread', 'single'] as const) {
      for (const sheets of [0, 1, 2, 6]) {
        const shape = { sheets, covers, hard: (sheet: number) => sheet === 2 || sheet === 3 }
        const first = firstPosition(layout, shape)
        const positions = Array.from(
          { length: lastPosition(layout, shape) - first + 1 },
          (_, index) => first + index,
        )
        for (const from of positions) for (const to of positions) yield { from, to, layout, shape }
      }
    }
  }
}

test('every route arrives, turns each board alone, and stops only beside boards', () => {
  for (const { from, to, layout, shape } of everyTurn()) {
    const path = [from, ...turnRoute(from, to, layout, shape)]
    expect(path.at(-1)).toBe(to)
    let wasSoft = false
    for (const [index, stop] of path.slice(1).entries()) {
      const start = path[index] ?? from
      const leaves = Array.from(
        { length: Math.abs(stop - start) },
        (_, step) => Math.min(start, stop) + step + 1,
      )
      // Going from stop a to a higher stop b turns leaves a + 1 to b, and going back turns the
      // same ones, so one rigid leaf among them makes the step a hard one.
      const isSoft = !leaves.some((leaf) => isRigidLeaf(leaf, shape))
      expect(stop > start).toBe(to > from)
      // Two soft steps in a row would mean a needless stop, and a hard step must move exactly one
      // leaf.
      expect(isSoft ? !wasSoft : leaves.length === 1).toBe(true)
      expect(planTurn(start, stop, layout, shape)?.hard).toBe(!isSoft)
      wasSoft = isSoft
    }
  }
})

test('every flight begins as the view it leaves and ends as the view it reaches', () => {
  for (const { from, to, layout, shape } of everyTurn()) {
    const plan = planTurn(from, to, layout, shape)
    expect(plan === undefined).toBe(from === to)
    if (!plan) continue
    // Before a flight the sheet covers its own cell. Afterwards its underside covers the spine's
    // side in a spread, while a single page has folded out of view. An arriving sheet plays this
    // backwards.
    const flat = { ...plan.under, [plan.cell]: plan.resting }
    const over = layout === 'spread' ? { ...plan.under, [plan.spine]: plan.turned } : plan.under
    expect(plan.arriving ? [over, flat] : [flat, over]).toEqual(
      [from, to].map((at) => spreadAt(at, layout, shape)),
    )
  }
  // Three sheets in hard covers end at position 3, so 9 is clamped to the starting point and no
  // flight is left.
  expect(planTurn(3, 9, 'spread', hardback)).toBeUndefined()
})

// In the first row (600 - 36) / 2 = 282 and 282 / 0.75 = 376. With the binding on top the pages
// run down the height, so 800 / 2 = 400. In the last row the reserve exceeds the width and the
// cell stops at 0.
test.each([
  [
    { reserveBefore: 18, reserveAfter: 18 },
    { cellWidth: 282, cellHeight: 376, displayWidth: 600, offset: 0 },
  ],
  [{ height: 300 }, { cellWidth: 225, cellHeight: 300, bookWidth: 450, offset: 75 }],
  [
    { binding: 'top', height: 800 },
    { cellWidth: 400, cellHeight: 300, displayHeight: 800, offset: 150 },
  ],
  [
    { width: 10, reserveAfter: 18 },
    { cellWidth: 0, cellHeight: 0 },
  ],
] as const)('a book in %o measures %o', (room, size) => {
  const frame = {
    width: 600,
    height: Number.POSITIVE_INFINITY,
    pageRatio: 3 / 4,
    reserveBefore: 0,
    reserveAfter: 0,
  }
  expect(measureBook({ ...frame, layout: 'spread', binding: 'left', ...room })).toMatchObject(size)
})

test('drags, flicks, peeks and blocks at their limits', () => {
  expect([dragDirection(10, 12, 10), dragDirection(-9, 0, 10), dragDirection(11, 10, 10)]).toEqual([
    undefined,
    undefined,
    'prev',
  ])
  expect([
    commitDecision(0.3, 0.0005, 0.4),
    commitDecision(0.01, 0.0005, 0.4),
    commitDecision(0.5, -0.0005, 0.4),
    commitDecision(0.4, 0, 0.4),
  ]).toEqual([1, 0, 0, 0])
  // A flick needs 3 * 0.5 / 0.01 = 150 ms. For 0.1 it would need 30 ms, but the floor, itself
  // capped by the base of 68 ms, holds it at 68.
  expect([settleDuration(0.5, 680, 0.01), settleDuration(0.1, 680, 0.01), settleDuration(-0.5, 680)]).toEqual(
    [150, 68, 340],
  )
  expect([0, 27, 54, -1].map((distance) => peekAmount(distance, 54))).toEqual([0.06, 0.03, 0, 0])
  expect([-0.1, 0, 0.41, 1, 1.1].map((fraction) => blockCount(fraction, 10))).toEqual([0, 1, 5, 10, 0])
  // The full width is 30 * sqrt(0.03), about 5.2, of which a third rounds to 2 and two thirds to
  // 3.
  expect(stackThickness(1, 2, 3, 30)).toEqual({ left: 2, right: 3 })
  expect([
    keyDirection('ArrowLeft', 'right'),
    keyDirection('ArrowDown', 'top'),
    keyDirection('ArrowDown', 'left'),
  ]).toEqual(['next', 'next', undefined])
  // The first sample is 91 ms older than the newest and falls outside the 90 ms window, which
  // leaves 0.18 / 90 = 0.002.
  const samples = [
    { time: 9, progress: 0.9 },
    { time: 10, progress: 0.1 },
    { time: 100, progress: 0.28 },
  ]
  expect(releaseVelocity(samples)).toBeCloseTo(0.002, 6)
})
