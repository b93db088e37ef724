/*
 * Plays the user's moves in a text game and folds each reply into the session ref that the caller
 * owns. Options, drafts and direct actions all end in sendGameAction, which refuses to start while
 * isBusy is set. When a move is refused or its answer is lost, catchUp fetches the stored session
 * and adopts it if it has grown.
 */
import { type Ref, ref } from 'vue'
import { type Fields, textOf } from '../../../contract/fields.ts'
import type { AiGameChoice } from '../../../contract/play/textGames.ts'
import { buys, openRequests } from '../../shell/requests/openRequests.ts'
import { afterMove, isWriteIn, type Session, sessionOf } from './session.ts'
import { textGamesClient as client } from './textGamesClient.ts'

const MOVE = 'game-move'

interface Screen {
  session: Ref<Session>
  isBusy: Ref<boolean>
  tell: (text: string) => void
  takeBalance: (given: unknown) => void
}

export function useMoves({ session, isBusy, tell, takeBalance }: Screen) {
  const isThinking = ref(false)
  const draft = ref('')
  /** Goes up whenever the input should get the focus. */
  const focusRequests = ref(0)
  /** The service may have played a move whose answer was lost. True when it has. */
  async function catchUp({ id, messages }: Session) {
    const reply = await client.resume(id).catch((): Fields => ({}))
    const stored = sessionOf(reply)
    // Compared with the session before the move: 6 messages then and 6 stored means nothing was
    // played, 8 means the story went on. A changed id means the user has left this session, so the
    // reply is dropped.
    if (reply.success !== true || session.value.id !== id || stored.messages.length <= messages.length)
      return false
    openRequests.close(MOVE)
    session.value = { ...stored, id }
    takeBalance(reply.balance)
    return true
  }

  async function sendGameAction(action: string, text = '', extra: Fields = {}): Promise<boolean> {
    const before = session.value
    if (!before.id || isBusy.value) return false
    const body = { session_id: before.id, action, text, spent: before.spent, ...extra }
    // One that got no answer is played and charged once, however late it is sent again
    const move = buys(MOVE, { about: JSON.stringify([body, before.messages.length]) })
    isBusy.value = isThinking.value = true
    try {
      const reply = await client.move(move, body)
      openRequests.close(MOVE)
      if (reply.success !== true) {
        tell(textOf(reply.error) || '推进失败')
        await catchUp(before) // Another device may have played on
        return false
      }
      // The user may have gone back to the lobby meanwhile
      if (session.value.id === before.id) session.value = afterMove(session.value, reply)
      takeBalance(reply.balance)
      return true
    } catch {
      tell('网络异常')
      // The request stays open unless the stored story has grown, so sending the same move again
      // doesn't count as a new one.
      return await catchUp(before)
    } finally {
      isBusy.value = isThinking.value = false
    }
  }

  const sendGameText = async (text: string) => text !== '' && sendGameAction('', text)

  async function sendDraft() {
    const text = draft.value.trim()
    const { id } = session.value
    if (!text || isBusy.value) return
    draft.value = ''
    // The text comes back only if the move failed, the same session is open and nothing new was
    // typed.
    if (!(await sendGameText(text)) && session.value.id === id) draft.value ||= text
  }

  function suggest(text: string) {
    draft.value = text
    focusRequests.value++
  }

  async function chooseGameOption(choice: AiGameChoice) {
    if (isBusy.value) return
    // An option without an id is sent by its label, as if typed.
    if (!isWriteIn(choice)) return choice.id ? sendGameAction(choice.id) : sendGameText(choice.label)
    focusRequests.value++
    tell(choice.id === 'secret' ? '先写下你心里的那个东西' : '在下面写一句，再点发送')
  }

  return { isThinking, draft, focusRequests, sendGameAction, sendDraft, suggest, chooseGameOption }
}
