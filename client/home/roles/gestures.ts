const EDGE_PX = 88

/** A swipe that begins near the left edge pulls the screen away. */
export const isFromEdge = (x: number, dx: number, dy: number) =>
  x <= EDGE_PX && dx > 8 && Math.abs(dx) > 1.15 * Math.abs(dy)

/** How far the screen follows the finger. */
export const screenShift = (dx: number, width: number) =>
  dx <= 0 ? 0 : Math.min(Math.max(180, 0.84 * width), 0.92 * dx)

export const isLeaving = (shift: number, ms: number) => shift > 96 || (shift > 64 && ms < 320)
