/*
 * Checks the fold geometry on a sheet of 100 by 200. Two tests sweep a grid of poses for rules
 * that must hold however the sheet is pulled, and the last pins exact numbers for level pulls.
 */
import { expect, test } from 'vitest'
import { foldGeometry, type Placement, type Point, type SheetPose } from './geometry.ts'

const width = 100
const height = 200

/**
 * Shoelace formula. For the whole sheet the sum is 40000, so the area is 20000; taking the
 * absolute value makes the order of the corners irrelevant.
 */
function areaOf(polygon: Point[]) {
  const twice = polygon.reduce((sum, point, index) => {
    const next = polygon[(index + 1) % polygon.length] ?? point
    return sum + point.x * next.y - next.x * point.y
  }, 0)
  return Math.abs(twice) / 2
}

/**
 * Rotates about the origin first and shifts afterwards, the order in which a placement has to be
 * read.
 */
const placed = ({ x, y }: Point, by: Placement) => ({
  x: by.x + x * Math.cos(by.angle) - y * Math.sin(by.angle),
  y: by.y + x * Math.sin(by.angle) + y * Math.cos(by.angle),
})

/**
 * Makes 240 poses, including pulls far beyond the sheet and both ends of the progress range.
 */
const poses: SheetPose[] = (['left', 'right'] as const).flatMap((spine) =>
  [0, 0.01, 0.2, 0.5, 0.83, 1].flatMap((progress) =>
    [0, 37, 100, 200].flatMap((grabY) =>
      [-900, -30, 0, 12, 900].map((lift) => ({ spine, width, height, progress, grabY, lift })),
    ),
  ),
)

test('however a sheet is pulled, no paper is lost and it stays on its spine', () => {
  for (const pose of poses) {
    const { leaf, uncovered, crease } = foldGeometry(pose)
    expect(areaOf(leaf) + areaOf(uncovered)).toBeCloseTo(width * height)
    // The crease is straight, so if both ends of the spine are on the leaf's side, the whole spine
    // is.
    for (const y of [0, height]) {
      const x = pose.spine === 'left' ? 0 : width
      expect(
        (x - crease.through.x) * crease.normal.x + (y - crease.through.y) * crease.normal.y,
      ).toBeGreaterThan(-1e-6)
    }
  }
})

test('the flap is the mirror image of the lifted part, and both bands begin at the crease', () => {
  for (const pose of poses) {
    const { uncovered, flap, place, crease, cast, roll } = foldGeometry(pose)
    // Signed distance from the crease, positive on the leaf's side. Folding must flip its sign and
    // leave the position along the crease unchanged.
    const across = ({ x, y }: Point) =>
      (x - crease.through.x) * crease.normal.x + (y - crease.through.y) * crease.normal.y
    const along = ({ x, y }: Point) => x * crease.normal.y - y * crease.normal.x
    for (const [index, lifted] of uncovered.entries()) {
      const folded = placed(flap[index] ?? lifted, place)
      expect(across(folded)).toBeCloseTo(-across(lifted))
      expect(along(folded)).toBeCloseTo(along(lifted))
    }
    expect(across(placed({ x: cast.span, y: 0 }, cast))).toBeCloseTo(-cast.span)
    // The roll band is given in the flap's coordinates, so it needs the flap's placement on top of
    // its own.
    expect(across(placed(placed({ x: roll.span, y: 0 }, roll), place))).toBeCloseTo(roll.span)
    expect(along(placed({ x: 0, y: cast.length / 2 }, cast))).toBeCloseTo(along(crease.through))
  }
})

// In each row placeX is the mirror image of the edge at x = 100, twice creaseX minus the width: 2
// × 99.75 - 100 = 99.5.
test.each([
  { spine: 'left', progress: 0, creaseX: 99.75, placeX: 99.5 },
  { spine: 'left', progress: 0.5, creaseX: 50, placeX: 0 },
  { spine: 'left', progress: 1, creaseX: 0, placeX: -100 },
  { spine: 'right', progress: 1, creaseX: 100, placeX: 100 },
] as const)(
  'a level pull to $progress with the spine on the $spine',
  ({ spine, progress, creaseX, placeX }) => {
    const { crease, place } = foldGeometry({ spine, width, height, progress, grabY: 100, lift: 0 })
    expect([crease.through.x, place.x, place.y, place.angle]).toEqual(
      [creaseX, placeX, 0, 0].map((value) => expect.closeTo(value)),
    )
  },
)
