/*
 * Tells a tap, a long press and a pinch apart from raw touch events and reports each through a
 * callback. The cells watch one finger and the grid watches two. Both share the hold timer and the
 * time until which clicks are ignored, because a browser may send a click after the finger is
 * lifted.
 */
import { useTimeout } from '../../kit/useTimeout.ts'
import type { AlbumItem } from '../../shell/stores/album.ts'

const HOLD_MS = 450
/** The finger that ends a gesture leaves a tap behind; taps are ignored this long. */
const AFTER_HOLD_MS = 650
const AFTER_PINCH_MS = 400
/**
 * Compared with the current finger distance divided by the one at the start: from 100, it takes
 * more than 125 or less than 80 to change a column.
 */
const SPREAD_RATIO = 1.25
const PINCH_RATIO = 0.8

interface Reactions {
  tap: (photo: AlbumItem) => void
  hold: (photo: AlbumItem) => void
  changeColumns: (by: number) => void
}

function fingerDistance({ touches }: TouchEvent) {
  const [one, other] = [touches[0], touches[1]]
  return one && other ? Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) : 0
}

/** Listeners for the grid and its cells: tap, long press, and a pinch that changes one column at most. */
export function useAlbumGestures({ tap, hold, changeColumns }: Reactions) {
  const holding = useTimeout()
  let pinch: { startDistance: number; hasStepped: boolean } | undefined
  let ignoresTapsUntil = 0

  function ignoreTaps(ms: number) {
    // The later end wins, so the 400 ms after a pinch can't shorten the 650 ms after a hold.
    ignoresTapsUntil = Math.max(ignoresTapsUntil, Date.now() + ms)
  }

  function held(photo: AlbumItem) {
    // If the context menu comes before the timer has run out, the same press would otherwise be
    // reported again.
    holding.stop()
    ignoreTaps(AFTER_HOLD_MS)
    hold(photo)
  }

  const cellListeners = (photo: AlbumItem) => ({
    click: () => Date.now() >= ignoresTapsUntil && tap(photo),
    touchstart: ({ touches }: TouchEvent) =>
      touches.length === 1 && holding.start(HOLD_MS, () => held(photo)),
    touchmove: holding.stop,
    touchend: holding.stop,
    touchcancel: holding.stop,
    contextmenu(event: Event) {
      event.preventDefault()
      held(photo)
    },
  })

  function endPinch(event: TouchEvent) {
    // Lifting one of three fingers leaves two, and the pinch goes on.
    if (!pinch || event.touches.length >= 2) return
    pinch = undefined
    ignoreTaps(AFTER_PINCH_MS)
    if (event.cancelable) event.preventDefault()
  }

  const gridListeners = {
    touchstart(event: TouchEvent) {
      if (event.touches.length !== 2) return
      // The first finger may have started a hold on its cell, which would select a photo in the
      // middle of the pinch.
      holding.stop()
      pinch = { startDistance: fingerDistance(event), hasStepped: false }
    },
    touchmove(event: TouchEvent) {
      if (!pinch || event.touches.length !== 2) return
      // Keeps the browser from scrolling or zooming along with the pinch.
      if (event.cancelable) event.preventDefault()
      const ratio = fingerDistance(event) / pinch.startDistance
      if (pinch.hasStepped || !(ratio > SPREAD_RATIO || ratio < PINCH_RATIO)) return
      pinch.hasStepped = true
      ignoreTaps(AFTER_PINCH_MS)
      // Spreading makes the photos larger, hence one column fewer: 100 to 200 is a ratio of 2 and
      // gives -1.
      changeColumns(ratio > 1 ? -1 : 1)
    },
    touchend: endPinch,
    touchcancel: endPinch,
  }

  return { cellListeners, gridListeners }
}
