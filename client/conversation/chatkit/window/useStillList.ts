import { onBeforeUpdate, onMounted, onScopeDispose, onUpdated, type Ref } from 'vue'
import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import type { MessageWindowState } from './useMessageWindow.ts'

const GLIDE = { duration: 250, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' }

/**
 * Keeps the scroll position steady when rows are added or removed above. A reader at the end stays there, and what is
 * new rises softly. `content` is all that scrolls, `messages` the element that holds the message rows.
 */
export function useStillList(
  { scroller, isNearEnd, toEnd, fillView }: Omit<MessageWindowState<object>, 'rows'>,
  content: Readonly<Ref<HTMLElement | null>>,
  messages: Readonly<Ref<HTMLElement | null>>,
) {
  let marks: { row: Element; top: number }[] = []

  /** A few, since a divider or a deleted message may be gone after the update. */
  function rowsInView(): Element[] {
    const all = Array.from(messages.value?.children ?? [])
    if (isNearEnd.value) return all.slice(-1)
    const edge = scroller.value?.getBoundingClientRect().top ?? 0
    const first = all.findIndex((row) => row.getBoundingClientRect().bottom > edge)
    return first < 0 ? all.slice(-1) : all.slice(first, first + 3)
  }

  onBeforeUpdate(() => {
    marks = rowsInView().map((row) => ({ row, top: row.getBoundingClientRect().top }))
  })

  onUpdated(() => {
    const element = scroller.value
    const held = marks.find(({ row }) => row.isConnected)
    if (!element || !held) return
    if (isNearEnd.value) toEnd()
    const moved = held.row.getBoundingClientRect().top - held.top
    if (!isNearEnd.value) element.scrollTop += moved
    else if (moved < 0 && -moved < element.clientHeight && !prefersReducedMotion()) {
      content.value?.animate([{ transform: `translateY(${-moved}px)` }, { transform: 'none' }], GLIDE)
    }
  })

  // Sizes change when pictures load, the keyboard opens or the text box grows
  const observer = new ResizeObserver(() => {
    if (isNearEnd.value) toEnd()
    requestAnimationFrame(fillView) // A size must not change while sizes are being reported
  })
  onMounted(() => {
    if (scroller.value) observer.observe(scroller.value)
    if (content.value) observer.observe(content.value)
  })
  onScopeDispose(() => observer.disconnect())
}
