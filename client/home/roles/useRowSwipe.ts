import { computed, ref } from 'vue'
import { isSideways, rowShift, type Side, sideSwiped } from './gestures.ts'

/** Moves the front of a row with the finger. `swiped` hears of each sideways gesture, also of one too short to count. */
export function useRowSwipe(isRevealed: () => boolean, swiped: (side: Side | undefined) => void) {
  const dx = ref<number>()
  let start: { x: number; y: number } | undefined

  const drop = () => {
    start = undefined
    dx.value = undefined
  }

  const handlers = {
    pointerdown({ button, clientX: x, clientY: y }: PointerEvent) {
      if (button === 0) start = { x, y }
    },
    pointermove(event: PointerEvent) {
      if (!start) return
      const across = event.clientX - start.x
      if (dx.value === undefined) {
        if (!isSideways(across, event.clientY - start.y)) return
        const row = event.currentTarget as HTMLElement
        row.setPointerCapture(event.pointerId) // A mouse that leaves the row is still followed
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
      if (moved !== undefined) swiped(sideSwiped(moved))
    },
    pointercancel: drop,
  }

  const style = computed(() => {
    const shift = rowShift(isRevealed(), dx.value)
    return {
      transform: shift ? `translate3d(${shift}px, 0, 0)` : undefined,
      transition: dx.value === undefined ? undefined : 'none',
    }
  })
  return { handlers, style }
}
