import type { BookState } from './BookState.ts'
import type { Point } from './geometry.ts'
import { PEEK_HEIGHT, peekAmount } from './motion.ts'
import type { Direction } from './positions.ts'
import type { Turner } from './Turner.ts'

const WIDEST_ZONE = 72
const ZONE_PER_WIDTH = 0.18
/** Below this a sinking corner counts as flat. */
const FLAT = 0.002

/** A page doesn't lift away under something that the mouse is about to use. */
const noPeekSelector = [
  'a[href], button, input, select, textarea, label, summary',
  '[contenteditable=""], [contenteditable="true"], [role="button"], [role="link"], [data-grabfold-no-peek]',
].join(', ')

/** Lifts the edge of a page while the mouse is near it. */
export class HoverPeek {
  private target = { progress: 0, grabY: 0 }
  private frame: number | undefined
  private readonly state: BookState
  private readonly turner: Turner

  constructor(state: BookState, turner: Turner) {
    this.state = state
    this.turner = turner
  }

  get flight() {
    return this.turner.flight?.peek ? this.turner.flight : undefined
  }

  hover(point: Point, over: EventTarget | null) {
    const { state, turner } = this
    const { gestures, peek } = state.options
    if (!gestures || !peek || state.hasReducedMotion || state.isRouting || turner.isTurning) return
    if (over instanceof Element && over.closest(noPeekSelector)) return this.lower()
    const wanted = this.peekAt(point)
    if (!wanted || (this.flight && this.flight.plan.direction !== wanted.direction)) return this.lower()
    if (!this.flight) {
      const plan = state.planStep(wanted.direction)
      if (!plan || plan.arriving) return
      turner.begin(plan, 'drag', point.y, true)
    }
    this.target = { progress: wanted.progress, grabY: point.y }
    this.run()
  }

  /** Lets the page sink back. */
  lower() {
    this.target.progress = 0
    if (this.flight) this.run()
  }

  /** Stops following the mouse and leaves the flight as it is. */
  stop() {
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
    this.frame = undefined
  }

  /** Puts the page back at once. */
  end() {
    this.stop()
    if (this.flight) this.turner.finish()
  }

  private peekAt({ x, y }: Point): { direction: Direction; progress: number } | undefined {
    const { state } = this
    const { cellWidth, cellHeight } = state.dimensions
    if (x < 0 || x > state.pagesWidth || y < 0 || y > cellHeight) return
    const direction = x < state.rightCellLeft ? 'prev' : 'next'
    const distance = direction === 'prev' ? x : state.pagesWidth - x
    const progress = peekAmount(distance, Math.min(WIDEST_ZONE, cellWidth * ZONE_PER_WIDTH))
    if (progress > 0 && state.canTurn(direction)) return { direction, progress }
  }

  private run() {
    this.frame ??= requestAnimationFrame(() => this.step())
  }

  private step() {
    this.frame = undefined
    const { flight, target } = this
    if (!flight) return
    flight.progress += (target.progress - flight.progress) * 0.22
    flight.grabY += (target.grabY - flight.grabY) * 0.3
    // Drawn toward mid height, so that near a corner the corner lifts and not the whole edge
    flight.lift = ((flight.height / 2 - flight.grabY) * 0.3 * flight.progress) / PEEK_HEIGHT
    if (target.progress === 0 && flight.progress < FLAT) return this.turner.finish()
    this.turner.draw()
    this.run()
  }
}
