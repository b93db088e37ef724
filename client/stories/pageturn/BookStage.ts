/*
 * Lays out the still parts of the book and redraws them from BookState, which holds the sizes and
 * the position. The caller stores the result of `measure` in the state before applyLayout, which
 * writes sizes to the elements and then draws. Afterwards showAtRest fills the cells for the
 * current position, while `draw` with a passage shifts the book and resizes its blocks between two
 * positions. pagesLeft and blockWidths remember what was last written, for pointer positions and
 * for skipping needless redraws.
 */
import { clamp } from '../../kit/numbers.ts'
import { type BookState, LEAST_HANDLE_WIDTH } from './BookState.ts'
import { type BookElements, makeBookElements } from './bookElements.ts'
import { mix } from './geometry.ts'
import { bookTransform, toBookPoint } from './layout.ts'
import { PaintedPages } from './PaintedPages.ts'
import { type Direction, isOutsideCover, otherSide, type Side, type SpreadView } from './positions.ts'
import { gutterGradientText, px, setStyles } from './styling.ts'

/** Several sheets that are taken at once by the edge of a page block. */
export interface BlockGrab {
  /**
   * Counted in sheets, not pages; the label doubles it for a spread.
   */
  count: number
  direction: Direction
}

/** The progress of a move from one position to another. */
interface Passage {
  from: number
  to: number
  progress: number
}

const sides = ['left', 'right'] as const
const LABEL_INSET = 28
const LABEL_MARGIN = 12
/**
 * The smallest change in px for which a block is redrawn during a move.
 */
const LEAST_BLOCK_STEP = 0.25

/** The outline of a page block, with its two outer corners cut. */
function bevel(side: Side, width: number): string {
  // The cut grows with the block up to 3px: a width of 5 gives 1.5px, and from 10 on it stays at
  // 3px.
  const cut = px(Math.min(3, width * 0.3))
  // The inner edge touches the pages, so for the left block it is the right-hand one.
  const [inner, outer] = side === 'left' ? ['100%', '0'] : ['0', '100%']
  return `polygon(${inner} 0, ${outer} ${cut}, ${outer} calc(100% - ${cut}), ${inner} 100%)`
}

/** Draws all of the book but the sheet in flight: its cells, page blocks and handles. */
export class BookStage {
  readonly elements: BookElements
  readonly pages: PaintedPages
  private readonly state: BookState
  /**
   * Kept so that decorateCells can run again after a change of options without being given a view.
   */
  private shown: SpreadView = { left: undefined, right: undefined }
  /** Where the pages begin in the book, as last laid out. */
  private pagesLeft = 0
  /** As last drawn. */
  private readonly blockWidths = { left: 0, right: 0 }

  constructor(state: BookState, document: Document) {
    this.state = state
    this.elements = makeBookElements(document)
    this.pages = new PaintedPages(state, document)
  }

  measure() {
    const { frame } = this.elements
    // The frame may still have a fixed height from a layout with another fit, and that would be
    // measured instead of the room available.
    if (this.state.options.fit === 'contain') frame.style.height = '100%' // Its height is about to be read
    return this.state.measure(frame.clientWidth, frame.clientHeight)
  }

  applyLayout() {
    const { frame, book, pages, label } = this.elements
    const { options, dimensions, layout, isSpread, pagesWidth, rightCellLeft } = this.state
    const isContained = options.fit === 'contain'
    const height = px(dimensions.cellHeight)
    Object.assign(book.dataset, { layout, binding: options.binding })
    frame.style.height = isContained ? '100%' : px(dimensions.displayHeight)
    // A contained book is centred in height: a frame of 500 and a book of 400 leave 50 above. A
    // book taller than the frame starts at 0 rather than above it.
    setStyles(book, {
      ...bookTransform(options.binding),
      left: px(dimensions.offset),
      top: px(isContained ? Math.max(0, (frame.clientHeight - dimensions.displayHeight) / 2) : 0),
      width: px(dimensions.bookWidth),
      height: px(dimensions.bookHeight),
      overflow: isSpread ? 'visible' : 'hidden',
    })
    // Set before the call of `draw` below, because drawBlock places the blocks and handles from
    // it.
    this.pagesLeft = this.state.reserve.before
    setStyles(pages, { left: px(this.pagesLeft), width: px(pagesWidth), height })
    for (const side of sides) {
      const { cell, stack, handle } = this.elements[side]
      setStyles(cell, {
        left: px(side === 'right' ? rightCellLeft : 0),
        width: px(dimensions.cellWidth),
        height,
      })
      stack.style.height = height
      handle.style.height = height
    }
    this.decorateCells()
    this.pages.placeAll()
    this.draw()
    setStyles(label, { ...bookTransform(options.binding), transformOrigin: '50% 50%' })
  }

  /** The book's name, focus, panning and cursors. */
  applyChrome() {
    const { book } = this.elements
    const { label, keyboard, gestures, binding } = this.state.options
    book.setAttribute('aria-label', label)
    // Removing the attribute takes the book out of the tab order, which matters because key
    // presses count only on the book element itself.
    if (keyboard) book.tabIndex = 0
    else book.removeAttribute('tabindex')
    // The browser keeps the axis along which pages don't turn, so the host page can still be
    // scrolled by touch from within the book. With gestures off the restriction is lifted.
    const freeAxis = binding === 'top' ? 'pan-x' : 'pan-y'
    book.style.touchAction = gestures ? freeAxis : ''
    this.decorateCells()
    this.updateCursors()
  }

  show(view: SpreadView) {
    // Stored first, because decorateCells reads it to decide which cells are visible.
    this.shown = view
    for (const side of sides) this.pages.put(this.elements[side].slot, view[side])
    this.decorateCells()
  }

  /** Shows the book lying still at its position. */
  showAtRest() {
    this.show(this.state.viewAt(this.state.position))
    this.updateCursors()
    this.draw()
  }

  /** Shifts the book and sizes its page blocks, at rest or during a move. */
  draw(passage?: Passage) {
    const { state } = this
    // Without a passage both ends are the current position, so the mixed values below are simply
    // those at rest.
    const { from, to, progress } = passage ?? { from: state.position, to: state.position, progress: 0 }
    const shift = mix(state.shiftAt(from), state.shiftAt(to), progress)
    this.elements.stage.style.transform = shift ? `translateX(${px(shift)})` : ''
    const before = state.stacksAt(from)
    const after = state.stacksAt(to)
    for (const side of sides) {
      // Compared with the width last drawn, so small changes add up: after 4px, widths of 3.9 and
      // 3.8 are skipped and 3.7 is drawn. The draw at rest ignores the threshold and puts the
      // exact width in place.
      const width = mix(before[side], after[side], progress)
      // A block is a few pixels wide: on most frames of a turn it wouldn't look any different
      if (!passage || Math.abs(width - this.blockWidths[side]) >= LEAST_BLOCK_STEP)
        this.drawBlock(side, width)
    }
  }

  /**
   * Taken away rather than set to false, so that a selector for the bare attribute matches only
   * while the flag is on.
   */
  setFlag(name: 'turning' | 'dragging', isOn: boolean) {
    if (isOn) this.elements.book.setAttribute(`data-${name}`, 'true')
    else this.elements.book.removeAttribute(`data-${name}`)
  }

  /** A pointer's place in px from the top left corner of the pages, as if they were bound on the left. */
  pointOf({ clientX, clientY }: MouseEvent) {
    const { state } = this
    const { displayWidth } = state.dimensions
    const box = this.elements.book.getBoundingClientRect()
    // The box on screen includes any scaling by the host, while the dimensions don't. Shown at
    // half size, a book 600 wide has a box of 300, so 150 on screen counts as 300. A box without
    // width gives 0, which is replaced by 1 to keep the divisions below finite.
    const scale = box.width / Math.max(1, displayWidth) || 1
    const { x, y } = toBookPoint(
      (clientX - box.left) / scale,
      (clientY - box.top) / scale,
      state.options.binding,
      displayWidth,
    )
    // Uses the shift of the resting position, not that of a move under way. With pages that begin
    // at 18 and a shift of -150, a point at 168 becomes 300.
    return { x: x - this.pagesLeft - state.shiftAt(state.position), y }
  }

  handleUnder({ target }: Event): Side | undefined {
    return sides.find((side) => this.elements[side].handle === target)
  }

  handleWidth(side: Side) {
    // Reads back what drawBlock wrote. Before the first draw the style is empty and parses to NaN,
    // so the least width stands in.
    return Number.parseFloat(this.elements[side].handle.style.width) || LEAST_HANDLE_WIDTH
  }

  showBlockLabel({ count, direction }: BlockGrab, y: number) {
    if (count <= 0) return this.hideBlockLabel()
    const { label } = this.elements
    const { isSpread, pagesWidth, dimensions } = this.state
    // A sheet has two pages, but in the single layout each step counts as one: 4 sheets read +8 in
    // a spread and +4 otherwise.
    const pageCount = count * (isSpread ? 2 : 1)
    label.textContent = `${direction === 'next' ? '+' : '−'}${pageCount}`
    label.dataset.count = String(pageCount)
    setStyles(label, {
      left: px(this.pagesLeft + (direction === 'next' ? pagesWidth - LABEL_INSET : LABEL_INSET)),
      top: px(clamp(y, LABEL_MARGIN, dimensions.cellHeight - LABEL_MARGIN)),
      display: 'block',
    })
  }

  hideBlockLabel() {
    this.elements.label.style.display = 'none'
  }

  private drawBlock(side: Side, width: number) {
    const { stack, handle } = this.elements[side]
    const { state } = this
    this.blockWidths[side] = width
    // The left block ends where the pages begin, so it starts its own width before them; the right
    // one starts where they end.
    const beside = (size: number, isShown: boolean) => ({
      display: isShown ? 'block' : 'none',
      left: px(this.pagesLeft + (side === 'left' ? -size : state.pagesWidth)),
      width: px(size),
    })
    // A handle needs sheets in its block as well as a turn that is possible in that direction.
    const canGrab = width > 0 && state.hasHandles && state.canTurn(side === 'left' ? 'prev' : 'next')
    setStyles(stack, { ...beside(width, width > 0), clipPath: bevel(side, width) })
    // A thin block still gets a handle wide enough to hit: a block of 5px has one of 18px.
    setStyles(handle, beside(Math.max(LEAST_HANDLE_WIDTH, width), canGrab))
  }

  private decorateCells() {
    for (const side of sides) {
      const { cell, gutter } = this.elements[side]
      const face = this.shown[side]
      // The single layout shows its page in the right cell, so the left one is hidden even if the
      // view has a face for it.
      cell.style.visibility = face && (side === 'right' || this.state.isSpread) ? '' : 'hidden'
      gutter.style.backgroundImage = isOutsideCover(face)
        ? 'none'
        : gutterGradientText(otherSide(side), this.state.options.gutter)
    }
  }

  private updateCursors() {
    const { state } = this
    const cursor = (canGrab: boolean) => (canGrab && state.options.gestures ? 'grab' : '')
    this.elements.left.cell.style.cursor = cursor(state.isSpread && state.canTurn('prev'))
    // In the single layout this cell is the one on view, so it shows the grab cursor for turns
    // both ways.
    this.elements.right.cell.style.cursor = cursor(
      state.canTurn('next') || (!state.isSpread && state.canTurn('prev')),
    )
  }
}
