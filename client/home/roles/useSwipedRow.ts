import { ref } from 'vue'
import type { Side } from './gestures.ts'

const BLOCKED_MS = 280

/** Which row has its buttons uncovered. The tap that ends a swipe opens nothing. */
export function useSwipedRow() {
  const revealed = ref('')
  let blockedUntil = 0

  function swipe(key: string, side: Side | undefined) {
    if (side === 'left') revealed.value = key
    if (side === 'right' && revealed.value === key) revealed.value = ''
    blockedUntil = Date.now() + BLOCKED_MS
  }

  /** True when the tap was meant for the row itself; else it only covers the buttons again. */
  function isMeant() {
    if (Date.now() < blockedUntil) return false
    const wasRevealed = revealed.value !== ''
    revealed.value = ''
    return !wasRevealed
  }

  return { revealed, swipe, isMeant }
}
