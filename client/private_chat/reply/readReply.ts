import { type PrivateChatStreamEvent, privateChatEventOf } from '../../../contract/chat/privateChat.ts'
import { contextTiersOf } from '../../conversation/chatkit/memory/contextTiers.ts'
import {
  countMemoryTip,
  isMemoryTipDone,
  memoryTipVisible,
} from '../../conversation/chatkit/memory/memoryTip.ts'
import { waitForPictures } from '../../conversation/chatkit/window/waitForPictures.ts'
import { readDataLines } from '../../kit/dataLines.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { refreshCredits } from '../../shell/stores/userStore.ts'
import { liftImages, type NewMessage, type PrivateMessage } from '../history/privateMessage.ts'
import { cleanReplyText, takeOwnPictures } from '../replyText.ts'
import type { ChatState } from '../useChatState.ts'
import { foldReply, newReply } from './foldReply.ts'
import type { WatchedRequest } from './postReply.ts'
import { addToAlbum, attachReplyPictures } from './replyPictures.ts'

async function countTip({ chatKey, displayName }: ChatState) {
  if (memoryTipVisible.value || isMemoryTipDone()) return
  const tier = contextTiersOf(await apiClient.getContextTier().catch(() => undefined)).tierOf(
    `agent_${chatKey}`,
  )
  if (tier?.id !== 'pro') countMemoryTip(chatKey, displayName.value)
}

/**
 * Turns the streamed answer to a message into bubbles while it arrives, and notes them in `bubbles`. False when the stream
 * broke and the send has to be made again.
 */
export async function readReply(
  chat: ChatState,
  response: Response,
  request: WatchedRequest,
  answered: number | undefined,
  bubbles: PrivateMessage[],
): Promise<boolean> {
  const { history, agent, pendingText, isReplying, joined } = chat
  const start = history.nextTime()
  let reply = newReply
  let written: number[] | undefined

  function addBubbles(texts: string[]) {
    // A direction for the voice that was split off alone would be an empty bubble
    if (!history.has(answered)) return // The user has taken the message back
    const added = texts
      .filter(cleanReplyText)
      .map((content): NewMessage => ({ role: 'assistant', content, instead: [] }))
    bubbles.push(...history.append(...liftImages(added)))
    addToAlbum(
      texts.flatMap((text) => takeOwnPictures(text).pictures),
      agent.value.name,
    )
  }

  function end() {
    attachReplyPictures(history, reply.pictures, start, agent.value.name)
    pendingText.value = ''
    isReplying.value = false
  }

  function react(event: PrivateChatStreamEvent) {
    switch (event.type) {
      case 'done':
        end()
        history.settle(answered)
        written = event.written ?? []
        history.replyArrived(bubbles, written)
        void refreshCredits()
        void countTip(chat)
        break
      case 'error':
        chat.failureText.value = event.error || '出错了，请重试'
        break
      case 'content_intercepted':
        history.settle(answered)
        showToast(event.message || '这条回复内容有问题，已自动拦截', 'error')
        break
      case 'safety_intervention':
        if (event.banned && answered) history.update(answered, { isUnsent: true, isAwaited: undefined })
        else history.settle(answered)
        joined.interruptCall?.(event.ai_reply)
        chat.safety.showSafety(event)
        break
      case 'big_event':
        chat.bigEvent.value = event.event
        break
    }
  }

  async function take(event: PrivateChatStreamEvent) {
    const wasEnded = reply.isEnded
    reply = foldReply(reply, event, chat.isOneBubble.value === true)
    if (event.type !== 'content')
      await waitForPictures(reply.finished.flatMap((text) => takeOwnPictures(text).pictures))
    addBubbles(reply.finished)
    // After its end the screen may be showing the next reply already
    if (!wasEnded) {
      pendingText.value = reply.pending
      isReplying.value = !reply.isEnded
    }
    react(event)
  }

  // Waiting for a picture holds back the events behind it
  let taking = Promise.resolve()
  const enqueue = (value: unknown) => {
    const event = privateChatEventOf(value)
    if (event) taking = taking.then(() => take(event)).catch(console.error)
  }
  const isComplete = await readDataLines(response.body, enqueue, request.arm).catch(() => false)
  await taking

  if (reply.isEnded) {
    if (!written) history.replyArrived(bubbles)
    return true
  }
  // If closing the screen cut the stream, the service still has the whole reply
  if (!isComplete && (!reply.hasContent || chat.isClosed())) return false
  addBubbles([reply.pending])
  end()
  history.replyBrokeOff(bubbles, false)
  return true
}
