import type { Agent } from '../characters/agent.ts'
import type { BigEvent } from '../characters/life.ts'
import { fieldsOf, listOf, optionalNumber, textOf, textsOf } from '../fields.ts'
import { bigEventOf, type SafetyIntervention, safetyOf } from './chat.ts'

/** How many earlier messages a user's send carries. */
export const SENT_HISTORY = 20

export interface HistoryLine {
  role: 'user' | 'assistant'
  content: string
  /** As in `CopiedMessage`: what another device has removed meanwhile reaches no prompt. */
  id?: number
}

/** Body of `POST /api/agent/private_chat`: the private chat, its card replies, the music chat and the plaza's trial. */
export interface PrivateChatRequest {
  agent: Agent
  /** The user's text. In a card reply it is an instruction, and the card ends the history. */
  message: string
  history: HistoryLine[]
  userName?: string
  userAvatar?: string
  /** The same in every repeat of one send. Card replies and the trial have none. */
  client_msg_id?: string
  images?: string[]
  sticker_id?: string
  reply_to?: CopiedMessage['replyTo']
  music_context?: string
  free_trial?: boolean
  /** The `id` of the message to answer, in the device's list. */
  message_id?: number
}

/** What the ids of the music chat's turns begin with. */
export const MUSIC_TURN_PREFIX = 'mp-'

export type PrivateChatStreamEvent =
  | { type: 'content' | 'segment'; content: string }
  /** `written` holds the ids of the messages as which the service keeps the reply, until the device has cut its own. */
  | { type: 'done'; written?: number[] }
  | { type: 'error'; error: string }
  | { type: 'content_intercepted'; message: string }
  | ({ type: 'safety_intervention' } & SafetyIntervention)
  | { type: 'big_event'; event: BigEvent }
  | { type: 'images'; images: string[] }
  | { type: 'sticker'; url: string }

/** Undefined for an event that says nothing, and for kinds that a newer service may send. */
export function privateChatEventOf(value: unknown): PrivateChatStreamEvent | undefined {
  const fields = fieldsOf(value)
  const type = fields?.type
  if (!fields) return
  switch (type) {
    case 'content':
    case 'segment':
      return { type, content: textOf(fields.content) }
    case 'done':
      return { type, written: fields.written ? listOf(fields.written, optionalNumber) : undefined }
    case 'error':
      return { type, error: textOf(fields.error) }
    case 'content_intercepted':
      return { type, message: textOf(fields.message) }
    case 'safety_intervention':
      return { type, ...safetyOf(fields) }
    case 'big_event': {
      const event = bigEventOf(fields.event)
      return event && { type, event }
    }
    case 'images':
      return { type, images: textsOf([fields.images].flat()).filter(Boolean) }
    case 'sticker':
      return { type, url: textOf(fields.url) }
    default:
      return undefined
  }
}

/** A message of a private chat, as the user's devices and the service exchange it. */
export interface CopiedMessage extends HistoryLine {
  /**
   * Names the message on every device and in the service. It is also its place in the chat: epoch microseconds, of which
   * `ts` has the milliseconds.
   */
  id: number
  ts: number
  images?: string[]
  /** The quoted message; `role` is the label of its sender. */
  replyTo?: { role: string; content: string }
  /** The ids of the service's own messages that this one, together with others of the same reply, takes the place of. */
  instead?: number[]
}

/** Both sides compare the sums of `id % ID_DIGEST`, which stay exact for any number of messages. */
export const ID_DIGEST = 1_000_003

/** The `id` of a message that was stored before messages had one; `previous` is that of the message before it. */
export const idFromTime = (ts: number, previous = -1) => {
  const first = Math.floor(ts) * 1000
  return previous >= first && previous < first + 999 ? previous + 1 : first
}

export const timeOfId = (id: number) => Math.floor(id / 1000)

/** The weather where the user is. The numbers are null and the condition is empty when the forecast failed. */
export interface WeatherRecord {
  date: string
  city: string
  temp: number | null
  condition: string
  humidity: number | null
}

/** Body of `POST /api/agent/proactive`: a chat that has gone quiet asks whether its agent wants to speak. */
export interface ProactiveCheckRequest {
  groupId: string
  agents: [Agent]
  history: { type: 'user' | 'agent'; text: string; name: string; id: number }[]
  /** The text of the last message. */
  message: string
  /** Epoch milliseconds. */
  lastActivity: number
  chatType: 'private'
  /** The device tells messages apart by their `id`, which an empty `history` can't show. */
  knowsIds: true
}

/** Body of `POST /api/agent/context-greeting`. */
export interface ContextGreetingRequest {
  slug: string
  context: HistoryLine[]
  /** As in `ProactiveCheckRequest`. */
  knowsIds: true
}
