/*
 * Holds a book's options, layout, raw position and dimensions, and computes the rest from them on
 * each read, so that changed options take effect without a separate update. The exceptions are
 * `layout` and `dimensions`: resolveLayout and `measure` merely return a value, which the caller
 * has to store. Layout comes first, because measuring depends on it and on the room reserved
 * beside the pages.
 */
import { clamp } from '../../kit/numbers.ts'
import { type BookDimensions, centreShift, measureBook, stackThickness } from './layout.ts'
import { type BookOptions, type BookSettings, defaultBookOptions, definedOnly } from './options.ts'
import { planTurn } from './planTurn.ts'
import {
  type BookShape,
  canTurn,
  clampPosition,
  type Direction,
  firstPosition,
  type Layout,
  lastPosition,
  spreadAt,
  turnRoute,
} from './positions.ts'
import type { Shading } from './sheet.ts'

export const LEAST_HANDLE_WIDTH = 18

/** One book's options, position and size, and what follows from them. It touches no element. */
export class BookState {
  options: BookOptions & BookSettings
  layout: Layout
  /** As it was asked for: the bounds can change later, so it is clamped on reading. */
  rawPosition: number
  /**
   * All zero until the first measurement is stored.
   */
  dimensions: BookDimensions = {
    cellWidth: 0,
    cellHeight: 0,
    bookWidth: 0,
    bookHeight: 0,
    displayWidth: 0,
    displayHeight: 0,
    offset: 0,
  }
  /** A turn of several stops is under way. */
  isRouting = false
  /**
   * Undefined where there is no window or no matchMedia, as when rendering outside a browser.
   */
  readonly spreadMedia: MediaQueryList | undefined
  private readonly motionMedia: MediaQueryList | undefined

  constructor(options: BookOptions, window: Window | null) {
    // Options passed as undefined are dropped first, or they would overwrite the defaults.
    this.options = { ...defaultBookOptions, ...definedOnly(options) }
    this.spreadMedia = window?.matchMedia?.(this.options.spreadQuery)
    this.motionMedia = window?.matchMedia?.('(prefers-reduced-motion: reduce)')
    // Needs the options and the media query, so both are set before it.
    this.layout = this.resolveLayout()
    this.rawPosition = options.position ?? -2
  }

  get shape(): BookShape {
    const { sheets, covers, hard } = this.options
    // A fraction is cut off, and a negative number or NaN becomes 0: 10.7 gives 10 sheets, -3
    // gives none.
    return { sheets: Math.max(0, Math.trunc(sheets) || 0), covers, hard }
  }

  get shading(): Shading {
    const { shadow, gutter, lift } = this.options
    return { shadow, gutter, lift }
  }

  get position() {
    // The clamped value isn't written back, so reading the position leaves the requested one as it
    // was.
    return this.clamp(this.rawPosition)
  }

  get bounds() {
    return { first: firstPosition(this.layout, this.shape), last: lastPosition(this.layout, this.shape) }
  }

  get isSpread() {
    return this.layout === 'spread'
  }

  get hasReducedMotion() {
    const { reducedMotion } = this.options
    // An explicit true or false overrides the system's setting. With 'auto' and no media query,
    // motion stays on.
    return reducedMotion === 'auto' ? (this.motionMedia?.matches ?? false) : reducedMotion
  }

  get pagesWidth() {
    return this.dimensions.cellWidth * (this.isSpread ? 2 : 1)
  }

  get rightCellLeft() {
    return this.isSpread ? this.dimensions.cellWidth : 0
  }

  get hasHandles() {
    return this.isSpread && this.options.gestures && this.options.grabBlock
  }

  /** The room beside the pages for a full block, or for its handle. */
  get reserve() {
    const { sheets } = this.shape
    // Measures a block of all the sheets, whatever the position, so the pages keep their size as
    // the blocks grow and shrink.
    const block = stackThickness(sheets, sheets, sheets, this.options.thickness).right
    // With handles, a block of 5px reserves 18px and one of 30px reserves 30px; a block without
    // thickness reserves nothing.
    const after = this.hasHandles && block > 0 ? Math.max(LEAST_HANDLE_WIDTH, block) : block
    return { before: this.isSpread ? after : 0, after }
  }

  resolveLayout(): Layout {
    if (this.options.layout !== 'auto') return this.options.layout
    // Compared with false on purpose: a missing media query gives undefined and so falls to the
    // spread.
    return this.spreadMedia?.matches === false ? 'single' : 'spread'
  }

  measure(frameWidth: number, frameHeight: number): BookDimensions {
    const { binding, pageRatio, fit } = this.options
    const { before, after } = this.reserve
    // An unlimited height leaves the width alone to decide the size.
    const height = fit === 'contain' ? frameHeight : Number.POSITIVE_INFINITY
    return measureBook({
      width: frameWidth,
      height,
      layout: this.layout,
      binding,
      pageRatio,
      reserveBefore: before,
      reserveAfter: after,
    })
  }

  clamp(position: number) {
    return clampPosition(position, this.layout, this.shape)
  }

  viewAt(position: number) {
    return spreadAt(this.clamp(position), this.layout, this.shape)
  }

  canTurn(direction: Direction) {
    return canTurn(this.position, direction, this.layout, this.shape)
  }

  routeTo(target: number) {
    return turnRoute(this.position, target, this.layout, this.shape)
  }

  planTo(target: number) {
    return planTurn(this.position, target, this.layout, this.shape)
  }

  planStep(direction: Direction, count = 1) {
    // From position 2, three sheets forwards aim at 5 and three backwards at -1.
    return this.planTo(this.position + (direction === 'next' ? count : -count))
  }

  shiftAt(position: number): number {
    if (!this.options.center || !this.isSpread) return 0
    const { left, right } = this.viewAt(position)
    // A spread with pages on both sides, or on neither, is already centred. With just one page, as
    // at a closed cover, the book moves by half a cell: 300 wide with the page on the right gives
    // -150.
    if (Boolean(left) === Boolean(right)) return 0
    return centreShift(right ? 'front' : 'back', this.dimensions.cellWidth)
  }

  stacksAt(position: number) {
    const { sheets } = this.shape
    // The position is the index of the last sheet turned, so one more than it lies on the left:
    // position 2 of 10 gives 3 turned and 7 left. The clamp keeps positions at the covers from
    // giving negative or excess counts.
    const turned = clamp(position + 1, 0, sheets)
    return stackThickness(this.isSpread ? turned : 0, sheets - turned, sheets, this.options.thickness)
  }
}
