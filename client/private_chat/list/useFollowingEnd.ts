import { onMounted, onScopeDispose, watch } from 'vue'
import { useTimeout } from '../../kit/useTimeout.ts'
import type { ChatState } from '../useChatState.ts'

/** Fonts and pictures move the end of the list for a while after the first draw. */
const SETTLING_MS = [300, 800]

/**
 * Brings the end of the list into view at the opening, and whenever something is said here. What changes from another
 * device leaves a reader further up alone.
 */
export function useFollowingEnd({ history, pendingText, failureText, view, scrollToEnd }: ChatState) {
  const settling = SETTLING_MS.map((ms) => ({ ms, timer: useTimeout() }))
  onMounted(() => {
    scrollToEnd()
    for (const { ms, timer } of settling) timer.start(ms, scrollToEnd)
  })

  onScopeDispose(history.onAppend(scrollToEnd))
  watch(
    () => history.messages.value.length,
    () => view.scrollToLatest(),
  )
  // A list that is at its end stays there by itself
  watch([pendingText, failureText], () => view.isNearEnd.value || scrollToEnd())
}
