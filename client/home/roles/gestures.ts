/** Width of the two buttons behind a row. */
export const ACTIONS_WIDTH = 132

const DECIDED_PX = 6
const SWIPED_PX = 46

export type Side = 'left' | 'right'

/** A row moves sideways only when the finger clearly does; else the list scrolls. */
export const isSideways = (dx: number, dy: number) => Math.abs(dx) > DECIDED_PX && Math.abs(dx) > Math.abs(dy)

/** Where the front of a row stands, from 0 to the left by the width of its buttons. */
export const rowShift = (isRevealed: boolean, dx = 0) =>
  Math.min(0, Math.max(-ACTIONS_WIDTH, (isRevealed ? -ACTIONS_WIDTH : 0) + dx))

export function sideSwiped(dx: number): Side | undefined {
  if (Math.abs(dx) <= SWIPED_PX) return undefined
  return dx < 0 ? 'left' : 'right'
}

const EDGE_PX = 88

/** A swipe that begins near the left edge pulls the screen away. */
export const isFromEdge = (x: number, dx: number, dy: number) =>
  x <= EDGE_PX && dx > 8 && Math.abs(dx) > 1.15 * Math.abs(dy)

/** How far the screen follows the finger. */
export const screenShift = (dx: number, width: number) =>
  dx <= 0 ? 0 : Math.min(Math.max(180, 0.84 * width), 0.92 * dx)

export const isLeaving = (shift: number, ms: number) => shift > 96 || (shift > 64 && ms < 320)
