import {
  type HistoryLine,
  MUSIC_TURN_PREFIX,
  type PrivateChatStreamEvent,
  privateChatEventOf,
} from '../../../../contract/chat/privateChat.ts'
import { type Fields, idOf, recordOf } from '../../../../contract/fields.ts'
import { readDataLines } from '../../../kit/dataLines.ts'
import { newKey } from '../../../kit/ids.ts'
import { privateChatClient } from '../../../private_chat/privateChatClient.ts'
import { at } from '../../../shell/requests/requestTable.ts'
import { sendOnce } from '../../../shell/requests/send.ts'
import { agentStore } from '../../../shell/stores/agentStore.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { musicFailureText, NO_ANSWER } from './chatTexts.ts'

/** A failure whose message is meant for the user. */
export class ChatFailure extends Error {}

/** The service itself said that it failed, so nothing came of the message and nothing was paid for it. */
export class ToldFailure extends ChatFailure {}

interface Turn {
  /** The same for every try of one message, so that a lost answer isn't paid for again. */
  id: string
  characterId: string
  message: string
  /** Asked at the moment of the request. */
  context: () => string
  signal: AbortSignal
}

export const newTurnId = () => `${MUSIC_TURN_PREFIX}${Date.now()}-${newKey('').slice(0, 6)}`

const commonFields = ({ id, message, context }: Turn) => ({
  message,
  userName: userStore.username,
  music_context: context(),
  client_msg_id: id,
})

const bodyOf = async (response: Response) => recordOf(await response.json().catch(() => ({})))

/** A refusal that gives no reason comes from somewhere on the way, and says nothing of the message. */
const refusalFrom = (body: Fields) =>
  new (body.error || body.message ? ToldFailure : ChatFailure)(musicFailureText(body))

function spoken(answer: string) {
  if (!answer.trim()) throw new ChatFailure(NO_ANSWER)
  return answer.trim()
}

export async function sendSkillChat(turn: Turn) {
  if (!turn.characterId) throw new ChatFailure('没找到这个角色')
  const request = { ...commonFields(turn), search: false }
  const response = await sendOnce(
    ['makes', 'POST', at`/api/chat/${turn.characterId}/send`, request],
    turn.signal,
  )
  const body = await bodyOf(response)
  if (!response.ok || (body.error && !body.reply)) throw refusalFrom(body)
  return spoken(idOf(body.reply || body.content))
}

/** The music chat shows words only: no pictures, stickers, life events or safety overlays. */
function withEvent(answer: string, event: PrivateChatStreamEvent | undefined) {
  switch (event?.type) {
    case 'content':
      return answer + event.content
    case 'segment':
      return event.content || answer
    case 'content_intercepted':
      return answer + (event.message || '这条回复被拦下了')
    case 'error':
      throw new ToldFailure(event.error || NO_ANSWER)
    default:
      return answer
  }
}

export async function streamAgentChat(turn: Turn, history: HistoryLine[], show: (answer: string) => void) {
  const agent = await agentStore.findAgent(turn.characterId)
  if (!agent) throw new ChatFailure('没找到这个智能体')
  const request = { ...commonFields(turn), agent, history, userAvatar: userStore.avatarUrl }
  const response = await privateChatClient.reply(request, turn.signal)
  if (!response.ok) throw refusalFrom(await bodyOf(response))
  if (!response.body) throw new ChatFailure('聊天连接失败')

  let answer = ''
  const take = (value: unknown) => {
    answer = withEvent(answer, privateChatEventOf(value))
    show(answer)
  }
  try {
    await readDataLines(response.body, take, undefined, { readsPastEndMark: true })
  } catch (failure) {
    // After a broken connection the words that came are the answer
    if (failure instanceof ChatFailure) throw failure
  }
  return spoken(answer)
}
