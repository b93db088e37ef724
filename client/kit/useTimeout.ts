import { onScopeDispose } from 'vue'

/**
 * A timer that is cleared on unmount. Starting it again replaces the pending call; after unmount it can't be started.
 */
export function useTimeout() {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isEnded = false
  const stop = () => clearTimeout(timer)

  function start(ms: number, step: () => unknown) {
    stop()
    if (!isEnded) timer = setTimeout(step, ms)
  }

  onScopeDispose(() => {
    isEnded = true
    stop()
  })
  return { start, stop }
}
