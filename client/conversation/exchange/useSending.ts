import { onScopeDispose } from 'vue'
import {
  chatStamp,
  LONGEST_MESSAGE,
  type SkillMessage,
  type SkillSendReply,
  type SkillSendRequest,
  skillSendReplyOf,
} from '../../../contract/chat/chat.ts'
import { TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { sleep } from '../../kit/time.ts'
import { lifeClient } from '../../life/lifeClient.ts'
import { showChatcardAlert } from '../../shell/notices/chatcard.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { failureText } from '../../shell/requests/replies.ts'
import { at, slow } from '../../shell/requests/requestTable.ts'
import { send } from '../../shell/requests/send.ts'
import { chatInfo } from '../../shell/stores/chatInfo.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { reportChat } from '../chatkit/reportChat.ts'
import { type ChatEntry, entryOf } from '../entries.ts'
import type { ChatState } from '../useChatState.ts'
import { tidyInput } from './replyText.ts'
import { dropUnsent, keepUnsent } from './unsent.ts'
import type { Replies } from './useReplies.ts'

const BATCH_MS = 300
/** Separates texts that are sent as one message. */
const JOINT = '\n===\n'

/** What a voice message or a gift adds to its turn. */
type SendExtra = Partial<Pick<SkillMessage, 'type' | 'audio' | 'duration' | 'asr' | 'giftBox' | 'replyTo'>>

const newMessageId = () => `cv-${Date.now()}-${Math.random().toString(36).slice(2, 10)}`

export function useSending(chat: ChatState, replies: Replies, reload: () => Promise<void>) {
  const { slug } = chat
  let batch: { texts: string[]; uploaded: string[]; replyTo?: SkillMessage['replyTo'] } | undefined

  /** Submits the composer's content. False when there is nothing to send. */
  function submitInput(): boolean {
    const text = tidyInput(chat.draft.value)
    const attachments = chat.attachments.value
    if (!text && !attachments.length) return false
    if (text.length > LONGEST_MESSAGE) {
      showToast(`一次最多发 ${LONGEST_MESSAGE} 字`, 'error')
      return false
    }
    tellPet()

    if (!batch) {
      batch = { texts: [], uploaded: [] }
      setTimeout(flushSendBatch, BATCH_MS)
    }
    if (!attachments.length && text.includes('日记')) void askDiary()
    batch.uploaded.push(...attachments)
    chat.attachments.value = []
    batch.replyTo ??= chat.quote.value
    chat.quote.value = undefined
    batch.texts.push(text)
    if (text) chat.draft.value = ''
    chat.scrollToLatest(true)
    return true
  }

  /** Everything that was submitted within a moment goes out as one message. */
  function flushSendBatch() {
    if (!batch) return
    const { texts, uploaded, replyTo } = batch
    batch = undefined
    const extra = replyTo ? { replyTo } : {}
    void sendSkillMessage(texts.join(JOINT), chat.isHistoryMode.value, [], uploaded, extra)
  }

  // Sent at once, so that a user who leaves or reloads, and returns, finds the message in the history or with its retry
  window.addEventListener('pagehide', flushSendBatch)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', flushSendBatch)
    flushSendBatch()
  })

  async function askDiary() {
    // The diary answer can arrive before the batch is sent, and must not appear above its question
    const [answer] = await Promise.all([lifeClient.askDiary(slug).catch(() => undefined), sleep(BATCH_MS)])
    if (!answer?.success || !answer.msg || chat.isLeft()) return
    const reply = entryOf({ role: 'assistant', content: answer.msg, ts: Date.now(), _isLocal: true })
    chat.append(reply)
    chat.joined.readNewReply?.(reply)
    chat.scrollToLatest()
    if (answer.unlocked) showToast('🔓 日记已解锁，可以去看看了', 'success')
  }

  function requestOf(text: string, search: boolean, library: string[], uploaded: string[], extra: SendExtra) {
    const request: Omit<SkillSendRequest, 'client_msg_id'> = {
      message: text,
      search,
      userName: userStore.username,
    }
    if (uploaded.length) request.images = uploaded
    if (library.length) request.lib_images = library
    if (extra.type === 'voice') {
      const { type, audio, duration, asr } = extra
      Object.assign(request, { type, audio, duration, asr })
    }
    if (extra.replyTo) request.reply_to = extra.replyTo
    if (chat.pendingStickerId.value) request.sticker_id = chat.pendingStickerId.value
    chat.pendingStickerId.value = ''
    return request
  }

  /** Sends one user turn. Returns the reply's text, empty when there is none. */
  async function sendSkillMessage(
    text: string,
    search = false,
    library: string[] = [],
    uploaded: string[] = [],
    extra: SendExtra = {},
    id = newMessageId(),
  ): Promise<string> {
    if (!slug || !(text || library.length || uploaded.length)) return ''
    const images = [...library, ...uploaded]
    const own = entryOf({
      role: 'user',
      content: text,
      ts: chatStamp(new Date()),
      ...extra,
      ...(images.length ? { images } : {}),
      ...(library.length ? { lib_images: true } : {}),
      _isLocal: true,
      _isSending: true,
      client_msg_id: id,
    })
    const isKept = keepUnsent(slug, own)
    chat.append(own)
    chat.scrollToLatest()
    chat.sendsInFlight.value++
    try {
      return await postTurn({ ...requestOf(text, search, library, uploaded, extra), client_msg_id: id }, own)
    } catch (failure) {
      console.error('[chat] send', failure)
      markFailed(own, failureText(failure, '网络错误'))
      return ''
    } finally {
      own._isSending = false
      own._isLocal ||= own._failed // The history may have held it while its reply was written
      if (!own._failed) dropUnsent(slug, own)
      else if (!isKept) showToast('本机存储空间不足，离开后这条消息不会保留', 'error')
      chat.sendsInFlight.value--
      chat.scrollToLatest()
    }
  }

  function markFailed(own: ChatEntry, why: string) {
    showToast(`发送失败: ${why}`, 'error')
    own._failed = true
    own._retryable = true
  }

  async function postTurn(request: SkillSendRequest, own: ChatEntry): Promise<string> {
    reportChat()
    const response = await send(['makes', 'POST', at`/api/chat/${slug}/send`, request], {
      ...slow,
      retry429: true,
    })
    const answer = skillSendReplyOf(await response.json())
    if (isOutOfCredits(response.status, answer)) {
      showToast(`积分不足，需要 ${answer.need} 积分，当前仅 ${answer.credits} 积分`, 'error')
      own._failed = own._retryable = true
      return ''
    }
    if (answer.chatcard_just_expired) showChatcardAlert(answer.chatcard_just_expired)
    if (answer.safety) {
      interrupt(answer)
      if (answer.safety.banned) {
        own._failed = own._retryable = true // The notice says that it went no further
        return ''
      }
    } else if (!response.ok) {
      markFailed(own, answer.error ?? '网络错误')
      return ''
    }
    if (!answer.reply) return ''
    chat.bigEvent.value = answer.big_event
    await replies.takeReply(answer, own)
    return answer.reply
  }

  const isOutOfCredits = (status: number, { error, need, credits }: SkillSendReply) =>
    (status === 403 && error === TOO_FEW_CREDITS) ||
    (status === 402 && need !== undefined && credits !== undefined)

  function interrupt({ safety, reply }: SkillSendReply) {
    if (chat.isCalling.value) {
      chat.isCalling.value = false
      if (reply) chat.joined.speakReply?.(reply)
    }
    if (safety && !chat.isLeft()) chat.showSafety(safety)
  }

  /** Sends a failed entry again as a new turn; the latest one when none is named. */
  async function retryFailedSend(entry = chat.messages.value.findLast(({ _retryable }) => _retryable)) {
    if (!entry?._retryable) return
    entry._retryable = false
    const hasArrived = await replies.hasArrived(entry)
    // A new turn would be charged and answered again. The device's copy stays until the reply has come.
    if (hasArrived) return reload()
    dropUnsent(slug, entry)
    const { content, images = [], lib_images, type, audio, duration, asr, giftBox, replyTo } = entry
    const id = hasArrived === undefined ? entry.client_msg_id : undefined // The service then recognises the message
    const [library, uploaded] = lib_images ? [images, []] : [[], images]
    chat.remove(entry) // The new turn takes its place
    chat.scrollToLatest(true)
    const extra = { type, audio, duration, asr, giftBox, replyTo }
    void sendSkillMessage(content, false, library, uploaded, extra, id)
  }

  return { submitInput, flushSendBatch, sendSkillMessage, retryFailedSend }
}

function tellPet() {
  try {
    window.__petNotify?.('chat', chatInfo.value.name)
  } catch {
    // The message goes out whatever is wrong with the pet
  }
}
