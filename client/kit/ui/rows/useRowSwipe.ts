import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { clamp } from '../../numbers.ts'

const DECIDED_PX = 6
const SWIPED_PX = 46
/** The click that ends a swipe arrives within this time and must open nothing. */
const BLOCKED_MS = 280

/** Only one row at a time shows its buttons. */
const revealedRow = shallowRef<symbol>()
let blockedUntil = 0

export const isAnyRowRevealed = () => revealedRow.value !== undefined

export function coverRows() {
  revealedRow.value = undefined
}

/** Moves the front of a row with the finger, to the left by at most `width`. */
export function useRowSwipe(width: () => number) {
  const row = Symbol()
  const isRevealed = computed(() => revealedRow.value === row)
  const dx = ref<number>()
  let start: { x: number; y: number } | undefined

  const reveal = () => {
    if (width() > 0) revealedRow.value = row
  }
  const cover = () => {
    if (isRevealed.value) coverRows()
  }
  const drop = () => {
    start = undefined
    dx.value = undefined
  }
  onScopeDispose(cover)

  const handlers = {
    pointerdown({ button, clientX: x, clientY: y }: PointerEvent) {
      if (button === 0) start = { x, y }
    },
    pointermove(event: PointerEvent) {
      if (!start) return
      const across = event.clientX - start.x
      if (dx.value === undefined) {
        // The row moves only when the finger clearly goes sideways; else the list scrolls
        if (Math.abs(across) <= Math.max(DECIDED_PX, Math.abs(event.clientY - start.y))) return
        const front = event.currentTarget as HTMLElement
        front.setPointerCapture(event.pointerId) // A mouse that leaves the row is still followed
      }
      dx.value = across
    },
    /** Else the browser scrolls on after the swipe and swallows the tap on the buttons that it uncovered. */
    touchmove(event: TouchEvent) {
      if (dx.value !== undefined && event.cancelable) event.preventDefault()
    },
    pointerup() {
      const moved = dx.value
      drop()
      if (moved === undefined) return
      if (moved < -SWIPED_PX) reveal()
      if (moved > SWIPED_PX) cover()
      blockedUntil = Date.now() + BLOCKED_MS
    },
    pointercancel: drop,
  }

  /** True when a tap is meant for the row itself; false when it ends a swipe or only closes an open row. */
  function takeTap() {
    if (Date.now() < blockedUntil) return false
    const wasRevealed = isAnyRowRevealed()
    coverRows()
    return !wasRevealed
  }

  const style = computed(() => {
    const shift = clamp((isRevealed.value ? -width() : 0) + (dx.value ?? 0), -width(), 0)
    return {
      transform: shift ? `translate3d(${shift}px, 0, 0)` : undefined,
      transition: dx.value === undefined ? undefined : 'none',
    }
  })
  return { handlers, style, reveal, takeTap }
}
