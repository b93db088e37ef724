import { shallowRef, watch } from 'vue'
import { prefersReducedMotion } from '../../kit/reducedMotion.ts'
import { useTimeout } from '../../kit/useTimeout.ts'

const FADE_MS = 200
const STEPS = 3
const STEP_MS = FADE_MS / STEPS

/**
 * The fade step (0 to 2) of each character that a growing text has just gained, newest first. The steps advance when
 * the next character is drawn anyway: a CSS animation on each character would repaint the transcript in every frame.
 */
export function useFadeIn(text: () => string) {
  const steps = shallowRef<number[]>([])
  const pause = useTimeout()
  const isStill = prefersReducedMotion()
  let arrivals: number[] = []

  function advance() {
    const now = performance.now()
    arrivals = arrivals.filter((at) => now - at < FADE_MS)
    steps.value = arrivals.map((at) => Math.floor((now - at) / STEP_MS))
    if (arrivals.length > 0) pause.start(STEP_MS, advance)
  }

  watch(
    text,
    (grown) => {
      // A line break draws no character
      if (isStill || !grown || grown.endsWith('\n')) return
      arrivals.unshift(performance.now())
      advance()
    },
    { immediate: true },
  )
  return steps
}
