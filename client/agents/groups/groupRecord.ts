import { shallowReactive } from 'vue'
import type { GiftBox, MusicCard } from '../../../contract/chat/chat.ts'
import { MOST_ROUNDS } from '../../../contract/chat/groupChat.ts'
import {
  fieldsOf,
  idOf,
  listOf,
  numberOf,
  oneOf,
  optionalText,
  textOf,
  textsOf,
} from '../../../contract/fields.ts'
import type { StarCard } from '../../conversation/chatkit/coins/starCard.ts'
import { clamp } from '../../kit/numbers.ts'
import { toMillis } from '../../kit/time.ts'

export interface Quote {
  /** Where the quoted message stood when it was quoted. */
  msgIndex: number
  name: string
  text: string
}

const messageTypes = ['user', 'agent', 'system', 'thinking'] as const

/** Identified by object identity, and shallowly reactive so that a streaming reply re-renders only its own row. */
export interface GroupMessage {
  type: (typeof messageTypes)[number]
  text: string
  /** Epoch milliseconds; 0 when unknown. */
  timestamp: number
  agentId?: string
  /** The speaker's name when the message was written. */
  name?: string
  agentName?: string
  replyTo?: Quote
  images?: string[]
  musicCard?: MusicCard
  /** Marks a card. */
  local?: boolean
  redpacket?: boolean
  transfer?: boolean
  rp?: StarCard
  giftBox?: GiftBox
  _sendFailed?: boolean
  /** Its answer is under way in this page. */
  _isAwaited?: boolean
  /** Whom it mentions; undefined until it is sent. */
  _mentioned?: string | null
  /** The key of the request that it answers. */
  _answers?: string
  _streaming?: boolean
  /** It answers a message that mentioned a member. */
  _mentionOnly?: boolean
  _autoRead?: boolean
}

export interface GroupSettings {
  proactiveEnabled: boolean
  /** Watch mode: the members go on answering each other. */
  aiDialogueEnabled: boolean
  talkativeness: number
  aiDialogueRounds: number
}

/** Shallowly reactive: a change of `messages` or `memberIds` replaces the list. */
export interface GroupChat extends Partial<GroupSettings> {
  id: string
  name: string
  memberIds: string[]
  messages: GroupMessage[]
  createdAt: number
  _showDisclaimer?: boolean
  _truncatedWarned?: boolean
  /** When a backup of this device last brought back what was missing. */
  backSince?: number
}

export const settingsOf = (group: Partial<GroupSettings> = {}): GroupSettings => ({
  proactiveEnabled: Boolean(group.proactiveEnabled),
  aiDialogueEnabled: Boolean(group.aiDialogueEnabled),
  talkativeness: typeof group.talkativeness === 'number' ? clamp(group.talkativeness) : 0.5,
  aiDialogueRounds:
    typeof group.aiDialogueRounds === 'number'
      ? clamp(Math.round(group.aiDialogueRounds), 1, MOST_ROUNDS)
      : 1,
})

export const newMessage = (fields: Omit<GroupMessage, 'timestamp'> & { timestamp?: number }): GroupMessage =>
  shallowReactive({ timestamp: Date.now(), ...fields })

function quoteOf(stored: unknown): Quote | undefined {
  const quote = fieldsOf(stored)
  return (
    quote && { msgIndex: numberOf(quote.msgIndex, -1), name: textOf(quote.name), text: textOf(quote.text) }
  )
}

/**
 * A reply that was under way when it was saved counts as finished, and its thinking row is dropped. The message that it
 * answers can be sent again.
 */
function messageOf(stored: unknown): GroupMessage | undefined {
  const fields = fieldsOf(stored)
  if (!fields || fields.type === 'thinking') return
  return newMessage({
    ...fields,
    type: oneOf(fields.type, messageTypes) ?? 'user',
    text: textOf(fields.text),
    timestamp: toMillis(fields.timestamp),
    agentId: idOf(fields.agentId) || undefined,
    name: optionalText(fields.name),
    replyTo: quoteOf(fields.replyTo),
    images: Array.isArray(fields.images) ? textsOf(fields.images) : undefined,
    _streaming: undefined,
    _isAwaited: undefined,
    _sendFailed: Boolean(fields._sendFailed || fields._isAwaited) || undefined,
    _mentioned: fields._mentioned === null ? null : optionalText(fields._mentioned),
    _answers: optionalText(fields._answers),
  })
}

/** Undefined for a record without an id. Unknown fields are kept. */
export function groupOf(stored: unknown): GroupChat | undefined {
  const fields = fieldsOf(stored)
  const id = idOf(fields?.id)
  if (!fields || !id) return
  return shallowReactive({
    ...fields,
    id,
    name: textOf(fields.name),
    memberIds: [...new Set(listOf(fields.memberIds).map(idOf))].filter(Boolean),
    messages: listOf(fields.messages, messageOf),
    createdAt: toMillis(fields.createdAt),
  })
}
