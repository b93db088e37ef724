import { onBeforeUpdate, onMounted, onScopeDispose, onUpdated, type Ref } from 'vue'
import type { ChatState } from './useChatState.ts'

const GLIDE = { duration: 250, easing: 'cubic-bezier(0.2, 0.8, 0.2, 1)' }

const wantsMotion = () => !window.matchMedia('(prefers-reduced-motion: reduce)').matches

/**
 * Keeps the list still under the reader's eye, whatever comes or goes above. A reader at the end stays there, and what is
 * new rises softly. `rows` is the element that holds the message rows.
 */
export function useStillList({ scroller, isNearEnd }: ChatState, rows: Ref<HTMLElement | null>) {
  let held: { row: Element; top: number } | undefined

  function rowInView(): Element | undefined {
    const all = Array.from(rows.value?.getElementsByClassName('row') ?? [])
    if (isNearEnd.value) return all.at(-1)
    const edge = scroller.value?.getBoundingClientRect().top ?? 0
    return all.find((row) => row.getBoundingClientRect().bottom > edge)
  }

  const toEnd = (element: HTMLElement) => {
    element.scrollTop = element.scrollHeight
  }

  onBeforeUpdate(() => {
    const row = rowInView()
    held = row && { row, top: row.getBoundingClientRect().top }
  })

  onUpdated(() => {
    const element = scroller.value
    if (!element || !held?.row.isConnected) return
    if (isNearEnd.value) toEnd(element)
    const moved = held.row.getBoundingClientRect().top - held.top
    if (!isNearEnd.value) element.scrollTop += moved
    else if (moved < 0 && -moved < element.clientHeight && wantsMotion()) {
      rows.value?.animate([{ transform: `translateY(${-moved}px)` }, { transform: 'none' }], GLIDE)
    }
  })

  // Pictures that come, the keyboard, a text box that grows
  const observer = new ResizeObserver(() => {
    if (scroller.value && isNearEnd.value) toEnd(scroller.value)
  })
  onMounted(() => {
    if (scroller.value) observer.observe(scroller.value)
    if (rows.value) observer.observe(rows.value)
  })
  onScopeDispose(() => observer.disconnect())
}
