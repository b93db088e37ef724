import { onScopeDispose } from 'vue'

/** One timer that ends with its screen. Starting it again replaces the waiting step; after the end it starts no more. */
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
