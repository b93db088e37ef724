// At position p the leaves up to p lie turned to the left. The front cover is leaf -1, the back cover leaf `sheets`.
import { clamp } from '../../kit/numbers.ts'

/**
 * With "hard" the covers turn as boards and have outsides, with "inside" only their inner faces
 * appear, and with "none" they have no faces at all.
 */
export type Covers = 'hard' | 'inside' | 'none'
export type Layout = 'spread' | 'single'
export type Direction = 'next' | 'prev'
export type Side = 'left' | 'right'

export interface BookShape {
  sheets: number
  covers: Covers
  /** Marks the inner sheets that turn as boards. */
  hard?: (sheet: number) => boolean
}

export type PageFace =
  | { kind: 'front' | 'back'; sheet: number }
  | { kind: 'cover'; side: 'front' | 'back'; face: 'outside' | 'inside' }

/**
 * An undefined side is an empty cell. The single layout fills only the right one.
 */
export type SpreadView = Record<Side, PageFace | undefined>

const cover = (side: 'front' | 'back', face: 'outside' | 'inside'): PageFace => ({
  kind: 'cover',
  side,
  face,
})
const isInner = (leaf: number, { sheets }: BookShape) => leaf >= 0 && leaf < sheets
const isCover = (leaf: number, { sheets }: BookShape) => leaf === -1 || leaf === sheets

/**
 * At -2 even the front cover still lies on the right. A single page needs that position for
 * "inside" too, because the cover's inner face would otherwise have no view of its own.
 */
export function firstPosition(layout: Layout, { covers }: BookShape): number {
  return covers === 'hard' || (layout === 'single' && covers === 'inside') ? -2 : -1
}

/**
 * Three sheets end at 3, 2 or 1: the back cover turned over, the back cover still on the right, or
 * the last sheet still on the right. The maximum keeps an empty book without covers at -1 instead
 * of -2.
 */
export function lastPosition(layout: Layout, shape: BookShape): number {
  const unturned = { hard: 0, inside: 1, none: 2 }[shape.covers]
  return Math.max(firstPosition(layout, shape), shape.sheets - unturned)
}

/**
 * NaN and both infinities give the first position. Fractions are cut towards zero, so 2.9 becomes
 * 2 and -0.5 becomes 0.
 */
export function clampPosition(value: number, layout: Layout, shape: BookShape): number {
  const first = firstPosition(layout, shape)
  if (!Number.isFinite(value)) return first
  return clamp(Math.trunc(value), first, lastPosition(layout, shape)) || 0 // Never -0
}

/** The face that a leaf shows while it lies on the right. */
export function frontFaceOf(leaf: number, shape: BookShape): PageFace | undefined {
  if (isInner(leaf, shape)) return { kind: 'front', sheet: leaf }
  if (shape.covers === 'none') return
  // An "inside" front cover gives its inner face here and in `backFaceOf`, as it lies on the right
  // in a single page but on the left in a spread.
  if (leaf === -1) return cover('front', shape.covers === 'hard' ? 'outside' : 'inside')
  if (leaf === shape.sheets) return cover('back', 'inside')
}

/** The face that a leaf shows once it lies on the left. */
export function backFaceOf(leaf: number, shape: BookShape): PageFace | undefined {
  if (isInner(leaf, shape)) return { kind: 'back', sheet: leaf }
  if (leaf === -1 && shape.covers !== 'none') return cover('front', 'inside')
  if (leaf === shape.sheets && shape.covers === 'hard') return cover('back', 'outside')
}

/** The underside of a leaf that is lifted with its `upper` side showing. */
export function turningFace(leaf: number, upper: 'front' | 'back', shape: BookShape): PageFace | undefined {
  // Without this check an "inside" front cover would fold over with the same inner face on both of
  // its sides.
  if (isCover(leaf, shape) && shape.covers !== 'hard') return
  return upper === 'front' ? backFaceOf(leaf, shape) : frontFaceOf(leaf, shape)
}

export function isRigidLeaf(leaf: number, shape: BookShape): boolean {
  // Covers are settled first, so the `hard` callback is only asked about inner sheets.
  if (isCover(leaf, shape)) return shape.covers === 'hard'
  return isInner(leaf, shape) && Boolean(shape.hard?.(leaf))
}

export function spreadAt(position: number, layout: Layout, shape: BookShape): SpreadView {
  const right = frontFaceOf(position + 1, shape)
  if (layout === 'spread') return { left: backFaceOf(position, shape), right }
  // The back cover has then been turned to the left, which a single page doesn't show, so its
  // outside is put in the right cell.
  const isShutAtBack = shape.covers === 'hard' && position === shape.sheets
  return { left: undefined, right: isShutAtBack ? backFaceOf(position, shape) : right }
}

export function canTurn(position: number, direction: Direction, layout: Layout, shape: BookShape): boolean {
  return direction === 'next'
    ? position < lastPosition(layout, shape)
    : position > firstPosition(layout, shape)
}

/** The stops on the way to `target`: a rigid leaf turns alone, the soft sheets between two turn together. */
export function turnRoute(from: number, target: number, layout: Layout, shape: BookShape): number[] {
  // A target equal to `from` after clamping makes the step 0, so the loop never runs and the route
  // is empty.
  const end = clampPosition(target, layout, shape)
  const step = Math.sign(end - from)
  const stops: number[] = []
  const stopAt = (position: number) => {
    // Skips a stop where the book already is, such as the shared position between two neighbouring
    // boards.
    if (position !== (stops.at(-1) ?? from)) stops.push(position)
  }
  // With six sheets in hard covers and boards 2 and 3, the route from -2 to 6 is -1, 1, 2, 3, 5,
  // 6.
  for (let position = from; (end - position) * step > 0; position += step) {
    // A step turns the leaf numbered like its higher end: 3 to 4 and 4 to 3 both move leaf 4.
    if (!isRigidLeaf(Math.max(position, position + step), shape)) continue
    // The stop before the board closes the soft run that led up to it, and the next one makes the
    // board turn alone.
    stopAt(position)
    stopAt(position + step)
  }
  stopAt(end)
  return stops
}

export function pageKey(face: PageFace): string {
  return face.kind === 'cover' ? `cover:${face.side}:${face.face}` : `${face.kind}:${face.sheet}`
}

/**
 * Reverses `pageKey`: "back:2" becomes the back of sheet 2. A key of another kind gives undefined.
 */
export function faceOfKey(key: string): PageFace | undefined {
  const [kind, second, third] = key.split(':')
  if (kind === 'front' || kind === 'back') return { kind, sheet: Number(second) }
  if (kind === 'cover')
    return cover(second === 'back' ? 'back' : 'front', third === 'outside' ? 'outside' : 'inside')
}

export const isOutsideCover = (face: PageFace | undefined) =>
  face?.kind === 'cover' && face.face === 'outside'

export const otherSide = (side: Side): Side => (side === 'left' ? 'right' : 'left')
