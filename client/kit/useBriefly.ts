import { shallowRef } from 'vue'
import { useTimeout } from './useTimeout.ts'

/**
 * A value that shows for `ms` and then goes back to `usual`, such as a hint or a highlight, and the function that shows
 * one. A new value replaces the last and starts the time again.
 */
export function useBriefly<Value>(usual: Value, ms: number) {
  const shown = shallowRef(usual)
  const timer = useTimeout()

  function show(value: Value) {
    shown.value = value
    timer.start(ms, () => {
      shown.value = usual
    })
  }
  return [shown, show] as const
}
