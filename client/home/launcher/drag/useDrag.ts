/*
 * Turns pointer events into long-press drags of launcher blocks and of apps inside folders. A
 * press starts a timer, and if the finger stays near its start until that fires, `startDrag`
 * measures the screen, makes the ghost and stores a drag in the launcher. From then on pointer
 * moves and a repeating tick both go through `step`, which hands the scene to `stepDrag` and shows
 * the result. A result without a drag leads to `finish`, which clears the press and settles the
 * ghost. Press, ghost, geometry and timers are shared by the inner functions, so there is one
 * press at a time.
 */
import { nextTick, onScopeDispose } from 'vue'
import { showToast } from '../../../shell/notices/notices.ts'
import type { FolderItem } from '../records.ts'
import type { Launcher } from '../useLauncher.ts'
import { askToDelete } from './askToDelete.ts'
import {
  type Drag,
  type DragEvent,
  type Geometry,
  ITEM_PRESS_MS,
  isStillPressing,
  isStillPressingItem,
  lift,
  type Point,
  PRESS_MS,
  stepDrag,
  TICK_MS,
} from './drag.ts'
import { Ghost } from './ghost.ts'

/** A tap this soon after a drag comes from the finger lifting and is ignored. */
const NO_TAP_MS = 300
/**
 * In pixels. A finger this close to the top or bottom of a long page scrolls it by `SCROLL_STEP`
 * on each tick.
 */
const SCROLL_ZONE = 40
const SCROLL_STEP = 60

interface Press {
  pointerId: number
  start: Point
  held: Pick<Drag, 'id' | 'carried'>
  element: HTMLElement
  /** The element first touched. It keeps getting the touch events even after it leaves the page. */
  touched: EventTarget
  timer: ReturnType<typeof setTimeout>
}

const pointOf = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY })
const preventDefault = (event: Event) => event.preventDefault()

/**
 * Escaping keeps a quote or backslash in an id from ending the quoted selector value.
 */
const partOf = (parent: ParentNode, name: string, value: string | number) =>
  parent.querySelector<HTMLElement>(`[data-${name}="${CSS.escape(String(value))}"]`)

/**
 * Drag and drop of blocks by touch or mouse. This handles events, measuring and the ghost; `stepDrag` decides what each
 * step does to the layout.
 */
export function useDrag(launcher: Launcher, screen: () => HTMLElement | null) {
  // Set from pointer down until `endPress`, so it also covers the drag that grows out of it.
  let press: Press | undefined
  let ghost: Ghost | undefined
  let geometry: Geometry | undefined
  let ticking: ReturnType<typeof setInterval> | undefined
  let frame = 0
  // Before the first drag the time since its end must count as endless, or early taps would be
  // ignored.
  let endedAt = Number.NEGATIVE_INFINITY

  const isDragging = () => launcher.drag.value !== undefined

  /** Places in the layout, not on the screen: the pages may still be sliding. */
  function lookAround() {
    const root = screen()
    const strip = root && partOf(root, 'part', 'delete')
    const grid = root && partOf(root, 'grid', launcher.scene().page)
    if (!root || !strip || !grid) return
    const { left, top, right } = root.getBoundingClientRect()
    // `offsetTop` takes no account of scrolling, so the scrolled distance is subtracted: a root at
    // 20, an offset of 100 and a scroll of 60 put the grid at 60.
    const scrolled = grid.parentElement?.scrollTop ?? 0
    geometry = {
      cell: launcher.cell.value,
      sides: { left, right },
      grid: { left: left + grid.offsetLeft, top: top + grid.offsetTop - scrolled },
      deleteStrip: { left, top, right, bottom: top + strip.offsetHeight },
    }
  }

  function startDrag() {
    const root = screen()
    if (!press || !root) return
    const { held, start, element, touched, pointerId } = press
    const face = partOf(element, 'part', 'face') ?? element
    lookAround()
    // A face without width isn't laid out, so there is nothing to lift.
    if (face.offsetWidth === 0 || !geometry) return endPress()
    // A lifted block may leave its page, so the moves go to the screen
    root.setPointerCapture(pointerId)
    // A passive listener couldn't prevent the scroll.
    touched.addEventListener('touchmove', preventDefault, { passive: false })
    const layer = partOf(root, 'part', 'ghosts')
    if (layer) ghost = new Ghost(face, layer, start, { isCarried: held.carried !== undefined })
    // The ghost has already been cloned and measured, so the source element may now leave the
    // page.
    launcher.openFolder.value = ''
    launcher.drag.value = lift(launcher.scene(), held, start, Date.now()).drag
    ticking = setInterval(tick, TICK_MS)
  }

  // A resting finger sends no moves, yet page turns and merges depend on elapsed time. Scrolling
  // goes first so that the step uses the new measurements.
  function tick() {
    scrollPage()
    step({ kind: 'tick' })
  }

  /** Scrolls a long page while the finger is near its top or bottom edge. */
  function scrollPage() {
    const root = screen()
    const { page, drag } = launcher.scene()
    const view = root && partOf(root, 'grid', page)?.parentElement
    if (!view || !drag || view.scrollHeight <= view.clientHeight) return
    const { top, bottom } = view.getBoundingClientRect()
    // 1 scrolls down, -1 up. In a view from 100 to 700, a finger at 670 is past 660 and gives 1 -
    // 0 = 1.
    const side = Number(drag.finger.y > bottom - SCROLL_ZONE) - Number(drag.finger.y < top + SCROLL_ZONE)
    // The delete strip begins at the top of the screen, where a finger may also be in the upper
    // scroll zone.
    if (side === 0 || drag.isOverDelete) return
    view.scrollBy({ top: side * SCROLL_STEP, behavior: 'smooth' })
    lookAround()
  }

  function step(event: DragEvent) {
    const { drag } = launcher.scene()
    if (!drag || !geometry) return
    const before = launcher.scene()
    const after = stepDrag(before, event, geometry, launcher.rows.value, Date.now())
    if (after === before) return
    launcher.show(after)
    // The new page's grid can be measured only after Vue has rendered it.
    if (after.page !== before.page) void nextTick().then(lookAround)
    // `after` no longer has the drag, so the one from before the step is passed on.
    if (!after.drag) finish(drag, after.outcome)
  }

  function finish(drag: Drag, outcome: ReturnType<typeof stepDrag>['outcome']) {
    endedAt = performance.now()
    endPress()
    // Taken out of the shared variable at once, so a drag begun before the callback runs keeps its
    // own ghost.
    const settling = ghost
    ghost = undefined
    // The block reaches its new place in the next render. An app carried out of a folder has no
    // block id, so its ghost is removed without animation.
    void nextTick().then(() => {
      const root = screen()
      settling?.settle(root && drag.id ? partOf(root, 'block', drag.id) : undefined)
    })
    if (outcome === 'joined') showToast('已加入文件夹', 'success')
    if (outcome === 'takenOut') showToast('已移出文件夹', 'success')
    // The layout shown by the drop still contains the block; this asks about it.
    if (outcome === 'delete' && drag.id) void askToDelete(launcher, drag.id)
  }

  // Works without a press too, and may be called twice. It leaves the launcher's drag and the
  // ghost alone.
  function endPress() {
    clearTimeout(press?.timer)
    press?.touched.removeEventListener('touchmove', preventDefault)
    clearInterval(ticking)
    cancelAnimationFrame(frame)
    window.removeEventListener('pointermove', moveDrag)
    window.removeEventListener('pointerup', dropDrag)
    window.removeEventListener('pointercancel', loseDrag)
    press = undefined
  }

  function beginPress(event: PointerEvent, held: Press['held'], element: HTMLElement, ms: number) {
    // Further fingers and mouse buttons other than the main one don't start a press.
    if (isDragging() || !event.isPrimary || event.button !== 0) return
    endPress()
    const timer = setTimeout(startDrag, ms)
    const touched = event.target ?? element
    press = { pointerId: event.pointerId, start: pointOf(event), held, element, touched, timer }
    window.addEventListener('pointermove', moveDrag)
    window.addEventListener('pointerup', dropDrag)
    window.addEventListener('pointercancel', loseDrag)
  }

  function moveDrag(event: PointerEvent) {
    if (event.pointerId !== press?.pointerId) return
    const at = pointOf(event)
    if (!isDragging()) {
      // Sliding 15 px sideways ends a block's press (limit 12 per axis) but not a folder item's
      // (limit 18 in a straight line).
      const isStill = press.held.carried ? isStillPressingItem : isStillPressing
      if (!isStill(press.start, at)) endPress()
      return
    }
    // At most one step runs per frame, with the latest position.
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      ghost?.follow(at)
      step({ kind: 'move', at })
    })
  }

  // The drop carries its own position, so a move still waiting for its frame isn't needed.
  function dropDrag(event: PointerEvent) {
    if (event.pointerId !== press?.pointerId) return
    if (isDragging()) step({ kind: 'drop', at: pointOf(event) })
    else endPress()
  }

  function loseDrag(event: PointerEvent) {
    if (event.pointerId === press?.pointerId) cancelDrag()
  }

  // A cancelled drag has no outcome, so no toast or question follows. The second call covers a
  // press that hasn't become a drag.
  function cancelDrag() {
    if (isDragging()) step({ kind: 'cancel' })
    endPress()
  }
  // The timers and window listeners would otherwise outlive the component.
  onScopeDispose(cancelDrag)

  return {
    cancelDrag,
    /** No scrolling while a block is held. */
    keepPageStill(event: TouchEvent) {
      // Once the browser has begun scrolling, touch moves can't be cancelled.
      if (isDragging() && event.cancelable) event.preventDefault()
    },
    /** True while a tap would be the end of a drag. */
    isNoTap: () => isDragging() || performance.now() - endedAt < NO_TAP_MS,
    // The block is found from the touched element, so one listener can serve many blocks. A touch
    // on the star starts no press.
    pressBlock(event: PointerEvent) {
      const { target } = event
      if (!(target instanceof Element) || target.closest('[data-part="star"]')) return
      const element = target.closest<HTMLElement>('[data-block]')
      if (element) beginPress(event, { id: element.dataset.block }, element, PRESS_MS)
    },
    pressFolderItem(event: PointerEvent, folderId: string, item: FolderItem) {
      // Must be read during the event, as the browser clears it afterwards.
      const { currentTarget } = event
      if (currentTarget instanceof HTMLElement)
        beginPress(event, { carried: { folderId, item } }, currentTarget, ITEM_PRESS_MS)
    },
  }
}
