import { CALL_TURN_PREFIX, type VoiceStreamEvent } from '../../../contract/chat/speech.ts'
import { readDataLines } from '../../kit/dataLines.ts'
import { useTimeout } from '../../kit/useTimeout.ts'
import type { CallOperations } from '../../media/voice/call/useVoiceCall.ts'
import { at } from '../../shell/requests/requestTable.ts'
import { sendOnce } from '../../shell/requests/send.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import type { Conversation } from '../useConversation.ts'

const RELOAD_AFTER_MS = 300

const newTurnId = () => `${CALL_TURN_PREFIX}${Date.now()}-${Math.random().toString(36).slice(2, 8)}`

/** Answers what the user says in a call: with a streamed reply, else through an ordinary send. */
export function useCallTurns(chat: Conversation) {
  const reload = useTimeout()

  /** True when the reply was completed. */
  async function streamVoiceTurn(message: string, id: string, panel: CallOperations) {
    let isDone = false
    try {
      const response = await sendOnce([
        'makes',
        'POST',
        at`/api/chat/${chat.slug}/stream_voice`,
        { message, client_msg_id: id, userName: userStore.username },
      ])
      if (!response.ok || !response.body) return false
      panel.startStream()
      await readDataLines<VoiceStreamEvent | null>(response.body, (event) => {
        if (event?.type === 'content' && event.content) panel.streamText(event.content)
        if (event?.type === 'error') console.warn('[call] reply', event.error)
        if (event?.type !== 'done') return
        panel.streamDone()
        isDone = true
      })
    } catch (failure) {
      console.warn('[call] stream', failure)
    }
    if (isDone) reload.start(RELOAD_AFTER_MS, chat.loadConversation)
    return isDone
  }

  async function onVoiceUserText(text: string, panel: CallOperations | null) {
    if (!text) return
    const id = newTurnId()
    if (panel && (await streamVoiceTurn(text, id, panel))) return
    // Under the same id the service answers with the reply that it may have stored, and charges nothing again
    const reply = await chat.sendSkillMessage(text, false, [], [], {}, id).catch(() => '')
    if (reply) panel?.speakText(reply)
    else panel?.retryListen()
  }

  return { onVoiceUserText }
}
