import { ref } from 'vue'
import { switchToKeyboard } from '../../conversation/chatkit/input/switchToKeyboard.ts'
import type { CallOperations } from '../../media/voice/call/useVoiceCall.ts'
import { useHoldToTalk } from '../../media/voice/useHoldToTalk.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { cleanReplyText } from '../replyText.ts'
import type { Joined } from '../useChatState.ts'
import type { PrivateChat } from '../usePrivateChat.ts'
import { useChatSpeech } from './useChatSpeech.ts'

/** Joins speech, hold-to-talk, the call and the voice sheet to the private chat. */
export function usePrivateVoice(chat: PrivateChat) {
  const { history, isCalling } = chat
  const speech = useChatSpeech(chat)
  const isAssigning = ref(false)

  const holdToTalk = useHoldToTalk({
    chat: () => chat.chatKey,
    maxSec: 30,
    silenceSec: 2,
    draft: chat.draft,
    sendSpoken: (spoken) => void chat.sendPrivateMessage({ isQuiet: true, spoken }),
    submitDraft: () => void chat.sendPrivateMessage({ isQuiet: true }),
    editDraft: () => switchToKeyboard(chat.isVoiceInput, chat.input),
  })

  /** Sends the words, and gives all bubbles of the reply as one text; empty when none came. */
  async function replyTo(spoken: string) {
    const appended = new Set<number>()
    const wasBusy = chat.isReplying.value
    const stopListening = history.onAppend(({ id }) => appended.add(id))
    await chat.sendPrivateMessage({ isQuiet: true, spoken }).finally(stopListening)
    // The call covers the line in the chat that tells why
    if (!wasBusy && chat.failureText.value && isCalling.value) showToast(chat.failureText.value, 'error')
    if (wasBusy || chat.failureText.value) return ''
    return history.messages.value
      .filter(({ id, role, content }) => appended.has(id) && role === 'assistant' && content)
      .map(({ content }) => cleanReplyText(content))
      .join('\n')
  }

  /** `panel` is asked again after the reply: the user may have hung up, or be in another call. */
  async function answerVoiceCall(text: string, panel: () => CallOperations | null) {
    if (!text) return
    const asking = panel()
    const reply = await replyTo(text).catch(console.warn)
    if (panel() !== asking) return
    if (reply) asking?.speakText(reply)
    else asking?.retryListen()
  }

  Object.assign(chat.joined, {
    tapBubble: speech.selectRow,
    openVoiceCall() {
      isCalling.value = true
    },
    openVoiceAssign() {
      isAssigning.value = true
    },
    interruptCall(words = '') {
      if (!isCalling.value) return
      isCalling.value = false
      void speech.speakReply({ text: words })
    },
  } satisfies Joined)

  return { speech, holdToTalk, isAssigning, answerVoiceCall }
}

export type PrivateVoice = ReturnType<typeof usePrivateVoice>
