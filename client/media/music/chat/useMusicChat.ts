import { onScopeDispose, ref, shallowRef } from 'vue'
import { idOf, listOf, recordOf, textOf } from '../../../../contract/fields.ts'
import { type HistoryLine, SENT_HISTORY } from '../../../../contract/privateChat.ts'
import { musicSession } from '../../../shell/stores/musicSession.ts'
import { refreshCredits } from '../../../shell/stores/userStore.ts'
import type { Player } from '../player/usePlayer.ts'
import { ChatFailure, sendSkillChat, streamAgentChat } from './chatRequests.ts'
import { buildMusicContext, NOT_SENT } from './chatTexts.ts'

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
  let lastSent = ''
  let request: AbortController | undefined

  function open() {
    error.value = ''
    unread.value = 0
    lines.value = listOf(musicSession.getMessages(), lineOf)
    isOpen.value = true
  }

  function append(role: HistoryLine['role'], content: string) {
    musicSession.addMessage({ role, content })
    lines.value = [...lines.value, { role, content }]
  }

  function ask(message: string, signal: AbortSignal) {
    const context = () => buildMusicContext(song.value, position.value, mediaLength.value)
    const turn = { characterId: idOf(session.value?.sourceId), message, context, signal }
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
    lastSent = text
    if (isNew) append('user', text)
    request = new AbortController()
    const { signal } = request
    try {
      const answer = await ask(text, signal)
      if (signal.aborted) return // The stored chat may be another session's by now
      append('assistant', answer)
      refreshCredits().catch(() => {}) // The shown balance stays until the next refresh
      if (!isOpen.value) unread.value++
    } catch (failure) {
      if (!signal.aborted) error.value = failure instanceof ChatFailure ? failure.message : NOT_SENT
    } finally {
      isSending.value = false
    }
  }

  function send(written = draft.value) {
    const text = written.trim()
    if (!text || isSending.value) return
    draft.value = ''
    void sendMusicChat(text, true)
  }

  function resend() {
    if (lastSent && !isSending.value) void sendMusicChat(lastSent, false)
  }

  onScopeDispose(() => request?.abort())
  return { isOpen, lines, growing, draft, isSending, error, unread, open, send, resend }
}

export type MusicChat = ReturnType<typeof useMusicChat>
