import { fieldsOf, idOf, optionalText, textOf, textsOf } from '../fields.ts'
import { type SafetyIntervention, safetyOf } from './chat.ts'

export const MOST_ROUNDS = 8
/** The `code` of an error event that ends a stream because the credits ran out. */
export const NO_CREDITS = 'no_credits'

export interface GroupAgentCard {
  id: string
  name: string
  emoji: string
  gender: string
  identity: string
  age: string
  tags: string[]
  appearance: string
  backstory: string
  setting: string
  image_sharing: string
}

export interface GroupHistoryItem {
  type: string
  text: string
  name: string
  agentId: string
  /** What the message answers. */
  quoted?: string
  _mentionOnly: boolean
}

/** Body of `POST /api/groupchat/stream`. The service keeps no groups, so each request brings members and history. */
export interface GroupReplyRequest {
  groupId: string
  /** The user's text, a join notice, or the hidden prompt for a card that ends the history. */
  message: string
  quoted?: string
  agents: GroupAgentCard[]
  history: GroupHistoryItem[]
  mentionedAgentId: string | null
  aiDialogueEnabled: boolean
  aiDialogueRounds: number
  userName: string
  userAvatar: string
}

/** Body of `POST /api/groupchat/proactive`. */
export interface GroupProactiveRequest {
  groupId: string
  agents: (Omit<GroupAgentCard, 'emoji' | 'image_sharing'> & { talkativeness: number })[]
  history: Omit<GroupHistoryItem, '_mentionOnly'>[]
  message: string
  lastActivity: number
  chatType: 'group'
}

/** Its hotlines are lines of text, where the one-to-one chats have records. */
export type GroupSafetyNotice = Omit<SafetyIntervention, 'hotlines'> & {
  hotlines?: (string | { name: string; tel: string })[]
}

export type GroupChatStreamEvent =
  /** `isAmongMembers`: watch mode brings the answer that follows, so nobody has asked for it. */
  | { type: 'routing'; message: string; isAmongMembers?: boolean }
  | { type: 'agent'; agentId: string; agentName: string }
  | { type: 'content'; content: string }
  | { type: 'agent_done'; fullReply: string }
  | ({ type: 'safety_intervention' } & GroupSafetyNotice)
  | { type: 'error'; error: string; code?: string }

/** Undefined for kinds that a newer service may send. */
export function groupChatEventOf(value: unknown): GroupChatStreamEvent | undefined {
  const fields = fieldsOf(value) ?? {}
  const { type } = fields
  switch (type) {
    case 'routing':
      return { type, message: textOf(fields.message), isAmongMembers: fields.isAmongMembers === true }
    case 'agent':
      return { type, agentId: idOf(fields.agentId), agentName: textOf(fields.agentName) }
    case 'content':
      return { type, content: textOf(fields.content) }
    case 'agent_done':
      return { type, fullReply: textOf(fields.fullReply) }
    case 'safety_intervention': {
      const notice = safetyOf(fields)
      return { type, ...notice, hotlines: [...textsOf(fields.hotlines), ...(notice.hotlines ?? [])] }
    }
    case 'error':
      return { type, error: textOf(fields.error), code: optionalText(fields.code) }
    default:
      return undefined
  }
}
