import { computed, ref, shallowRef } from 'vue'
import { useEvery } from '../kit/useEvery.ts'
import { ChatRows } from './chatRows.ts'
import type { ChatEntry } from './entries.ts'
import { followedStretch, lastStretch, newerStretch, olderStretch } from './stretch.ts'

/** All messages of the open conversation, and the stretch of them that is drawn. */
export function useMessages() {
  const messages = shallowRef<ChatEntry[]>([])
  const stretch = shallowRef(lastStretch(0))
  /** The reader is at the end of the list, so that it follows new entries. */
  const isNearEnd = ref(true)

  const rows = new ChatRows()
  /** What was said today is of yesterday after midnight, also in a chat that stays open. */
  const today = ref(new Date().toDateString())
  useEvery(60_000, () => {
    today.value = new Date().toDateString()
  })
  const drawnRows = computed(() =>
    rows.of(messages.value, today.value).slice(stretch.value.from, stretch.value.to),
  )

  return {
    messages,
    stretch,
    isNearEnd,
    drawnRows,

    append(...added: ChatEntry[]) {
      const before = messages.value.length
      messages.value = [...messages.value, ...added]
      stretch.value = followedStretch(stretch.value, before, messages.value.length, isNearEnd.value)
    },
    prepend(older: ChatEntry[]) {
      const { from, to } = stretch.value
      messages.value = [...older, ...messages.value]
      stretch.value = olderStretch({ from: from + older.length, to: to + older.length })
    },
    remove(...gone: ChatEntry[]) {
      const left = (part: ChatEntry[]) => part.filter((entry) => !gone.includes(entry))
      const { from, to } = stretch.value
      const all = messages.value
      stretch.value = { from: left(all.slice(0, from)).length, to: left(all.slice(0, to)).length }
      messages.value = left(all)
    },
    replace(list: ChatEntry[]) {
      messages.value = list
      stretch.value = lastStretch(list.length)
    },

    showOlder() {
      if (stretch.value.from > 0) stretch.value = olderStretch(stretch.value)
    },
    showNewer() {
      if (stretch.value.to < messages.value.length)
        stretch.value = newerStretch(stretch.value, messages.value.length)
    },
    showLatest() {
      if (stretch.value.to < messages.value.length) stretch.value = lastStretch(messages.value.length)
    },
  }
}

export type Messages = ReturnType<typeof useMessages>
