import { onActivated, onDeactivated, onMounted, onScopeDispose } from 'vue'

/** Calls `step` every `ms` while the screen is shown; pauses while a kept-alive screen is deactivated. */
export function useEvery(ms: number, step: () => void) {
  let timer: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(timer)
  const start = () => {
    stop()
    timer = setInterval(step, ms)
  }
  onMounted(start)
  onActivated(start)
  onDeactivated(stop)
  onScopeDispose(stop)
}
