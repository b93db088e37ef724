import { computed, ref, shallowRef } from 'vue'
import { localDate, MINUTE_MS } from '../../kit/time.ts'
import { useEvery } from '../../kit/useEvery.ts'
import { useMessageWindow } from '../chatkit/window/useMessageWindow.ts'
import type { ChatEntry } from '../entries.ts'
import { ChatRows } from './chatRows.ts'

/** All messages of the open conversation, and the view that draws a stretch of them. */
export function useMessages() {
  const messages = shallowRef<ChatEntry[]>([])

  /** Updated every minute, so that "today" labels become "yesterday" at midnight in a chat that stays open. */
  const today = ref(localDate())
  useEvery(MINUTE_MS, () => {
    today.value = localDate()
  })
  const chatRows = new ChatRows()
  const rows = computed(() => chatRows.of(messages.value, today.value))
  const view = useMessageWindow(
    () => rows.value,
    ({ key }) => key,
  )

  function replace(list: ChatEntry[]) {
    messages.value = list
  }

  return {
    messages,
    view,
    scrollToLatest: view.scrollToLatest,
    replace,
    append: (...added: ChatEntry[]) => replace([...messages.value, ...added]),
    prepend: (older: ChatEntry[]) => replace([...older, ...messages.value]),
    remove: (...gone: ChatEntry[]) => replace(messages.value.filter((entry) => !gone.includes(entry))),
  }
}
