/*
 * Joins the book's state, its stage, the turner that animates sheets and the pointer input, and
 * offers them as one interface. A turn asked for by call or key becomes one or more flights
 * through turnTo, and the turner's callbacks become sounds, option callbacks and events. Changes
 * of shape, size or position first abandon the movement under way, then lay out or show the book
 * at rest. A plain resize lets a turn go on at the new size. After `destroy`, the methods that
 * move or change the book do nothing.
 */
import { BookStage } from './BookStage.ts'
import { BookState } from './BookState.ts'
import { keyDirection } from './layout.ts'
import { type BookEvents, type BookOptions, definedOnly, type TurnSource } from './options.ts'
import { PointerInput } from './PointerInput.ts'
import { injectGrabfoldStyles } from './styling.ts'
import { Turner } from './Turner.ts'

type Listener<Name extends keyof BookEvents> = (detail: BookEvents[Name]) => void

/**
 * A change to one of these redoes the layout and reports a change of position or view.
 */
const shapeOptions = ['sheets', 'covers', 'hard', 'layout', 'binding'] as const
/**
 * These redo the layout too, but report a change only if the position has moved.
 */
const sizeOptions = ['pageRatio', 'fit', 'thickness', 'center'] as const
/**
 * In px; smaller differences count as the same size.
 */
const SMALLEST_RESIZE = 0.5

/** Draws a book in a host element and turns its pages. The host paints each face through the `render` option. */
export class GrabfoldEngine {
  private readonly state: BookState
  private readonly stage: BookStage
  private readonly turner: Turner
  private readonly pointer: PointerInput
  /** Aborted by `destroy`, which takes every listener and observer with it. */
  private readonly lifetime = new AbortController()
  private readonly listeners: { [Name in keyof BookEvents]: Set<Listener<Name>> } = {
    turnstart: new Set(),
    turn: new Set(),
    change: new Set(),
    layout: new Set(),
    resize: new Set(),
    idle: new Set(),
  }

  constructor(host: HTMLElement, options: BookOptions) {
    const document = host.ownerDocument
    injectGrabfoldStyles(document)
    const state = new BookState(options, document.defaultView)
    this.state = state
    this.stage = new BookStage(state, document)
    this.turner = new Turner(state, this.stage, {
      // Sound, option callback and listeners run in this order, and in `completed` the turn is
      // reported before the change it led to.
      committed: (turn) => {
        state.options.sound?.play(turn)
        state.options.onTurnStart?.(turn)
        this.emit('turnstart', turn)
      },
      completed: (turn) => {
        state.options.onTurn?.(turn)
        this.emit('turn', turn)
        this.emitChange()
      },
      ended: () => this.emitIdleSoon(),
    })
    this.pointer = new PointerInput(state, this.stage, this.turner, this.lifetime.signal)
    // Attached before the layout, because an element outside the document has no size to measure.
    host.append(this.element)
    this.layOut()
    this.listen()
  }

  get position() {
    return this.state.position
  }

  get layout() {
    return this.state.layout
  }

  get binding() {
    return this.state.options.binding
  }

  get sheets() {
    return this.state.options.sheets
  }

  /** A hover peek doesn't count. */
  get isTurning() {
    return this.turner.isTurning
  }

  get view() {
    return this.viewAt(this.position)
  }

  get element() {
    return this.stage.elements.frame
  }

  get bookElement() {
    return this.stage.elements.book
  }

  get dimensions() {
    // A copy, so a caller can't alter the measured sizes.
    return { ...this.state.dimensions }
  }

  get bounds() {
    return this.state.bounds
  }

  private get isDestroyed() {
    return this.lifetime.signal.aborted
  }

  private get isBusy() {
    // Between two flights of a route nothing is turning, so the routing flag keeps other turns out
    // in that gap.
    return this.isDestroyed || this.isTurning || this.state.isRouting
  }

  canNext() {
    return this.state.canTurn('next')
  }

  canPrev() {
    return this.state.canTurn('prev')
  }

  viewAt(position: number) {
    return this.state.viewAt(position)
  }

  /** Returns a function that removes the listener. */
  on<Name extends keyof BookEvents>(name: Name, listener: Listener<Name>) {
    this.listeners[name].add(listener)
    return () => this.off(name, listener)
  }

  off<Name extends keyof BookEvents>(name: Name, listener: Listener<Name>) {
    this.listeners[name].delete(listener)
  }

  next() {
    return this.turnTo(this.position + 1)
  }

  prev() {
    return this.turnTo(this.position - 1)
  }

  /** Resolves to true once the target is reached. A busy book answers false at once; it doesn't queue. */
  async turnTo(target: number, source: TurnSource = 'api'): Promise<boolean> {
    const { state } = this
    // A page lifted by hovering would otherwise hold the sheet that the turn needs.
    this.pointer.peek.end()
    if (this.isBusy) return false
    // Stops are where the flight has to be split: in a book of 3 sheets with hard covers, going
    // from -2 to 3 takes -1, 2 and 3.
    const stops = state.routeTo(target)
    if (stops.length <= 1) return this.turnOnce(target, source)
    state.isRouting = true
    try {
      for (const stop of stops) {
        // A flight that was cut short gives false and ends the route where it is, so a jump isn't
        // followed by the remaining stops.
        if (this.isDestroyed || !(await this.turnOnce(stop, source))) return false
      }
      return true
    } finally {
      // In a `finally`, since a flag left set would make the book refuse turns from then on.
      state.isRouting = false
    }
  }

  /** Moves without animation, and ends any turn under way. */
  jumpTo(target: number) {
    if (this.isDestroyed) return
    // The running turn is ended before the position is set, so its ending can't interfere with the
    // new one.
    this.abandon()
    this.state.rawPosition = this.state.clamp(target)
    this.stage.showAtRest()
    // Comes after the new view is shown, so the faces now on show are known when unused ones are
    // released.
    this.stage.pages.collect()
    this.emitChange()
  }

  cancelDrag() {
    this.pointer.cancelDrag()
  }

  /** Paints every painted face again. */
  refresh() {
    if (this.isDestroyed) return
    this.turner.clear()
    this.stage.pages.repaint()
  }

  setOptions(changes: Partial<BookOptions>) {
    if (this.isDestroyed) return
    // The position is read here, under the old options, to tell below whether the new bounds have
    // moved it.
    const { state, turner, position } = this
    const before = state.options
    state.options = { ...before, ...definedOnly(changes) }
    // Compares by identity: a `hard` function created anew for each call counts as changed, which
    // redoes the layout and ends a running turn.
    const differs = (name: keyof BookOptions) => before[name] !== state.options[name]

    if (differs('foldRenderer')) {
      // The sheet may be in flight, so it is brought to rest before it is exchanged.
      this.abandon()
      turner.replaceSoftSheet()
    }
    turner.applyShading()
    if (differs('render')) {
      this.abandon()
      this.refresh()
    }
    if (!state.options.gestures || !state.options.peek) this.pointer.peek.end()

    const isReshaped = shapeOptions.some(differs)
    if (isReshaped || sizeOptions.some(differs)) {
      this.layOut()
      if (isReshaped || position !== this.position) this.emitChange()
    } else {
      // The remaining options need no new layout, so a turn under way can go on.
      this.stage.applyChrome()
      turner.drawStage()
    }
  }

  destroy() {
    if (this.isDestroyed) return
    // Abandoning comes first, while the stage and the turner are still intact. An idle event it
    // may have queued is dropped, because by then the book counts as destroyed and so as busy.
    this.abandon()
    this.lifetime.abort()
    this.stage.pages.releaseAll()
    this.turner.destroy()
    for (const listeners of Object.values(this.listeners)) listeners.clear()
    this.element.remove()
  }

  private turnOnce(stop: number, source: TurnSource): Promise<boolean> {
    const plan = this.state.planTo(stop)
    // Without a plan there is nothing to turn, so the caller gets false and no events.
    if (!plan) return Promise.resolve(false)
    // A turn that doesn't come from a pointer takes the page at half its height.
    this.turner.begin(plan, source, this.state.dimensions.cellHeight / 2)
    return this.turner.settle(1)
  }

  /**
   * Stops the three things that can move a sheet: the peek, a drag and a flight. Callers rely on
   * this before they change the position, the layout or the sheets.
   */
  private abandon() {
    this.pointer.peek.stop()
    this.pointer.dropDrag()
    this.turner.finish()
  }

  private layOut() {
    const { state, stage } = this
    this.abandon()
    // The layout decides how many cells and how much reserve to measure, and the stage and the
    // turner then read the stored dimensions, so these steps can't change places.
    state.layout = state.resolveLayout()
    state.dimensions = stage.measure()
    stage.applyLayout()
    this.turner.applyLayout()
    stage.applyChrome()
    stage.showAtRest()
  }

  private listen() {
    const { signal } = this.lifetime
    this.bookElement.addEventListener('keydown', (event) => this.turnByKey(event), { signal })
    this.state.spreadMedia?.addEventListener('change', () => this.followSpreadQuery(), { signal })
    // Without the observer the book still works but doesn't follow the size of its frame.
    if (typeof ResizeObserver === 'undefined') return
    let isPending = false
    const observer = new ResizeObserver(() => {
      if (isPending) return
      isPending = true
      // Waits for the next frame, because the resize may set the height of the very element being
      // observed. The flag merges several notices into one resize, and the check covers a book
      // destroyed in the meantime.
      requestAnimationFrame(() => {
        isPending = false
        if (!this.isDestroyed) this.resize()
      })
    })
    observer.observe(this.element)
    // An observer takes no signal, so it is disconnected by hand.
    signal.addEventListener('abort', () => observer.disconnect())
  }

  private turnByKey(event: KeyboardEvent) {
    // Keys pressed in a field or link on a page have another target and are left alone, as are
    // those the host has already handled.
    if (!this.state.options.keyboard || event.defaultPrevented || event.target !== this.bookElement) return
    const target = this.targetOfKey(event.key)
    if (target === undefined) return
    // Done even if the book is busy and refuses the turn, so that End or Home doesn't scroll the
    // host page instead.
    event.preventDefault()
    void this.turnTo(target, 'keyboard')
  }

  private targetOfKey(key: string): number | undefined {
    if (key === 'Home') return this.bounds.first
    if (key === 'End') return this.bounds.last
    const direction = keyDirection(key, this.binding)
    if (direction) return this.position + (direction === 'next' ? 1 : -1)
  }

  private followSpreadQuery() {
    // With a fixed layout the answer stays the same, so the media query has no effect.
    if (this.state.resolveLayout() === this.layout) return
    this.layOut()
    this.state.options.onLayoutChange?.(this.layout)
    this.emit('layout', this.layout)
    this.emitChange()
  }

  private resize() {
    const { state, stage } = this
    const measured = stage.measure()
    // A cell going from 300 to 300.4 counts as unchanged, which spares a new layout for rounding
    // differences.
    const isSame = (['cellWidth', 'cellHeight', 'offset'] as const).every(
      (name) => Math.abs(measured[name] - state.dimensions[name]) < SMALLEST_RESIZE,
    )
    // A contained book of the same size may still have to move to the frame's new middle
    if (isSame && state.options.fit !== 'contain') return
    state.dimensions = measured
    stage.applyLayout()
    this.turner.applyLayout()
    // Recentring alone isn't reported as a resize.
    if (!isSame) this.emit('resize', this.dimensions)
  }

  private emit<Name extends keyof BookEvents>(name: Name, detail: BookEvents[Name]) {
    // Goes through a copy, so a listener may add or remove listeners without changing who hears
    // this event.
    for (const listener of Array.from(this.listeners[name])) listener(detail)
  }

  private emitChange() {
    this.emit('change', { position: this.position, view: this.view })
  }

  /** Deferred, so that a multi-stop turn can first begin its next flight or end. */
  private emitIdleSoon() {
    queueMicrotask(() => {
      // Checked when the microtask runs, not when the flight ended, so a turn begun in between
      // holds the event back.
      if (!this.isBusy) this.emit('idle', undefined)
    })
  }
}
