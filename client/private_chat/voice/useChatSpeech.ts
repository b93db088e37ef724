import { computed, onScopeDispose, ref, watch } from 'vue'
import { optionalText, recordOf } from '../../../contract/fields.ts'
import { cleanTtsText } from '../../conversation/chatkit/speechText.ts'
import { base64Of } from '../../media/voice/base64.ts'
import { findSpeaker, voiceOfFirst } from '../../media/voice/speakerVoice.ts'
import { splitSentences, withoutMedia } from '../../media/voice/spokenText.ts'
import { useSpeech } from '../../media/voice/useSpeech.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'
import type { DisplayRow } from '../list/displayRows.ts'
import { cleanReplyText } from '../replyText.ts'
import type { ChatState } from '../useChatState.ts'

const QUIET_AFTER_OPENING_MS = 800

/** What is being read: a message, and for a replay the row whose button was tapped. */
interface Spoken {
  source: PrivateMessage
  key?: DisplayRow['key']
}

const splitForSpeech = (text: string) =>
  splitSentences(withoutMedia(cleanReplyText(text)).trim())
    .map(cleanTtsText)
    .filter(Boolean)

/** The agent's voice in the chat: new replies while auto-read is on, replays, and the words of a safety notice. */
export function useChatSpeech(chat: ChatState) {
  const { chatKey, history, isCalling } = chat
  const openedAt = Date.now()
  const selectedRow = ref<DisplayRow['key']>()

  const resolveChatVoice = () =>
    voiceOfFirst([findSpeaker(agentStore.agents, chatKey) ?? chat.agent.value], { takesOlderForm: true })
  const speakerOf = () => ({ key: chatKey, voice: resolveChatVoice() })

  async function saveSpokenVoice({ ts }: PrivateMessage, audio: Blob) {
    const saved = await apiClient.saveVoice(chatKey, await base64Of(audio), '', 0, audio.type || 'audio/wav')
    const file = optionalText(recordOf(saved).file)
    if (file) await apiClient.markVoice(chatKey, ts, file, 0, '')
  }

  const speech = useSpeech<Spoken>({
    speakerOf,
    split: splitForSpeech,
    // A reply that was deleted while it waited isn't read, and so isn't charged
    isAllowed: ({ message }) => history.messages.value.some(({ id }) => id === message?.source.id),
    onFirstAudio(audio, { message }) {
      if (message?.source.ts) saveSpokenVoice(message.source, audio).catch(console.warn)
    },
  })
  const replayingRow = computed(() => speech.current.value?.message?.key)

  /** Only for what the agent has just said: loaded history is never read, since reading is charged. */
  function readNewMessage(source: PrivateMessage) {
    // What nobody has asked for is read, and paid, only to a user who is there
    const isAlone = source.proactive && document.hidden
    const isQuiet = isAlone || isCalling.value || Date.now() - openedAt < QUIET_AFTER_OPENING_MS
    if (isQuiet || source.role !== 'assistant') return
    autoReadStore.ensureAllowed(chatKey, () =>
      speech.enqueueSpeech({ text: source.content, message: { source } }),
    )
  }

  onScopeDispose(history.onAppend(readNewMessage))
  watch(
    () => autoReadStore.isAutoRead(chatKey),
    (isOn) => isOn || speech.stopSpeech(),
  )
  // The call would hear the reading and take it for the user's words
  watch(isCalling, (isOpen) => isOpen && speech.stopSpeech())

  return {
    ...speech,
    selectedRow,
    replayingRow,
    selectRow: ({ key, source, content, _isAction }: DisplayRow) => {
      const canReplay = source.role === 'assistant' && content && !_isAction
      selectedRow.value = canReplay && selectedRow.value !== key ? key : undefined
    },
    replayMessage(row: DisplayRow) {
      if (replayingRow.value === row.key) speech.togglePause()
      else void speech.speakReply({ text: row.content, message: row })
    },
  }
}

export type ChatSpeech = ReturnType<typeof useChatSpeech>
