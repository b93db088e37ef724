import { onScopeDispose, ref } from 'vue'

const FADE_SECONDS = 30

/** Counts down whether or not music plays, and calls `onEnd` at zero. */
export function useSleepTimer(onEnd: () => void) {
  /** 0 while no timer runs. */
  const minutes = ref(0)
  const remaining = ref(0)
  let countdown: ReturnType<typeof setInterval> | undefined

  function set(chosen: number) {
    clearInterval(countdown)
    minutes.value = chosen
    remaining.value = chosen * 60
    if (chosen === 0) return
    // By the clock, since a phone slows timers down while its screen is off
    const end = Date.now() + chosen * 60_000
    countdown = setInterval(() => {
      remaining.value = Math.round((end - Date.now()) / 1000)
      if (remaining.value > 0) return
      set(0)
      onEnd()
    }, 1000)
  }

  /** The volume during the last seconds; undefined at any other time. */
  const fadedVolume = () =>
    remaining.value > 0 && remaining.value <= FADE_SECONDS ? remaining.value / FADE_SECONDS : undefined

  onScopeDispose(() => clearInterval(countdown))
  return { minutes, remaining, set, fadedVolume }
}
