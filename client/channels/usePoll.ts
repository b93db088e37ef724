import { onScopeDispose } from 'vue'

/**
 * A request that is repeated until it is stopped or the page is left. Failures are ignored, and so are answers that
 * come after the stop.
 */
export function usePoll(ms: number) {
  let timer: ReturnType<typeof setInterval> | undefined
  let run = 0
  let isEnded = false

  function stop() {
    clearInterval(timer)
    run++
  }

  /** Replaces a running poll. Gives a function that asks at once. */
  function start<Answer>(ask: () => Promise<Answer>, take: (answer: Answer) => unknown) {
    stop()
    const own = run
    async function tick() {
      const answer = await ask().catch(() => undefined)
      if (answer !== undefined && own === run) await take(answer)
    }
    if (!isEnded) timer = setInterval(tick, ms)
    return tick
  }

  onScopeDispose(() => {
    isEnded = true
    stop()
  })
  return { start, stop }
}
