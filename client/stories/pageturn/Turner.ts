/*
 * Carries a single flight from begin to finish. Beginning moves two faces into the sheet's slots
 * and shows what lies under it; the caller then changes the flight's progress and calls draw, or
 * settle animates it to either end. Finishing clears the flight, empties the slots and answers the
 * promise from settle. A hover peek uses the same path, but it isn't reported as a turn and
 * doesn't drive the stage's drawing.
 */
import { easeOutCubic } from '../../kit/numbers.ts'
import { BoardSheet } from './BoardSheet.ts'
import type { BookStage } from './BookStage.ts'
import type { BookState } from './BookState.ts'
import { mix } from './geometry.ts'
import { settleDuration } from './motion.ts'
import type { TurnInfo, TurnSource } from './options.ts'
import type { TurnPlan } from './planTurn.ts'
import { isOutsideCover } from './positions.ts'
import { SoftFoldSheet } from './SoftFoldSheet.ts'
import type { TurningSheet } from './sheet.ts'

/** A sheet in motion: a turn, or only a hover peek. */
export interface Flight {
  plan: TurnPlan
  /**
   * Runs from 0, where the flight begins, to 1, where the turn is complete, also for an arriving
   * sheet, which is drawn in reverse.
   */
  progress: number
  lift: number
  grabY: number
  width: number
  height: number
  source: TurnSource
  peek: boolean
}

interface TurnReports {
  /** The turn is certain to complete. */
  committed(turn: TurnInfo): void
  /**
   * Called after finish, so the new position is already stored.
   */
  completed(turn: TurnInfo): void
  /** A turn (not a mere peek) has ended, completed or not. */
  ended(): void
}

/** Runs one flight at a time: lifts the sheet, draws it, lets it settle and puts the pages back. */
export class Turner {
  flight: Flight | undefined
  private softSheet: TurningSheet
  private readonly boardSheet: TurningSheet
  private settleFrame: number | undefined
  /**
   * Present only while a sheet settles, which is how isSettling knows.
   */
  private resolveTurn: ((hasTurned: boolean) => void) | undefined
  private readonly state: BookState
  private readonly stage: BookStage
  private readonly reports: TurnReports

  constructor(state: BookState, stage: BookStage, reports: TurnReports) {
    this.state = state
    this.stage = stage
    this.reports = reports
    this.softSheet = this.makeSoftSheet()
    this.boardSheet = new BoardSheet(stage.elements.pages.ownerDocument, state.shading)
    stage.elements.pages.append(this.softSheet.root, this.boardSheet.root)
  }

  get isTurning() {
    return this.flight?.peek === false
  }

  get isSettling() {
    return this.resolveTurn !== undefined
  }

  private get sheet() {
    // The choice depends on the current flight, so code that clears the flight must fetch its
    // sheet first.
    return this.flight?.plan.hard ? this.boardSheet : this.softSheet
  }

  begin(plan: TurnPlan, source: TurnSource, grabY: number, peek = false) {
    const { cellWidth: width, cellHeight: height } = this.state.dimensions
    // Set before the sheet is looked up, because the plan decides between board and paper.
    this.flight = { plan, progress: 0, lift: 0, grabY, width, height, source, peek }
    const { sheet, stage } = this
    sheet.setOutside(isOutsideCover(plan.resting), isOutsideCover(plan.turned))
    sheet.setFaces?.(plan.resting, plan.turned, plan.spine)
    stage.pages.put(sheet.restingSlot, plan.resting)
    stage.pages.put(sheet.turnedSlot, plan.turned)
    stage.show(plan.under)
    this.placeSheet(this.flight)
    this.draw()
    // Shown only once it is placed and drawn, so the pose of an earlier flight never appears.
    sheet.show()
    this.setPeek(peek)
  }

  /** During a peek the lifted page is still the one being read, so it takes the pointer and the focus. */
  setPeek(peek: boolean) {
    if (!this.flight) return
    this.flight.peek = peek
    this.stage.setFlag('turning', !peek)
    this.sheet.restingSlot.style.pointerEvents = peek ? 'auto' : ''
    this.sheet.root.inert = !peek
  }

  draw() {
    if (!this.flight) return
    const { plan, progress, width, height, grabY, lift, peek } = this.flight
    this.sheet.draw({
      spine: plan.spine,
      width,
      height,
      progress: plan.arriving ? 1 - progress : progress,
      grabY,
      lift,
    })
    if (!peek) this.drawStage()
  }

  drawStage() {
    const { flight } = this
    this.stage.draw(
      flight?.peek === false
        ? { from: flight.plan.from, to: flight.plan.to, progress: flight.progress }
        : undefined,
    )
  }

  /** Lets the sheet fall over (1) or back (0). Resolves to whether the position changed. */
  settle(target: 0 | 1, speed = 0): Promise<boolean> {
    // Works on a dragged sheet or a peek alike; a peek becomes a turn here. The promise also
    // resolves, to false, when finish is called without a position before the animation is over.
    const { flight, state } = this
    if (!flight) return Promise.resolve(false)
    this.setPeek(false)
    const { progress, lift, source } = flight
    const { direction, from, to, jump, hard } = flight.plan
    const duration = state.hasReducedMotion
      ? 0
      : settleDuration(target - progress, state.options.duration, speed)
    const turn = { direction, from, to, duration, jump, hard, source }
    const startedAt = performance.now()

    const step = () => {
      // Without a duration the first frame is already the last, which also avoids dividing by
      // zero.
      const time = duration > 0 ? Math.min(1, (performance.now() - startedAt) / duration) : 1
      const eased = easeOutCubic(time)
      flight.progress = mix(progress, target, eased)
      // The vertical pull fades as the sheet lands: a lift of 40 is down to 10 when eased reaches
      // 0.75.
      flight.lift = lift * (1 - eased)
      this.draw()
      if (time < 1) {
        this.settleFrame = requestAnimationFrame(step)
        return
      }
      this.finish(target === 1 ? to : undefined)
      if (target === 1) this.reports.completed(turn)
    }

    const settled = new Promise<boolean>((resolve) => {
      // The executor runs at once, so isSettling is true before any listener hears of the turn.
      this.resolveTurn = resolve
    })
    this.settleFrame = requestAnimationFrame(step)
    // Reported last, so that a listener that abandons the turn finds a frame to cancel
    if (target === 1) this.reports.committed(turn)
    return settled
  }

  /** Ends the flight at a new position, or without one where it began. */
  finish(position?: number) {
    // The sheet and the resolver are kept in locals because both are out of reach once the fields
    // are cleared. Clearing comes first, so the calls below find no flight, and a second finish
    // does nothing.
    const { flight, sheet, stage, resolveTurn } = this
    if (!flight) return
    if (this.settleFrame !== undefined) cancelAnimationFrame(this.settleFrame)
    this.settleFrame = undefined
    this.resolveTurn = undefined
    this.flight = undefined
    if (position !== undefined) this.state.rawPosition = position
    stage.hideBlockLabel()
    stage.showAtRest()
    stage.setFlag('turning', false)
    sheet.restingSlot.style.pointerEvents = ''
    sheet.hide()
    stage.pages.put(sheet.restingSlot, undefined)
    stage.pages.put(sheet.turnedSlot, undefined)
    // Collecting considers only faces without a parent, so both slots must be emptied before it.
    stage.pages.collect()
    resolveTurn?.(position !== undefined)
    if (!flight.peek) this.reports.ended()
  }

  /** Follows a new binding or size; a running flight goes on at that size. */
  applyLayout() {
    const { flight } = this
    const { cellWidth, cellHeight } = this.state.dimensions
    this.softSheet.setBinding?.(this.state.options.binding)
    if (flight) {
      // Keeps the grab at the same relative height: 300 on a page of 600 becomes 200 on one of
      // 400. The lower bound of 1 guards against a height of 0.
      flight.grabY *= cellHeight / Math.max(1, flight.height)
      flight.width = cellWidth
      flight.height = cellHeight
      this.placeSheet(flight)
      this.draw()
    }
    this.drawStage()
  }

  applyShading() {
    this.boardSheet.setShading(this.state.shading)
    this.softSheet.setShading(this.state.shading)
  }

  replaceSoftSheet() {
    this.softSheet.root.remove()
    this.softSheet.destroy?.()
    this.softSheet = this.makeSoftSheet()
    this.softSheet.setBinding?.(this.state.options.binding)
    this.stage.elements.pages.prepend(this.softSheet.root)
  }

  clear() {
    this.softSheet.clear?.()
  }

  destroy() {
    this.softSheet.destroy?.()
  }

  private makeSoftSheet(): TurningSheet {
    const { options, shading } = this.state
    const document = this.stage.elements.pages.ownerDocument
    // A host can supply its own paper sheet; the built-in fold serves when there is no renderer or
    // it returns nothing.
    return options.foldRenderer?.(document, shading) ?? new SoftFoldSheet(document, shading)
  }

  private placeSheet({ plan, width, height }: Flight) {
    this.sheet.place(plan.cell === 'right' ? this.state.rightCellLeft : 0, width, height)
  }
}
