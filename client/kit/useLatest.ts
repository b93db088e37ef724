import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Lets the latest request win. `begin()` starts one and makes the earlier ones stale; unmounting makes all stale. Also
 * works outside a component, e.g. in a store.
 */
export function useLatest() {
  let round = 0
  let isEnded = false

  function cancel() {
    round++
  }

  /** Returns a function that is true while this request is the latest. */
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
