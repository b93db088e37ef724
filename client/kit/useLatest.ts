import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Lets the latest request win. `begin()` starts one and outdates those before it; the end of the screen outdates all.
 * Stores may use it outside any screen.
 */
export function useLatest() {
  let round = 0
  let isEnded = false

  function cancel() {
    round++
  }

  /** Answers a check that stays true while this request is the latest. */
  function begin(): () => boolean {
    const own = ++round
    return () => own === round && !isEnded
  }

  if (getCurrentScope()) {
    onScopeDispose(() => {
      isEnded = true
    })
  }
  return { begin, cancel }
}
