import { onScopeDispose } from 'vue'
import type { GroupReplyRequest } from '../../../../contract/chat/groupChat.ts'
import { recordOf } from '../../../../contract/fields.ts'
import {
  countMemoryTip,
  isMemoryTipDone,
  memoryTipVisible,
} from '../../../conversation/chatkit/memory/memoryTip.ts'
import { newKey } from '../../../kit/ids.ts'
import { showToast } from '../../../shell/notices/notices.ts'
import { apiClient } from '../../../shell/requests/apiClient.ts'
import { buys } from '../../../shell/requests/openRequests.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { type GroupChat, type GroupMessage, newMessage, settingsOf } from '../groupRecord.ts'
import type { GroupState } from '../groupState.ts'
import { appendMessages, findGroup, saveGroups } from '../groupStore.ts'
import { storedMembers } from '../members.ts'
import { replyRequestOf } from './requests.ts'
import { runGroupReplyStream } from './runGroupReplyStream.ts'
import { useAutonomousTalk } from './useAutonomousTalk.ts'

const MEMORY_TIP_AFTER = 8

async function countGroupMemoryTip({ name }: GroupChat) {
  if (memoryTipVisible.value || isMemoryTipDone()) return
  const tiers = recordOf(await apiClient.getContextTier().catch(() => undefined))
  if (tiers.default !== 'pro') countMemoryTip('groupchat', name || '群聊', MEMORY_TIP_AFTER)
}

/** Everything that asks the members for an answer. */
export function useSending(state: GroupState) {
  const { currentGroup, draft, quote, mention, pendingImages } = state
  const { armAutonomousTimer, stopAutonomousTimer } = useAutonomousTalk(state)

  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })
  const isWatched = ({ id }: GroupChat) =>
    !isClosed &&
    !document.hidden &&
    !state.isListShown.value &&
    state.currentId.value === id &&
    settingsOf(findGroup(id)).aiDialogueEnabled

  function finishReplyStream(own: ReturnType<GroupState['beginRun']>) {
    own.end()
    armAutonomousTimer()
  }

  /** Stored, so that a message whose answer is cut off by a reload offers its retry. */
  function markAwaited(message: GroupMessage, isAwaited: true | undefined) {
    message._isAwaited = isAwaited
    saveGroups()
  }

  async function run(group: GroupChat, request: GroupReplyRequest, answered?: GroupMessage) {
    const own = state.beginRun(group)
    stopAutonomousTimer()
    if (answered) markAwaited(answered, true)
    const id = answered ? `${answered.timestamp}` : newKey('')
    const asking = buys(`group-reply_${id}`, { about: id })
    const isKnown = await runGroupReplyStream(request, {
      answered,
      asking,
      groupNoSplit: () => state.groupNoSplit(group.id) === true,
      onRows: (finished) => state.showRows(group.id, finished),
      onIdle: own.release,
      // A member that was removed would go on talking, and costing credits
      isWatched: () => isWatched(group) && request.agents.every(({ id }) => group.memberIds.includes(id)),
      onSafety: state.showSafetyOverlay,
    })
    if (isKnown || !answered) asking.answered()
    if (answered) markAwaited(answered, undefined)
    finishReplyStream(own)
  }

  /** Asks for the answers to one message of the group; the composer's mention goes with it. */
  function streamGroupReply(group: GroupChat, message: GroupMessage) {
    if (storedMembers(group).length === 0) {
      if (!agentStore.loaded && group.memberIds.length) void replyWhenLoaded(group, message)
      return
    }
    const isOpen = group === currentGroup.value
    // A retry asks the same member, and leaves the composer's mention to the next message
    if (message._mentioned === undefined) {
      message._mentioned = (isOpen && mention.value) || null
      if (isOpen) mention.value = undefined
    }
    const request = replyRequestOf(group, message, message._mentioned)
    void run(group, request, message.type === 'user' ? message : undefined)
  }

  /** Asks once the members have forgotten what the message replaces. A reload meanwhile leaves it with its retry. */
  async function replyAfter(forgetting: Promise<void>, group: GroupChat, message: GroupMessage) {
    markAwaited(message, true)
    await forgetting
    markAwaited(message, undefined)
    if (group.messages.includes(message)) streamGroupReply(group, message)
  }

  /** The members are unknown while the list of agents is late or has failed; they are not deleted. */
  async function replyWhenLoaded(group: GroupChat, message: GroupMessage) {
    await agentStore.findAgent(group.memberIds[0] ?? '')
    if (agentStore.loaded) return streamGroupReply(group, message)
    if (message.type === 'user') message._sendFailed = true
    saveGroups()
    showToast('网络异常，AI 回复失败', 'error')
  }

  function addMessage(group: GroupChat, message: GroupMessage) {
    appendMessages(group, message)
    saveGroups()
    state.scrollToNewestMessage()
    return message
  }

  /** The message takes the composer's quote and pictures along. One that replaces `edited` keeps those that it had. */
  function addUserMessage(group: GroupChat, text: string, edited?: GroupMessage) {
    const images = pendingImages.value.length ? [...pendingImages.value] : undefined
    const { replyTo, images: shown } = edited ?? { replyTo: quote.value, images }
    const message = newMessage({ type: 'user', text, replyTo, images: shown })
    if (!edited) {
      quote.value = undefined
      pendingImages.value = []
    }
    void countGroupMemoryTip(group)
    return addMessage(group, message)
  }

  function sendGroupMessage(isQuiet = false) {
    const group = currentGroup.value
    const text = draft.value.trim()
    if (!group || (!text && pendingImages.value.length === 0)) return
    draft.value = ''
    streamGroupReply(group, addUserMessage(group, text))
    if (!isQuiet) state.input.value?.keepWriting()
  }

  function retryFailedSend(message: GroupMessage) {
    if (!currentGroup.value) return
    message._sendFailed = undefined
    saveGroups()
    streamGroupReply(currentGroup.value, message)
  }

  /** The prompt is never shown or stored, and the composer's mention waits for the next message. */
  function requestCardAnswers(group: GroupChat, prompt: string) {
    if (state.replyBusy.value || storedMembers(group).length === 0) return
    void run(group, replyRequestOf(group, prompt, null))
  }

  return {
    addMessage,
    addUserMessage,
    streamGroupReply,
    replyAfter,
    sendGroupMessage,
    retryFailedSend,
    requestCardAnswers,
  }
}
