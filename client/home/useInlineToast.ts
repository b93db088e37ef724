import { ref } from 'vue'
import { useTimeout } from '../kit/useTimeout.ts'

/** A line that a screen shows by itself for `ms`. A new one replaces it and starts the time again. */
export function useInlineToast(ms: number) {
  const toast = ref('')
  const timer = useTimeout()

  function say(text: string) {
    toast.value = text
    timer.start(ms, () => {
      toast.value = ''
    })
  }
  return { toast, say }
}
