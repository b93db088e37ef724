import { computed, getCurrentInstance, onActivated, onDeactivated, onMounted, shallowRef } from 'vue'
import { localDate } from '../../kit/time.ts'
import { useTimeout } from '../../kit/useTimeout.ts'

/**
 * Calls `step` after each `ms` while the widget is shown, and catches up on a missed step when it is shown again.
 * `isAligned` steps on full multiples of `ms`, so that all clocks of a page are redrawn in one frame.
 */
export function useRepeat(ms: number, step: () => unknown, { isAligned = false } = {}) {
  const timer = useTimeout()
  const instance = getCurrentInstance()
  const nextDue = () => Date.now() + ms - (isAligned ? Date.now() % ms : 0)
  let due = nextDue()

  function run() {
    due = nextDue()
    step()
    wait()
  }
  function wait() {
    timer.start(Math.min(ms, due - Date.now()), run)
  }
  function resume() {
    // A widget placed from another screen mounts while the home screen is hidden
    for (let owner = instance; owner; owner = owner.parent) if (owner.isDeactivated) return
    if (Date.now() >= due) run()
    else wait()
  }
  onMounted(resume)
  onActivated(resume)
  onDeactivated(timer.stop)
}

/** The time, renewed every second. */
export function useNow() {
  const now = shallowRef(new Date())
  useRepeat(
    1000,
    () => {
      now.value = new Date()
    },
    { isAligned: true },
  )
  return now
}

/** The local date as YYYY-MM-DD. It changes at midnight only, so nothing is redrawn in between. */
export function useToday() {
  const now = useNow()
  return computed(() => localDate(now.value))
}
