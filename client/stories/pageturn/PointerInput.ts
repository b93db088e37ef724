/*
 * Turns pointer events on the book into page turns. A press only records a drag; the first move
 * that yields a direction lifts a sheet or takes over a running peek, and later moves write
 * progress and lift into the turner's flight, which is redrawn at most once a frame. Release hands
 * that flight to the turner to settle forward or back. Mouse moves without a button go to the
 * hover peek or the block label instead. One drag is tracked at a time, and events from other
 * pointers don't steer it.
 */
import { clamp } from '../../kit/numbers.ts'
import type { BlockGrab, BookStage } from './BookStage.ts'
import type { BookState } from './BookState.ts'
import type { Point } from './geometry.ts'
import { HoverPeek } from './HoverPeek.ts'
import {
  blockCount,
  commitDecision,
  dragDirection,
  dragProgress,
  grabSideAllows,
  releaseVelocity,
  type TurnSample,
} from './motion.ts'
import { type Direction, isRigidLeaf, type Side } from './positions.ts'
import type { Flight, Turner } from './Turner.ts'

/**
 * Caps the sample list of a long drag; the oldest goes first, so the latest movement is what
 * remains at release.
 */
const KEPT_SAMPLES = 24

interface Drag {
  pointerId: number
  start: Point
  grabY: number
  side: Side
  /** The direction is known and a flight follows the pointer. */
  decided: boolean
  /** The progress of the peek that the drag took over. */
  base: number
  /**
   * Set only when the press landed on a block handle with at least one sheet to take.
   */
  block: BlockGrab | undefined
  samples: TurnSample[]
}

/** Turns pages by finger or mouse: drags, flicks, grabs of a page block and hover peeks. */
export class PointerInput {
  readonly peek: HoverPeek
  private drag: Drag | undefined
  /**
   * Raised once a drag is decided, lowered by the click it swallows or by the next press, so a
   * drag that produces no click can't eat a later one.
   */
  private swallowsClick = false
  private isRedrawPending = false
  private readonly state: BookState
  private readonly stage: BookStage
  private readonly turner: Turner

  constructor(state: BookState, stage: BookStage, turner: Turner, signal: AbortSignal) {
    this.state = state
    this.stage = stage
    this.turner = turner
    this.peek = new HoverPeek(state, turner)
    const { book } = stage.elements
    book.addEventListener('pointerdown', (event) => this.press(event), { signal })
    book.addEventListener('pointermove', (event) => this.move(event), { signal })
    book.addEventListener('pointerup', (event) => this.release(event), { signal })
    book.addEventListener('pointercancel', (event) => this.release(event), { signal })
    book.addEventListener('pointerleave', (event) => this.leave(event), { signal })
    // Listens in the capture phase, ahead of listeners on the page content, so that stopping the
    // event there keeps it from reaching them.
    book.addEventListener('click', (event) => this.click(event), { signal, capture: true })
    book.addEventListener('dragstart', (event) => event.preventDefault(), { signal })
  }

  /**
   * Whether the drag was decided must be read before dropDrag clears it. Settling marks the flight
   * as a turn, so the closing peek.end() leaves it alone and puts back only a real peek.
   */
  cancelDrag() {
    const wasDecided = this.drag?.decided
    this.dropDrag()
    if (wasDecided && this.turner.isTurning && !this.turner.isSettling) void this.turner.settle(0)
    this.peek.end()
  }

  dropDrag() {
    this.drag = undefined
    this.stage.setFlag('dragging', false)
  }

  private press(event: PointerEvent) {
    const { state, stage } = this
    this.swallowsClick = false
    // A settling sheet still counts as turning, so a press can't seize it. A hover peek doesn't
    // count, which lets the press go on to take it over.
    if (!state.options.gestures || state.isRouting || this.turner.isTurning) return
    if (event.pointerType === 'mouse' && event.button !== 0) return
    // A second finger can't replace the running drag, but a new primary pointer may.
    if (this.drag && !event.isPrimary) return
    const start = stage.pointOf(event)
    const handle = stage.handleUnder(event)
    const grab = handle && this.blockGrab(handle, start.x)
    this.drag = {
      pointerId: event.pointerId,
      start,
      grabY: clamp(start.y, 0, state.dimensions.cellHeight),
      side: handle ?? (state.isSpread && start.x < state.dimensions.cellWidth ? 'left' : 'right'),
      decided: false,
      base: 0,
      block: grab && grab.count > 0 ? grab : undefined,
      samples: [],
    }
  }

  private move(event: PointerEvent) {
    const isHover = event.pointerType === 'mouse' && event.buttons === 0
    // An undecided press has no pointer capture, so a release outside the book is never heard
    if (isHover && this.drag?.pointerId === event.pointerId && !this.drag.decided) this.dropDrag()
    const { drag } = this
    if (!drag && isHover) return this.hover(event)
    // Also ends here when there is no drag at all, since undefined matches no pointer id.
    if (drag?.pointerId !== event.pointerId) return

    const point = this.stage.pointOf(event)
    const dx = point.x - drag.start.x
    const dy = point.y - drag.start.y
    if (!drag.decided) {
      // A turn may have begun by other means since the press, and its flight must not be steered
      // by this pointer.
      if (this.turner.isTurning) return this.dropDrag()
      const direction = dragDirection(dx, dy, this.state.options.dragThreshold)
      if (!direction) return
      // After a refusal the drag is gone, so the rest of this press does nothing, even if the
      // pointer changes direction.
      if (!this.liftSheet(drag, direction)) return this.dropDrag()
      this.decide(drag, point)
    }

    const { flight } = this.turner
    if (!flight) return
    // Only movement in the turning direction counts. For 'next', a dx of -40 gives a travel of 40,
    // and a dx of 15 gives 0, so pulling back past the start holds the sheet at its base.
    const travel = Math.max(0, flight.plan.direction === 'next' ? -dx : dx)
    flight.progress = Math.min(1, drag.base + dragProgress(travel, this.state.pagesWidth, this.state.layout))
    flight.lift = dy
    drag.samples.push({ time: event.timeStamp, progress: flight.progress })
    if (drag.samples.length > KEPT_SAMPLES) drag.samples.shift()
    this.redrawSoon(flight)
  }

  /** Gives the drag a flight, a new one or the running peek. False when nothing can be turned that way. */
  private liftSheet(drag: Drag, direction: Direction): boolean {
    const { state, peek } = this
    const { block } = drag
    if (block && block.direction !== direction) return false
    // The peek's own animation has to stop, or its next frame would pull progress back toward the
    // hover target. Its progress becomes the base: a peek at 0.05 goes on from there instead of
    // dropping to 0.
    if (!block && peek.flight?.plan.direction === direction) {
      drag.base = peek.flight.progress
      peek.stop()
      this.turner.setPeek(false)
      return true
    }
    // The turner holds a single flight, so a peek that can't be taken over is put back before a
    // new one begins.
    peek.end()
    if (!block && !grabSideAllows(direction, drag.side, state.layout)) return false
    const plan = state.planStep(direction, block?.count)
    if (plan) this.turner.begin(plan, 'drag', drag.grabY)
    return plan !== undefined
  }

  private decide(drag: Drag, point: Point) {
    drag.decided = true
    this.swallowsClick = true
    this.stage.setFlag('dragging', true)
    if (drag.block) this.stage.showBlockLabel(drag.block, point.y)
    try {
      this.stage.elements.book.setPointerCapture(drag.pointerId)
    } catch {
      // Without capture the drag still works while the pointer stays over the book
    }
  }

  /**
   * Several moves may arrive before the next frame. They all change the same flight, so one draw
   * shows the latest values. The comparison skips the draw if that flight has ended or been
   * replaced meanwhile.
   */
  private redrawSoon(flight: Flight) {
    if (this.isRedrawPending) return
    this.isRedrawPending = true
    requestAnimationFrame(() => {
      this.isRedrawPending = false
      if (this.drag && this.turner.flight === flight) this.turner.draw()
    })
  }

  private release(event: PointerEvent) {
    const { drag } = this
    if (drag?.pointerId !== event.pointerId) return
    this.dropDrag()
    const { flight } = this.turner
    if (!drag.decided || !flight) return
    const { flick, commitAt } = this.state.options
    const velocity = flick ? releaseVelocity(drag.samples) : 0
    const target = commitDecision(flight.progress, velocity, commitAt)
    // Speed is counted toward the target and never below 0. A velocity of -0.002 gives 0.002 when
    // falling back, but 0 when the turn completes anyway.
    void this.turner.settle(target, Math.max(0, target === 1 ? velocity : -velocity))
  }

  /** The click that ends a drag isn't meant for the page's content. */
  private click(event: MouseEvent) {
    if (!this.swallowsClick) return
    this.swallowsClick = false
    event.preventDefault()
    event.stopPropagation()
  }

  private leave(event: PointerEvent) {
    if (event.pointerType !== 'mouse' || this.drag) return
    this.stage.hideBlockLabel()
    this.peek.lower()
  }

  private hover(event: PointerEvent) {
    const { stage } = this
    const point = stage.pointOf(event)
    const handle = stage.handleUnder(event)
    if (handle) {
      stage.showBlockLabel(this.blockGrab(handle, point.x), point.y)
      return this.peek.lower()
    }
    stage.hideBlockLabel()
    this.peek.hover(point, event.target)
  }

  /** The further out on the handle, the more sheets, up to the next board or the end. */
  private blockGrab(side: Side, x: number): BlockGrab {
    const { position, bounds, pagesWidth, shape } = this.state
    const isNext = side === 'right'
    // Measured outward from the pages' edge: with pages 800 wide and a handle of 20, x = 815 on
    // the right gives 0.75, and x = -5 on the left gives 0.25.
    const fraction = (isNext ? x - pagesWidth : -x) / this.stage.handleWidth(side)
    // With no stop on the route the default is the current position, which makes the reach 0.
    const [firstStop = position] = this.state.routeTo(isNext ? bounds.last : bounds.first)
    const reach = Math.abs(firstStop - position)
    const isBoard = isRigidLeaf(isNext ? position + 1 : position, shape)
    return {
      direction: isNext ? 'next' : 'prev',
      count: isBoard ? Math.min(1, reach) : blockCount(fraction, reach),
    }
  }
}
