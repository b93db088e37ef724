// A book is always laid out as if bound on the left, then mirrored or transposed as a whole.
import type { Point } from './geometry.ts'
import type { Direction, Layout, Side } from './positions.ts'

export type Binding = 'left' | 'right' | 'top'

export interface BookDimensions {
  cellWidth: number
  cellHeight: number
  /** Before the binding's transform. */
  bookWidth: number
  bookHeight: number
  /** As seen on screen. */
  displayWidth: number
  displayHeight: number
  /** Centres the book in its frame. */
  offset: number
}

interface BookRoom {
  width: number
  /** Infinite when only the width limits the book. */
  height: number
  layout: Layout
  binding: Binding
  pageRatio: number
  reserveBefore: number
  reserveAfter: number
}

export function measureBook(room: BookRoom): BookDimensions {
  const isTop = room.binding === 'top'
  const across = room.layout === 'spread' ? 2 : 1
  const reserve = room.reserveBefore + room.reserveAfter
  const ratio = isTop ? 1 / room.pageRatio : room.pageRatio
  const width = Math.max(0, room.width)
  const height = Math.max(0, room.height)
  const [alongPages, alongSpine] = isTop ? [height, width] : [width, height]
  const cellWidth = Math.max(0, Math.min((alongPages - reserve) / across, alongSpine * ratio)) || 0
  const cellHeight = ratio > 0 ? cellWidth / ratio : 0
  const bookWidth = across * cellWidth + reserve
  const [displayWidth, displayHeight] = isTop ? [cellHeight, bookWidth] : [bookWidth, cellHeight]
  const offset = Math.max(0, (width - displayWidth) / 2)
  return { cellWidth, cellHeight, bookWidth, bookHeight: cellHeight, displayWidth, displayHeight, offset }
}

/** The widths of the two page blocks, given how many sheets lie on each side. */
export function stackThickness(
  left: number,
  right: number,
  total: number,
  thickness: number,
): Record<Side, number> {
  if (total <= 0 || thickness <= 0) return { left: 0, right: 0 }
  const full = thickness * Math.min(1, Math.sqrt(total / 100))
  const widthOf = (count: number) => (count > 0 ? Math.max(1, Math.round((full * count) / total)) : 0)
  return { left: widthOf(left), right: widthOf(right) }
}

/** Centres a book that is shut at its front or back cover. */
export function centreShift(shutAt: 'front' | 'back' | undefined, width: number): number {
  if (!shutAt) return 0
  return shutAt === 'front' ? -width / 2 : width / 2
}

const transforms = {
  left: { transform: 'none', transformOrigin: '50% 50%' },
  right: { transform: 'scaleX(-1)', transformOrigin: '50% 50%' },
  top: { transform: 'matrix(0, 1, 1, 0, 0, 0)', transformOrigin: '0 0' },
}

export const bookTransform = (binding: Binding) => transforms[binding]

/** Undoes the book's transform so that pages read upright: each transform is its own inverse. */
export function contentTransform(binding: Binding, pageWidth: number, pageHeight: number) {
  const size =
    binding === 'top'
      ? { width: `${pageHeight}px`, height: `${pageWidth}px` }
      : { width: '100%', height: '100%' }
  return { ...transforms[binding], ...size }
}

export function toBookPoint(x: number, y: number, binding: Binding, displayWidth: number): Point {
  if (binding === 'top') return { x: y, y: x }
  return { x: binding === 'right' ? displayWidth - x : x, y }
}

const arrows = {
  left: { next: 'ArrowRight', prev: 'ArrowLeft' },
  right: { next: 'ArrowLeft', prev: 'ArrowRight' },
  top: { next: 'ArrowDown', prev: 'ArrowUp' },
}

export function keyDirection(key: string, binding: Binding): Direction | undefined {
  if (key === 'PageDown' || key === arrows[binding].next) return 'next'
  if (key === 'PageUp' || key === arrows[binding].prev) return 'prev'
}
