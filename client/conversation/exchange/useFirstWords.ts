/*
 * Lets the character speak first, on two separate paths. One asks the service for a greeting when
 * the last message is old enough and hands it to `replies.takeGreeting`. The other asks every
 * minute whether a proactive message was fired, reloads the list if so and offers the new entries
 * to be read aloud. Both give up once the chat has been left.
 */
import { onMounted, onScopeDispose } from 'vue'
import { chatTsToMillis } from '../../../contract/chat/chat.ts'
import { useEvery } from '../../kit/useEvery.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { slow } from '../../shell/requests/requestTable.ts'
import { send } from '../../shell/requests/send.ts'
import { isBlocked } from '../../shell/stores/blockedCharacters.ts'
import type { ChatState } from '../useChatState.ts'
import type { Replies } from './useReplies.ts'

const QUIET_MS = 6 * 3_600_000
const GREET_AGAIN_MS = 300_000
const FIRST_CHECK_MS = 4000
const CHECK_EVERY_MS = 60_000
const CONTEXT = 8

/** Messages that the character sends first: a greeting after a quiet period, and proactive messages. */
export function useFirstWords(chat: ChatState, replies: Replies, reload: () => Promise<void>) {
  const openedAt = Date.now()
  let greetedAt = 0
  let isChecking = false

  function isQuiet() {
    // Entries whose stamp yields no time are passed over, and a chat without a dated message
    // counts as quiet. With a last message at 08:00, a greeting is due from 14:00.
    const last = chat.messages.value.findLast(({ ts }) => chatTsToMillis(ts) > 0)
    return !last || Date.now() - chatTsToMillis(last.ts) >= QUIET_MS
  }

  async function readGreeting(): Promise<string> {
    const context = chat.messages.value.slice(-CONTEXT).map(({ role, content }) => ({ role, content }))
    const response = await send(
      ['makes', 'POST', '/api/agent/context-greeting', { slug: chat.slug, context }],
      {
        ...slow,
        retries: 0,
      },
    )
    const { msg } = (await response.json()) as { msg?: unknown }
    return response.status === 200 && typeof msg === 'string' ? msg.trim() : ''
  }

  async function requestContextGreeting() {
    if (!chat.slug || chat.isLeft() || Date.now() - greetedAt < GREET_AGAIN_MS || !isQuiet()) return
    if (isBlocked(chat.slug)) return
    // Set before the request, so a call made meanwhile is turned away and a failed request also
    // waits five minutes.
    greetedAt = Date.now()
    const content = await readGreeting().catch(() => '') // A greeting is optional
    if (!content || chat.isLeft()) return
    await replies.takeGreeting(content, greetedAt)
  }

  async function checkFollowup() {
    // The timers and the returned function can both start a check; a second one during the first
    // is dropped.
    if (isChecking || !chat.slug || chat.isUnknownCharacter.value || isBlocked(chat.slug)) return
    isChecking = true
    try {
      const answer = await apiClient.getFollowup<{ fired?: boolean } | null>(chat.slug)
      if (!answer?.fired || chat.isLeft()) return
      console.info('[chat] followup', answer)
      // Entries are compared as objects, so one that the reload rebuilt counts as new; `openedAt`
      // still keeps messages from before this visit silent.
      const before = new Set(chat.messages.value)
      await reload()
      for (const entry of chat.messages.value) {
        if (document.hidden) break // What nobody has asked for is read aloud, and paid, only to a user who is there
        if (!before.has(entry) && chatTsToMillis(entry.ts) > openedAt) chat.joined.readNewReply?.(entry)
      }
      chat.scrollToLatest(true)
    } catch {
      // Asked again in a minute
    } finally {
      isChecking = false
    }
  }

  let first: ReturnType<typeof setTimeout> | undefined
  onMounted(() => {
    first = setTimeout(() => void checkFollowup(), FIRST_CHECK_MS)
  })
  onScopeDispose(() => clearTimeout(first))
  useEvery(CHECK_EVERY_MS, () => void checkFollowup())
  return { requestContextGreeting, checkFollowup }
}
