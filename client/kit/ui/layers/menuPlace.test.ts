/*
 * Checks both placement functions with one frame whose left edge lies at 500, so a result that
 * forgot to subtract the frame's offset would differ. Places are relative to the frame, while
 * anchors and pointers are in window coordinates.
 */
import { expect, test } from 'vitest'
import { menuPlace, menuPlaceAt } from './menuPlace.ts'

// A phone-wide frame in the middle of a wide window
const frame = { left: 500, top: 0, right: 890, bottom: 844 }

// The anchors are single points. In the last row 690 + 690 stays below 500 + 890, so the menu
// aligns left at 190, then is held to 390 - 200 - 12 = 178.
test.each([
  ['hangs under a button at the right', { x: 870, y: 50 }, { left: 170, top: 54 }],
  ['rises above a point near the lower edge', { x: 540, y: 800 }, { left: 40, top: 496 }],
  ['stays inside the frame', { x: 690, y: 100 }, { left: 178, top: 104 }],
])('a menu %s', (_name, { x, y }, place) => {
  expect(menuPlace({ left: x, right: x, top: y, bottom: y }, { width: 200, height: 300 }, frame)).toEqual(
    place,
  )
})

// A width of 148 plus the margin of 12 is exactly the 160 kept at the right. Below, 200 is kept
// until the menu needs more: 260 + 12 = 272, so its top is 844 - 272 = 572.
test.each([
  ['begins at the pointer, also in the right half', { x: 720, y: 100 }, 150, { left: 220, top: 100 }],
  ['keeps its room from the right and the lower edge', { x: 880, y: 830 }, 150, { left: 230, top: 644 }],
  ['rises further when it is taller than that room', { x: 540, y: 830 }, 260, { left: 40, top: 572 }],
])('the menu of a long press %s', (_name, point, height, place) => {
  expect(menuPlaceAt(point, { width: 148, height }, frame)).toEqual(place)
})
