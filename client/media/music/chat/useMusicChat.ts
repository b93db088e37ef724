import { onScopeDispose, ref, shallowRef } from 'vue'
import { type HistoryLine, SENT_HISTORY } from '../../../../contract/chat/privateChat.ts'
import { idOf, listOf, optionalText, recordOf, textOf } from '../../../../contract/fields.ts'
import { musicSession } from '../../../shell/stores/musicSession.ts'
import { refreshCredits } from '../../../shell/stores/userStore.ts'
import type { Player } from '../player/usePlayer.ts'
import { ChatFailure, newTurnId, sendSkillChat, streamAgentChat, ToldFailure } from './chatRequests.ts'
import { buildMusicContext, NOT_ANSWERED } from './chatTexts.ts'

function lineOf(stored: unknown): HistoryLine {
  const { role, content } = recordOf(stored)
  return { role: role === 'user' ? 'user' : 'assistant', content: textOf(content) }
}

/** The talk beside the song. A request outlives the sheet, but not the page. */
export function useMusicChat({ session, song, position, mediaLength, sheetModel }: Player) {
  const isOpen = sheetModel('chat')
  const lines = shallowRef<HistoryLine[]>([])
  /** The reply being received; kept apart, so that reopening the sheet doesn't lose it. */
  const growing = ref('')
  const draft = ref('')
  const isSending = ref(false)
  const error = ref('')
  const unread = ref(0)
  /** It has an id as long as its answer is missing and nobody knows what came of it. */
  let lastSent: { text: string; id?: string } | undefined
  let request: AbortController | undefined

  function open() {
    unread.value = 0
    const stored = musicSession.getMessages()
    lines.value = listOf(stored, lineOf)
    const last = stored.at(-1)
    const isUnanswered = last?.role === 'user' && !isSending.value
    if (isUnanswered) lastSent ??= { text: last.content, id: optionalText(last.client_msg_id) }
    // Leaving the page cuts off a reply that may be paid already, and asking again brings it
    error.value = isUnanswered ? NOT_ANSWERED : ''
    isOpen.value = true
  }

  function append(role: HistoryLine['role'], content: string, client_msg_id?: string) {
    musicSession.addMessage({ role, content, client_msg_id })
    lines.value = [...lines.value, { role, content }]
  }

  function ask(id: string, message: string, signal: AbortSignal) {
    const context = () => buildMusicContext(song.value, position.value, mediaLength.value)
    const turn = { id, characterId: idOf(session.value?.sourceId), message, context, signal }
    if (session.value?.sourceType !== 'agent') return sendSkillChat(turn)
    const history = lines.value.filter(({ content }) => content).slice(-SENT_HISTORY)
    return streamAgentChat(turn, history, (answer) => {
      growing.value = answer
    })
  }

  async function sendMusicChat(text: string, isNew: boolean) {
    isSending.value = true
    error.value = ''
    growing.value = ''
    const id = (!isNew && lastSent?.id) || newTurnId()
    const sent = { text, id: optionalText(id) }
    lastSent = sent
    if (isNew) append('user', text, id)
    request = new AbortController()
    const { signal } = request
    try {
      const answer = await ask(id, text, signal)
      if (signal.aborted) return // The stored chat may be another session's by now
      sent.id = undefined
      append('assistant', answer)
      refreshCredits().catch(() => {}) // The shown balance stays until the next refresh
      if (!isOpen.value) unread.value++
    } catch (failure) {
      if (failure instanceof ToldFailure) sent.id = undefined
      if (!signal.aborted) error.value = failure instanceof ChatFailure ? failure.message : NOT_ANSWERED
    } finally {
      isSending.value = false
    }
  }

  function send(written = draft.value) {
    const text = written.trim()
    if (!text || isSending.value) return
    draft.value = ''
    // Written once more because no answer came, also before a reload: still the same message
    const isRepeat = lastSent?.id !== undefined && lastSent.text === text
    void sendMusicChat(text, !isRepeat)
  }

  function resend() {
    if (lastSent && !isSending.value) void sendMusicChat(lastSent.text, false)
  }

  onScopeDispose(() => request?.abort())
  return { isOpen, lines, growing, draft, isSending, error, unread, open, send, resend }
}

export type MusicChat = ReturnType<typeof useMusicChat>
