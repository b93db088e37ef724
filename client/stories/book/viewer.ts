// Joins the controls, the book's motion and the drawing.
import { element, labelMainButton, markMode, onTap, setText, syncHint, toast } from './controls.ts'
import { postToHost } from './messages.ts'
import { advance, type BookMotion, isMoving, isOpen, startTurn, statusLine, toggleSlow } from './motion.ts'
import type { BookMode, PlazaBookQuery } from './query.ts'
import type { BookStage } from './stage.ts'

const AUTO_OPEN_MS = 460
const CLOSE_MESSAGE_MS = 140
const TAP_TOLERANCE = 14

function onCanvasTap(tap: (event: PointerEvent) => void) {
  let press: PointerEvent | undefined
  element('canvas').addEventListener('pointerdown', (event) => {
    press = event
  })
  element('canvas').addEventListener('pointerup', (event) => {
    // Counts as a tap only when lifted near the press: 10 across and 10 down is 14.1 pixels,
    // already a drag.
    if (!press || Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > TAP_TOLERANCE)
      return
    press = undefined
    tap(event)
  })
}

export function bookViewer(stage: BookStage, query: PlazaBookQuery, state: BookMotion) {
  // The picture is kept so that a change of mode can repaint without loading it again.
  const artState: { img?: HTMLImageElement; mode: BookMode } = { mode: query.mode }
  let nearMode = query.near
  let isRunning = false
  let frame = 0

  const close = () => postToHost({ type: 'book3d-close' })
  const updateHud = () => query.embed || setText('status', statusLine(state.p, artState.mode === 'blank'))
  const syncControls = () =>
    syncHint({
      isOpen: isOpen(state),
      isNear: nearMode,
      isTurning: Boolean(state.anim),
      isEmbedded: query.embed,
    })

  function redraw() {
    // At most one frame is pending, however many callers ask. Before `start` and after `stop`
    // requests are ignored.
    if (isRunning) frame ||= requestAnimationFrame(update)
  }

  function update() {
    // Cleared first, or the `redraw` at the end would take this frame for one still pending and
    // the motion would stop.
    frame = 0
    if (advance(state, performance.now())) {
      syncControls()
      // In a frame, a book that has finished closing also closes the frame, after a short pause on
      // the closed cover.
      if (query.embed && state.p < 0.01) setTimeout(close, CLOSE_MESSAGE_MS)
    }
    updateHud()
    stage.draw(nearMode)
    // Goes on after the turn has ended until the camera has caught up, then rests until something
    // calls `redraw`.
    if (isMoving(state)) redraw()
  }

  function refresh() {
    labelMainButton(isOpen(state))
    syncControls()
    updateHud()
    redraw()
  }

  function setOpen(open: boolean) {
    // Nothing is refreshed when the book is already where it should be.
    if (startTurn(state, open, performance.now())) refresh()
  }

  function setMode(mode: BookMode) {
    artState.mode = mode
    stage.applyTextures(mode, artState.img, query.story, query.edit)
    markMode(mode)
    refresh()
  }

  function setP(opening: number) {
    // Drops a running turn, which would overwrite the opening on the next frame, and moves the
    // camera along so that it doesn't trail.
    Object.assign(state, { p: opening, camP: opening, anim: undefined })
    refresh()
  }

  function toggleNear() {
    nearMode = !nearMode
    refresh()
  }

  // In a frame, the button on a closed or closing book leaves at once. On an open one it starts
  // the closing, and `update` sends the message at the end.
  onTap('main', () => (query.embed && !isOpen(state) ? close() : setOpen(!isOpen(state))))
  onTap('near', toggleNear)
  onTap('slow', () => {
    toggleSlow(state, performance.now())
    setText('slow', state.slow ? '0.3× 慢放中' : '0.3× 慢放')
  })
  onTap('story', () => setMode('story'))
  onTap('blank', () => setMode('blank'))
  onTap('write', () => {
    setMode('story')
    toast('已经写进去了：合上就是这本书的封面')
  })
  onCanvasTap((event) => {
    if (!stage.isBookAt(event)) return
    if (isOpen(state)) toggleNear()
    else setOpen(true)
  })
  // The stage adapts to a new size only while drawing, so a change of size has to ask for a frame.
  new ResizeObserver(redraw).observe(element('stage'))
  // A restored context comes back empty, and a resting book would not be drawn again by itself.
  element('canvas').addEventListener('webglcontextrestored', redraw)

  return {
    remote: {
      setOpen,
      setMode,
      setP,
      // A getter, so that the remote reads the current opening and not the one at the time of
      // building.
      get p() {
        return state.p
      },
    },
    /** Once the picture has loaded, or failed to. */
    start(picture?: HTMLImageElement) {
      artState.img = picture
      // Has to precede `setMode`, whose `redraw` would otherwise be ignored.
      isRunning = true
      setMode(artState.mode)
      if (query.autoopen && !query.open) setTimeout(() => setOpen(true), AUTO_OPEN_MS)
    },
    stop() {
      // Keeps a late timer or observer from asking for a frame on a stage that has been disposed
      // of.
      isRunning = false
      cancelAnimationFrame(frame)
      stage.dispose()
    },
  }
}
