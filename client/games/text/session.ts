// The game in progress, and what a reply does to it.
import { type Fields, numberOf, textOf } from '../../../contract/fields.ts'
import type { AiGameChoice } from '../../../contract/play/textGames.ts'
import { type AiGameMessage, type AiGameState, choicesOf, messagesOf, stateOf } from './records.ts'

export interface Session {
  id: string
  messages: AiGameMessage[]
  choices: AiGameChoice[]
  state: AiGameState | undefined
  hint: string
  isFinished: boolean
  spent: number
}

/** From the reply to a start or a resume. */
export const sessionOf = (reply: Fields): Session => ({
  id: textOf(reply.session_id),
  messages: messagesOf(reply.messages),
  choices: choicesOf(reply.options),
  state: stateOf(reply.state),
  hint: textOf(reply.input_hint),
  isFinished: reply.finished === true,
  spent: numberOf(reply.spent),
})

export function afterMove(session: Session, reply: Fields): Session {
  const added = sessionOf(reply)
  return {
    id: session.id,
    messages: [...session.messages, ...added.messages],
    choices: added.choices,
    state: added.state ?? session.state,
    hint: 'input_hint' in reply ? added.hint : session.hint,
    isFinished:
      session.isFinished || added.isFinished || added.messages.some(({ type }) => type === 'result'),
    spent: Math.max(session.spent, added.spent),
  }
}

/** The choices attached to the latest message that has some, unless the character has spoken since. */
export function currentChoices({ messages, choices, isFinished }: Session): AiGameChoice[] {
  if (isFinished) return []
  const latest = messages.findLast(
    ({ type, role, options }) =>
      type !== 'config' && (options.length > 0 || role === 'agent' || role === 'ai'),
  )
  return latest?.options.length ? latest.options : choices
}

export const isWriteIn = ({ id }: AiGameChoice) =>
  ['ask', 'guess', 'secret', 'answer', 'continue'].includes(id)

export const fitOneLine = (choices: AiGameChoice[]) =>
  choices.every(({ label, kind_label }) => Array.from(label).length <= 7 && !kind_label)

/** The starting form of a life, while it is the last message. */
export function openForm({ messages }: Session) {
  const last = messages.at(-1)
  return last?.type === 'config' ? last.form : undefined
}

export const resultFor = (game: string, { messages }: Session) =>
  messages
    .flatMap((message) => (message.type === 'result' ? [message.result] : []))
    .findLast((one) => one.game === game)
