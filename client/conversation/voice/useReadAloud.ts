import { watch } from 'vue'
import { playComfortVoice } from '../../media/voice/comfortVoice.ts'
import { resolveTtsVoice } from '../../media/voice/speakerVoice.ts'
import { splitChatSpeech } from '../../media/voice/spokenText.ts'
import { useSpeech } from '../../media/voice/useSpeech.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import type { ChatEntry } from '../entries.ts'
import { isAction } from '../list/bubble.ts'
import type { ChatState } from '../useChatState.ts'
import { isVoiceMessage } from './voiceReply.ts'

const QUIET_AFTER_OPENING_MS = 800

const isSpeakable = (message: ChatEntry) =>
  message.role === 'assistant' && message.content !== '' && !isAction(message) && !isVoiceMessage(message)

/** The character's voice in the chat: new replies while auto-read is on, and the words of a safety intervention. */
export function useReadAloud(chat: ChatState) {
  const { slug } = chat
  const openedAt = Date.now()
  const speakerOf = () => ({ key: slug, voice: resolveTtsVoice(slug, chat.skillVoice.value) })
  const { speakReply, enqueueSpeech, stopSpeech } = useSpeech({ speakerOf, split: splitChatSpeech })

  /** Only for what the character has just said: loaded history is never read, since reading is charged. */
  function readNewReply(reply: ChatEntry) {
    const isQuiet = chat.isCalling.value || Date.now() - openedAt < QUIET_AFTER_OPENING_MS
    if (isQuiet || reply._autoRead || !isSpeakable(reply)) return
    autoReadStore.ensureAllowed(slug, () => {
      reply._autoRead = true
      enqueueSpeech({ text: reply.content })
    })
  }

  watch(
    () => autoReadStore.isAutoRead(slug),
    (isOn) => isOn || stopSpeech(),
  )
  // The call would hear the reading and take it for the user's words
  watch(chat.isCalling, (isCalling) => isCalling && stopSpeech())

  return {
    readNewReply,
    speakReply: (text: string) => void speakReply({ text, silent: true }),
    speakComfort: (text: string) => void playComfortVoice(speakerOf(), text, () => !chat.isLeft()),
  }
}
