/*
 * Turns a held recording into a voice message: the sound is saved first, so that its address can
 * go out with the recognised words. useHoldToTalk calls back when there is something to send or to
 * edit.
 */
import type { VoiceRecording } from '../../media/voice/recorder.ts'
import { useHoldToTalk } from '../../media/voice/useHoldToTalk.ts'
import { switchToKeyboard } from '../chatkit/input/switchToKeyboard.ts'
import type { Conversation } from '../useConversation.ts'
import { saveRecording } from './voiceReply.ts'

/** Hold-to-talk in the conversation: what is said goes out as a voice message. */
export function useVoiceInput(chat: Conversation) {
  async function sendSpoken(text: string, { base64, durationMs }: VoiceRecording) {
    // Whole seconds, and at least one: 400 ms would round to 0 and becomes 1, 2500 ms becomes 3.
    const duration = Math.max(1, Math.round(durationMs / 1000))
    // A refused save gives undefined, and so does a failed one, since console.warn returns
    // nothing.
    const audio = await saveRecording(chat.slug, base64, text, duration, 'audio/wav').catch(console.warn)
    // Without the recording the words still go out, as text
    void chat.sendSkillMessage(
      text,
      false,
      [],
      [],
      audio ? { type: 'voice', audio, duration, asr: text } : {},
    )
    chat.scrollToLatest(true)
  }

  const holdToTalk = useHoldToTalk({
    chat: () => chat.slug,
    maxSec: 60,
    silenceSec: 6,
    draft: chat.draft,
    sendSpoken,
    submitDraft: chat.submitInput,
    editDraft: () => switchToKeyboard(chat.isVoiceMode, chat.input),
    waitsForRecognition: true,
    sendsAfterLeaving: true,
    startFailureKind: 'error',
  })
  return { holdToTalk }
}
