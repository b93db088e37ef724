/*
 * Follows one finger from `touchstart` to `touchend` and derives the screen's transform and
 * transition from `shift` and `isDragging`. If `isLeaving` accepts the pull, the screen slides out
 * by its own width and `leave` runs when the slide is over. Once `timer` is set the screen is on
 * its way out, and new touches are ignored.
 */
import { computed, onScopeDispose, ref } from 'vue'
import { isFromEdge, isLeaving, screenShift } from './gestures.ts'

const SLIDE_MS = 240

interface Options {
  element: () => HTMLElement | null
  isOff: () => boolean
  leave: () => void
}

/** Lets the user pull the screen away from its left edge. `slideOut` does the same without a finger. */
export function useEdgeSwipe({ element, isOff, leave }: Options) {
  const shift = ref(0)
  const isDragging = ref(false)
  let start: { x: number; y: number; edge: number; width: number; at: number } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  const reset = () => {
    start = undefined
    isDragging.value = false
    // `touchend` resets right after `slideOut`; setting 0 then would pull the leaving screen back.
    if (!timer) shift.value = 0
  }

  function slideOut() {
    if (timer) return
    // Turns the transition on again, so the screen glides from the finger's last position instead
    // of jumping.
    isDragging.value = false
    shift.value = element()?.clientWidth ?? 0
    timer = setTimeout(leave, SLIDE_MS)
  }
  onScopeDispose(() => clearTimeout(timer))

  const handlers = {
    touchstart({ touches, target }: TouchEvent) {
      const [touch] = touches
      const isOnControl = target instanceof Element && target.closest('button, input, textarea, select, a')
      if (!touch || touches.length > 1 || timer || isOff() || isOnControl) return
      const { left = 0, width = 0 } = element()?.getBoundingClientRect() ?? {}
      const { clientX: x, clientY: y } = touch
      start = { x, y, edge: x - left, width, at: Date.now() }
    },
    touchmove(event: TouchEvent) {
      const [touch] = event.touches
      if (!start || !touch) return
      const dx = touch.clientX - start.x
      // Once recognised, the pull stays a drag even if the finger then wanders up or down.
      isDragging.value ||= isFromEdge(start.edge, dx, touch.clientY - start.y)
      if (!isDragging.value) return
      shift.value = screenShift(dx, start.width)
      if (shift.value > 0 && event.cancelable) event.preventDefault()
    },
    touchend() {
      if (start && isDragging.value && isLeaving(shift.value, Date.now() - start.at)) slideOut()
      reset()
    },
    touchcancel: reset,
  }

  const style = computed(() => ({
    transform: shift.value ? `translate3d(${shift.value}px, 0, 0)` : undefined,
    transition: isDragging.value ? 'none' : `transform ${SLIDE_MS}ms cubic-bezier(0.22, 0.61, 0.36, 1)`,
  }))
  return { handlers, style, slideOut }
}
