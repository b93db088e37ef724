/*
 * Loads earlier history in pages of 40, using the stamp of the first message shown as the limit
 * for the next request. `reachTop` holds requests back for 700 ms after the last answer, while
 * `resetPaging` drops a request under way and lets paging start afresh.
 */
import { skillMessagesOf } from '../../../contract/chat/chat.ts'
import { useLatest } from '../../kit/useLatest.ts'
import { at, once, queryOf } from '../../shell/requests/requestTable.ts'
import { entryOf } from '../entries.ts'
import type { ChatState } from '../useChatState.ts'

const PAGE = 40
const REST_MS = 700

const getPage = once((slug: string, before: string) => [
  'GET',
  at`/api/chat/${slug}/history` + queryOf({ before, limit: PAGE }),
])

/** Fetches what was said before, page by page, when the reader comes to the beginning of the list. */
export function useOlderMessages(chat: ChatState) {
  let isLoading = false
  let hasMore = true
  let restUntil = 0
  const latest = useLatest()

  function resetPaging() {
    latest.cancel()
    isLoading = false
    hasMore = true
  }

  async function loadOlderMessages() {
    const before = chat.messages.value[0]?.ts
    if (isLoading || !hasMore || !chat.slug) return
    if (before === undefined) {
      hasMore = false
      return
    }
    const isLatest = latest.begin()
    isLoading = true
    const page = skillMessagesOf(await getPage(chat.slug, String(before)).catch(() => undefined))
    // After a reset the flags belong to the new round, so an outdated answer leaves them alone.
    if (!isLatest()) return
    isLoading = false
    restUntil = Date.now() + REST_MS
    if (!page) return // Reaching the top again asks again
    const known = new Set(chat.messages.value.map(({ ts }) => String(ts)))
    const older = page.filter(({ ts }) => ts !== undefined && !known.has(String(ts)))
    if (older.length) chat.prepend(older.map((message) => entryOf(message)))
    // A full page of known messages also ends the paging, since `before` would stay the same and
    // bring the same page again.
    hasMore = older.length > 0 && page.length >= PAGE
  }

  function reachTop() {
    if (Date.now() >= restUntil) void loadOlderMessages()
  }

  return { loadOlderMessages, reachTop, resetPaging }
}
