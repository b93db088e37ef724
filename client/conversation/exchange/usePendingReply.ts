import { onScopeDispose, watch } from 'vue'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { at, checked, queryOf } from '../../shell/requests/requestTable.ts'
import { entryOf } from '../entries.ts'
import type { ChatState } from '../useChatState.ts'
import { withInPlace } from './history.ts'
import { liftImageMarkup, splitImageMessages } from './replyText.ts'
import { settle, unsettled } from './unsent.ts'
import type { Replies } from './useReplies.ts'

const ASK_EVERY_MS = 2000

/**
 * The words written so far; empty when nothing is being written. An error status must not read as "finished". `unsent`:
 * the ids of messages that this device offers again if their reply fails, so that the service needn't keep them.
 */
const readPending = checked(
  (reply) => textOf(recordOf(reply).content),
  (slug: string, unsent: string) => ['GET', at`/api/chat/${slug}/pending` + queryOf({ unsent })],
  { timeout: 25_000, retries: 0 },
)

/** Follows a reply that the service is still writing, such as one to a message of an earlier visit. */
export function usePendingReply(chat: ChatState, replies: Replies) {
  let timer: ReturnType<typeof setTimeout> | undefined
  /** Incremented at every start, so that responses to an earlier poll are dropped. */
  let round = 0

  function stop() {
    round++
    clearTimeout(timer)
    chat.isWriting.value = false
  }

  async function follow(own: number): Promise<void> {
    const kept = unsettled(chat.slug, chat.messages.value)
    const text = await readPending(chat.slug, kept.map(({ client_msg_id }) => client_msg_id).join())
    if (own !== round) return
    if (!text) return finish(own, kept.length > 0)
    chat.pendingText.value = text
    chat.isWriting.value = true
    chat.scrollToLatest()
    timer = setTimeout(() => void ask(own), ASK_EVERY_MS)
  }

  async function ask(own: number) {
    try {
      await follow(own)
    } catch (failure) {
      console.error('[chat] pending', failure)
      if (own === round) stop() // What is shown of the reply stays
    }
  }

  /** The finished reply takes the place of the bubble that showed it growing. */
  async function finish(own: number, hasUnsettled: boolean) {
    const history = chat.pendingText.value || hasUnsettled ? await replies.readHistory() : undefined
    if (own !== round) return
    stop()
    chat.pendingText.value = ''
    if (!history) return
    chat.replace(settle(chat.slug, chat.messages.value, history))
    const fresh = splitImageMessages(replies.unseenReplies(history).map(liftImageMarkup)).map(entryOf)
    chat.replace(fresh.reduce(withInPlace, chat.messages.value)) // More may have been said since
    for (const reply of fresh) chat.joined.readNewReply?.(reply)
    chat.scrollToLatest()
  }

  /** One poll for each screen: a new load restarts it. */
  async function pollPendingReply() {
    stop()
    if (!chat.sendsInFlight.value) await ask(round) // During a send, the reply comes with the send's own response
  }

  // A poll may have failed, or been left out during the send: an answered message would one day be offered again
  watch(chat.sendsInFlight, (count) => {
    if (!count && unsettled(chat.slug, chat.messages.value).length) void pollPendingReply()
  })

  onScopeDispose(stop)
  return { pollPendingReply }
}
