import { computed, onScopeDispose, ref, watch } from 'vue'
import { type PrivateChatRequest, SENT_HISTORY } from '../../../contract/chat/privateChat.ts'
import { reportChat } from '../../conversation/chatkit/reportChat.ts'
import { lifeClient } from '../../life/lifeClient.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { lastReplyIn } from '../history/difference.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'
import type { ChatState } from '../useChatState.ts'
import { postReply, refusalText, type WatchedRequest, watchedRequest } from './postReply.ts'
import { readReply } from './readReply.ts'

export interface SendChoices {
  isQuiet?: boolean
  spoken?: string
  /** The message that `spoken` replaces. */
  edited?: PrivateMessage
  /** Takes `edited` out of the chat when the new message enters it. The reply waits until the agent has forgotten it. */
  takeBack?: () => Promise<void>
}

/** The user's sends: one at a time, each under one id through all its repeats. */
export function useSending(chat: ChatState) {
  const {
    history,
    chatKey,
    draft,
    pendingImages,
    pendingStickerId,
    quote,
    isReplying,
    pendingText,
    failureText,
  } = chat
  let lastBody: PrivateChatRequest | undefined
  /** The id of the message that was sent last. */
  const latestId = ref<number>()
  let running: WatchedRequest | undefined
  let isPreparing = false
  /** The message that got no reply because the connection was lost. */
  let missed: number | undefined
  onScopeDispose(() => running?.abort())

  /** The service may have written the reply all the same, and gives it with its other messages. */
  function isAnswered(id = Infinity) {
    const last = history.messages.value.at(-1)
    return last?.role === 'assistant' && last.id >= id
  }
  watch(history.messages, () => {
    if (!isAnswered(missed)) return
    missed = undefined
    failureText.value = ''
  })

  /** One attempt. Gives the failure text of a connection that broke, in which case a repeat may help. */
  async function attempt(body: PrivateChatRequest): Promise<string | undefined> {
    const request = watchedRequest()
    const bubbles: PrivateMessage[] = []
    running = request
    isReplying.value = true
    pendingText.value = ''
    failureText.value = ''
    chat.bigEvent.value = undefined
    try {
      const response = await postReply(body, request, (notice) => {
        pendingText.value = notice
      })
      if (!response.ok) {
        failureText.value = await refusalText(response)
        isReplying.value = false
        return
      }
      if (body.message_id) history.update(body.message_id, { isUnsent: undefined, isAwaited: true })
      if (await readReply(chat, response, request, body.message_id, bubbles)) return
    } catch {
      // No answer came; the signal tells why
    } finally {
      request.disarm()
    }
    history.replyBrokeOff(bubbles, true)
    isReplying.value = false
    pendingText.value = ''
    return request.signal.aborted ? '连接超时了，这条没收到回复' : '网络中断了，这条没收到回复'
  }

  async function resend(body: PrivateChatRequest) {
    if (!history.has(body.message_id)) return // Taken back meanwhile
    missed = undefined
    const failure = await attempt(body)
    if (!failure || isAnswered(body.message_id)) return
    failureText.value = failure
    missed = body.message_id
  }

  async function askForDiary() {
    const { success, msg, unlocked } = await lifeClient.askDiary(chatKey)
    if (!success || !msg) return
    history.append({ role: 'assistant', content: msg })
    if (unlocked) showToast('🔓 日记已解锁，可以去看看了', 'success')
  }

  /** The same at each try, so that a message which did arrive isn't answered and charged again. */
  const sentFieldsOf = (message?: PrivateMessage) => ({
    client_msg_id: `pc-${message?.ts}-${message?.id.toString(36).slice(-8)}`,
    message_id: message?.id,
    images: message?.images,
    reply_to: message?.replyTo,
  })

  /**
   * Moves what the user has put together into a new message, and gives the request for it. One that replaces `edited`
   * keeps its pictures and its quote, and leaves those of the composer for the next.
   */
  function takeMessage(text: string, edited?: PrivateMessage): PrivateChatRequest {
    const { images = [], replyTo } = edited ?? { images: pendingImages.value, replyTo: quote.value }
    const request = chat.requestFor(text, SENT_HISTORY)
    const [message] = history.append({
      role: 'user',
      content: text,
      images: images.length ? images : undefined,
      replyTo,
      isUnsent: true,
    })
    const sticker_id = (!edited && pendingStickerId.value) || undefined
    const body = { ...request, ...sentFieldsOf(message), sticker_id }
    if (edited) return body
    quote.value = undefined
    pendingImages.value = []
    pendingStickerId.value = ''
    return body
  }

  /** Spoken words would wait unseen in a text box that the voice button hides. */
  function keepForLater() {
    chat.isVoiceInput.value = false
    showToast('ta 还没说完，你的话先放在输入框里', 'info')
  }

  /**
   * Sends the draft, or `spoken` words in its place; while a reply is running these join the draft. A quiet send doesn't
   * come from the keyboard, and leaves that closed.
   */
  async function sendPrivateMessage({ isQuiet = false, spoken = '', edited, takeBack }: SendChoices = {}) {
    const typed = draft.value
    const text = (spoken || typed).trim()
    const hasPictures = (edited ? (edited.images ?? []) : pendingImages.value).length > 0
    if ((!text && !hasPictures) || isReplying.value || isPreparing) {
      draft.value += spoken
      if (edited?.images) pendingImages.value = [...pendingImages.value, ...edited.images]
      if (isQuiet && draft.value) keepForLater()
      return
    }
    if (!isQuiet) chat.input.value?.keepWriting()
    if (!hasPictures && text.includes('日记')) {
      isPreparing = true
      await askForDiary().catch(() => {}) // An agent without a life has no diary
      isPreparing = false
    }
    if (!spoken) draft.value = draft.value.replace(typed, '') // What was added meanwhile is for the next message
    window.__petNotify?.('chat', chat.agent.value.name)
    lifeClient.chatPing(chatKey)
    const forgetting = takeBack?.()
    const body = takeMessage(text, edited)
    lastBody = body
    latestId.value = body.message_id
    chat.scrollToEnd()
    reportChat()
    if (forgetting) {
      isReplying.value = true
      await forgetting
      isReplying.value = false
      if (!history.has(body.message_id)) return // Taken back meanwhile
    }
    if (await attempt(body)) await resend(body)
  }

  async function retryLastSend() {
    if (!lastBody || isReplying.value) return
    latestId.value = lastBody.message_id
    failureText.value = ''
    await resend(lastBody).catch(() => {
      failureText.value = '还是没发出去，请检查网络'
    })
  }

  const lastReply = computed(() => lastReplyIn(history.messages.value))
  /** The service has taken it, and its reply failed. */
  const isUnanswered = ({ id, isAwaited }: PrivateMessage) =>
    Boolean(isAwaited) && id > lastReply.value && !isReplying.value && !history.isReplyDue.value

  /** The line at the end of the chat tells of the latest one while it is sent, and offers its retry. */
  const canSendAgain = (message: PrivateMessage) =>
    (message.isUnsent || isUnanswered(message)) &&
    (message.id !== latestId.value || !(isReplying.value || failureText.value))

  /** Sends a message that was left over, as by a reload. */
  async function sendAgain(message: PrivateMessage) {
    if (isReplying.value) return showToast('等 ta 说完再发吧')
    const request = chat.requestFor(message.content, SENT_HISTORY, message.id)
    lastBody = { ...request, ...sentFieldsOf(message) }
    await retryLastSend()
  }

  return { sendPrivateMessage, retryLastSend, canSendAgain, sendAgain }
}
