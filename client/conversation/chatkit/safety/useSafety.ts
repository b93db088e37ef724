/*
 * Holds the safety notice on show and counts down the block that comes with it. Showing a notice
 * first closes the last one, then starts the delayed comfort and a tick each second. The tick that
 * reaches zero closes the notice.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import type { SafetyIntervention } from '../../../../contract/chat/chat.ts'
import { useTimeout } from '../../../kit/useTimeout.ts'

const COMFORT_AFTER_MS = 150

/** The intervention on show, and how long a block of the chat still lasts. `comfort` speaks its `ai_reply`. */
export function useSafety(comfort?: (text: string) => void) {
  const comforting = useTimeout()
  const cvSafetyIntervention = shallowRef<SafetyIntervention>()
  const safetySecondsLeft = ref(0)
  const safetyPercentLeft = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  function closeSafetyOverlay() {
    clearInterval(timer)
    comforting.stop()
    cvSafetyIntervention.value = undefined
    safetySecondsLeft.value = 0
  }

  function count({ expires_at, ban_duration }: SafetyIntervention) {
    // `expires_at` is in seconds. Rounding up keeps a started second on show, so zero means that
    // the block is really over.
    const left = Math.max(0, Math.ceil(expires_at - Date.now() / 1000))
    safetySecondsLeft.value = left
    // A duration of zero would divide by zero, and a clock that runs behind could give more than
    // 100.
    safetyPercentLeft.value = ban_duration > 0 ? Math.min(100, Math.round((left / ban_duration) * 100)) : 0
    return left
  }

  function showSafety(intervention: SafetyIntervention) {
    closeSafetyOverlay()
    cvSafetyIntervention.value = intervention
    const { level, ai_reply } = intervention
    if (ai_reply && level !== 'low') comforting.start(COMFORT_AFTER_MS, () => comfort?.(ai_reply))
    // Without an end time the notice stays until it is closed or replaced.
    if (intervention.expires_at <= 0) return
    count(intervention)
    timer = setInterval(() => {
      if (count(intervention) === 0) closeSafetyOverlay()
    }, 1000)
  }

  onScopeDispose(() => clearInterval(timer))
  return { cvSafetyIntervention, safetySecondsLeft, safetyPercentLeft, showSafety, closeSafetyOverlay }
}
