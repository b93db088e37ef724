import { computed, onScopeDispose, ref } from 'vue'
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

/** The talk beside the song. A request outlives the sheet and the player: its answer is paid for. */
export function useMusicChat({ session, song, position, mediaLength, sheetModel }: Player) {
  const isOpen = sheetModel('chat')
  const lines = computed(() => listOf(musicSession.getMessages(), lineOf))
  /** The reply being received; kept apart, so that reopening the sheet doesn't lose it. */
  const growing = ref('')
  const draft = ref('')
  const isSending = ref(false)
  const error = ref('')
  const unread = ref(0)
  /** It has an id as long as its answer is missing and nobody knows what came of it. */
  let lastSent: { text: string; id?: string } | undefined
  let isLeft = false

  function open() {
    unread.value = 0
    const last = musicSession.getMessages().at(-1)
    const isUnanswered = last?.role === 'user' && !isSending.value
    if (isUnanswered) lastSent ??= { text: last.content, id: optionalText(last.client_msg_id) }
    // A reload cuts off a reply that may be paid already, and asking again brings it
    error.value = isUnanswered ? NOT_ANSWERED : ''
    if (last?.isLate) musicSession.noteSeen()
    isOpen.value = true
  }

  function ask(id: string, message: string) {
    const { signal } = new AbortController() // Without one of its own, a request ends after 25 s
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
    if (isNew) musicSession.addMessage({ role: 'user', content: text, client_msg_id: id })
    const asked = musicSession.getMessages().at(-1)?.timestamp
    try {
      const content = await ask(id, text)
      sent.id = undefined
      const chat = musicSession.getMessages()
      // It may be with somebody else by now, or hold the answer already, fetched by the next player
      if (!chat.some(({ timestamp }) => timestamp === asked)) return
      if (chat.some(({ answers }) => answers === asked)) return
      musicSession.addMessage({ role: 'assistant', content, answers: asked, isLate: isLeft })
      refreshCredits().catch(() => {}) // The shown balance stays until the next refresh
      if (!isOpen.value) unread.value++
    } catch (failure) {
      if (failure instanceof ToldFailure) sent.id = undefined
      error.value = failure instanceof ChatFailure ? failure.message : NOT_ANSWERED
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

  onScopeDispose(() => {
    isLeft = true
  })
  const shownError = computed(() => (lines.value.at(-1)?.role === 'user' ? error.value : ''))
  return { isOpen, lines, growing, draft, isSending, error: shownError, unread, open, send, resend }
}

export type MusicChat = ReturnType<typeof useMusicChat>
