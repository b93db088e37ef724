import { reactive, ref } from 'vue'
import { useTimeout } from '../../kit/useTimeout.ts'

/** A line of text that stays, or clears itself after `ms`. */
export function useNote() {
  const text = ref('')
  const timer = useTimeout()

  function show(words: string, ms?: number) {
    text.value = words
    if (ms) timer.start(ms, () => show(''))
    else timer.stop()
  }
  return reactive({ text, show })
}
