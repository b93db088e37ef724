import { nextTick, onScopeDispose, shallowRef } from 'vue'
import type { Messages } from './useMessages.ts'

/** So close to the end the reader counts as being there. */
const NEAR_END = 80
/** Rows are drawn ahead of the reader by this many heights of the list. */
const AHEAD = 1.5

/** Where the reader is in the list, and keeping the newest entry in view for who is at its end. */
export function useChatScroll(list: Messages) {
  /** The scrolling element; the message list puts it here while it is drawn. */
  const scroller = shallowRef<HTMLElement | null>(null)
  let frame = 0

  function toEnd() {
    const element = scroller.value
    if (element) element.scrollTop = element.scrollHeight
  }

  /** Brings the end of the list into view, unless the reader has scrolled away from it. */
  function scrollToLatest(force = false) {
    if (!force && !list.isNearEnd.value) return
    list.isNearEnd.value = true
    list.showLatest()
    void nextTick().then(toEnd)
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(toEnd)
  }

  /** Answers how far the reader is from the beginning of what the screen holds; undefined while rows are left to draw. */
  function followReader(): number | undefined {
    const element = scroller.value
    if (!element) return
    const { scrollTop, scrollHeight, clientHeight } = element
    const below = scrollHeight - scrollTop - clientHeight
    const { from, to } = list.stretch.value
    const hasNewer = to < list.messages.value.length
    list.isNearEnd.value = !hasNewer && below < NEAR_END
    if (hasNewer && below < clientHeight * AHEAD) list.showNewer()
    else if (from > 0 && scrollTop < clientHeight * AHEAD) list.showOlder()
    return from > 0 ? undefined : scrollTop
  }

  onScopeDispose(() => cancelAnimationFrame(frame))
  return { scroller, scrollToLatest, followReader }
}
