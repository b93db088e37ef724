import { onScopeDispose, ref } from 'vue'
import type { Launcher } from './useLauncher.ts'

const TURN_PX = 50
/** Less is a tap or the beginning of a scroll. */
const PULL_PX = 10
const NO_TAP_MS = 100

/** The row of pages follows a finger or mouse sideways and turns to the next page when it went far enough. */
export function usePageSwipe({ turnTo, pageIndex, pages }: Launcher, isBusy: () => boolean) {
  /** How far the row is pulled, in pixels. */
  const pull = ref(0)
  let start: { id: number; x: number; y: number } | undefined
  let endedAt = Number.NEGATIVE_INFINITY

  function end() {
    start = undefined
    pull.value = 0
    window.removeEventListener('pointermove', move)
    window.removeEventListener('pointerup', release)
    window.removeEventListener('pointercancel', end)
  }

  function move({ pointerId, clientX, clientY }: PointerEvent) {
    if (pointerId !== start?.id) return
    if (isBusy()) return end()
    const dx = clientX - start.x
    if (pull.value === 0 && (Math.abs(dx) < PULL_PX || Math.abs(dx) < Math.abs(clientY - start.y))) return
    const isAtEnd = dx > 0 ? pageIndex.value === 0 : pageIndex.value === pages.value.length - 1
    pull.value = isAtEnd ? dx / 4 : dx
  }

  function release({ pointerId, clientX, clientY }: PointerEvent) {
    if (pointerId !== start?.id) return
    const dx = clientX - start.x
    const isSwipe = Math.abs(dx) > TURN_PX && Math.abs(dx) > Math.abs(clientY - start.y)
    if (pull.value !== 0) endedAt = performance.now()
    end()
    if (!isSwipe || isBusy()) return
    const next = pageIndex.value + (dx < 0 ? 1 : -1)
    if (next >= 0 && next < pages.value.length) turnTo(next)
  }
  onScopeDispose(end)

  return {
    pull,
    /** True right after a swipe: the click that follows is its end. */
    isNoTap: () => performance.now() - endedAt < NO_TAP_MS,
    /** Without this a fast swipe starts a browser fling, and the next tap only stops the fling. */
    preventFling(event: TouchEvent) {
      if (pull.value !== 0 && event.cancelable) event.preventDefault()
    },
    begin({ pointerId, isPrimary, button, clientX, clientY }: PointerEvent) {
      if (!isPrimary || button !== 0 || isBusy()) return
      end()
      start = { id: pointerId, x: clientX, y: clientY }
      window.addEventListener('pointermove', move)
      window.addEventListener('pointerup', release)
      window.addEventListener('pointercancel', end)
    },
  }
}
