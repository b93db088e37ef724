import {
  type GroupChatStreamEvent,
  type GroupReplyRequest,
  type GroupSafetyNotice,
  groupChatEventOf,
  NO_CREDITS,
} from '../../../../contract/chat/groupChat.ts'
import { optionalText, recordOf } from '../../../../contract/fields.ts'
import { waitForPictures } from '../../../conversation/chatkit/window/waitForPictures.ts'
import { readDataLines } from '../../../kit/dataLines.ts'
import { sleep } from '../../../kit/time.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import type { Purchase } from '../../../shell/requests/writeKeys.ts'
import { albumstore } from '../../../shell/stores/album.ts'
import { refreshCredits } from '../../../shell/stores/userStore.ts'
import { groupClient } from '../groupClient.ts'
import type { GroupMessage } from '../groupRecord.ts'
import { findGroup, saveGroups } from '../groupStore.ts'
import { replyRows } from './replyRows.ts'
import { imagesIn } from './replyText.ts'

const MOST_TRIES = 3
const PAUSE_MS = 2000

interface StreamOwner {
  /** The user's message that gets the retry mark when the reply fails; a card or a join notice has none. */
  answered?: GroupMessage
  /** The same for every try, so that what was written is given again and not paid twice. */
  asking: Purchase
  groupNoSplit: () => boolean
  /** The list has changed; `finished` are the bubbles that are new and final. */
  onRows: (finished: GroupMessage[]) => void
  /** The reply is over for the user, though more events may follow. */
  onIdle: () => void
  /** Somebody still wants to see the members talk with each other. */
  isWatched: () => boolean
  onSafety: (notice: GroupSafetyNotice) => void
}

async function waitForReplyImages(text: string, sourceName: string) {
  const addresses = imagesIn(text, 'img')
  if (addresses.length === 0) return
  await waitForPictures(addresses)
  albumstore.add(addresses.map((imageUrl) => ({ imageUrl, sourceType: 'group', sourceName })))
}

/**
 * Posts one request and writes its events into its group. Never rejects, and leaves no unfinished row. False when the
 * connection was lost, so that nobody knows whether the answer was written and paid. Without a message that offers the
 * retry, the request repeats itself.
 */
export async function runGroupReplyStream(
  request: GroupReplyRequest,
  owner: StreamOwner,
  tries = 1,
): Promise<boolean> {
  const { answered, asking } = owner
  const rows = replyRows(request.groupId, request.mentionedAgentId !== null, asking.keyFor(''))
  const reading = new AbortController()
  const failedText = answered ? 'AI 回复失败，点击消息重试' : 'AI 回复失败'
  let hasAnswer = false
  let hasFailed = false
  let hasBegun = false

  /** Nobody waits for an answer in a deleted group, or to a message that was taken back. */
  function isAwaited() {
    const group = findGroup(request.groupId)
    return Boolean(group && (!answered || group.messages.includes(answered)))
  }

  function finish(text: string) {
    owner.onRows(rows.finishAgentReply(isAwaited() ? text : '', owner.groupNoSplit()))
  }

  /** What has arrived of an answer that ends without its `agent_done` stays as a finished bubble. */
  function keepLeftover() {
    if (rows.writtenText()) finish(rows.writtenText())
  }

  function stop() {
    keepLeftover()
    rows.removeThinkingRows()
    owner.onIdle()
  }

  function markLastSendFailed() {
    if (answered) answered._sendFailed = true
    saveGroups()
  }

  function fail(text: string, isRetryable = true) {
    stop()
    if (hasFailed) return
    hasFailed = true
    if (isRetryable) markLastSendFailed()
    showToast(text, 'error')
  }

  async function handle(event: GroupChatStreamEvent) {
    if (!hasBegun && (event.type === 'content' || event.type === 'agent_done')) {
      hasBegun = true
      rows.dropEarlierTry()
    }
    switch (event.type) {
      case 'routing':
        rows.showThinkingRow(event.message)
        return owner.onRows([])
      case 'agent':
        keepLeftover()
        return rows.setSpeaker(event.agentId, event.agentName)
      case 'content':
        if (event.content) rows.updateStreamingBubble(event.content)
        return owner.onRows([])
      case 'agent_done': {
        const text = event.fullReply || rows.writtenText()
        await waitForReplyImages(text, rows.speakerName())
        hasAnswer = true
        return finish(text)
      }
      case 'safety_intervention':
        hasAnswer = true
        stop()
        if (event.banned) markLastSendFailed() // It went no further
        return owner.onSafety(event)
      case 'error':
        // A message that has an answer isn't asked, and paid for, again because the credits ran out later
        if (event.code === NO_CREDITS) return fail(event.error, !hasAnswer)
        console.error('GroupChat LLM error:', event.error)
        return fail(failedText)
    }
  }

  // Events are handled in order, so that a member whose pictures are still loading finishes before the next begins
  let handled = Promise.resolve()
  function take(value: unknown) {
    if (reading.signal.aborted) return // Lines that had come already
    if (!isAwaited()) return reading.abort() // Each further answer would be paid for
    const event = groupChatEventOf(value)
    // Whoever leaves before an answer's first words doesn't pay for it
    if (event?.type === 'routing' && event.isAmongMembers && !owner.isWatched()) return reading.abort()
    if (event) handled = handled.then(() => handle(event)).catch(console.error)
  }

  try {
    const response = await groupClient.reply(asking, request, reading.signal)
    if (!response.ok) {
      const refusal = recordOf(await response.json().catch(() => undefined))
      fail(optionalText(refusal.error) ?? failedText)
      return true
    }
    const isComplete = await readDataLines(response.body, take).finally(() => handled)
    if (!isComplete && (rows.isUnfinished() || !hasAnswer)) throw new Error('The stream was cut')
    stop()
    return true
  } catch {
    if (reading.signal.aborted) {
      stop()
      return true
    }
    console.error('GroupChat SSE connection failed')
    if (!answered && !hasFailed && tries < MOST_TRIES) {
      stop()
      await sleep(tries * PAUSE_MS)
      return runGroupReplyStream(request, owner, tries + 1)
    }
    const wasTold = hasFailed
    fail('网络异常，AI 回复失败')
    return wasTold
  } finally {
    void refreshCredits()
  }
}
