/*
 * Decides whether an agent may speak without being asked, and builds the request that asks the
 * service for its line. No state is kept here: the caller brings the messages, the idle time and
 * the switch.
 */
import type { Agent } from '../../../contract/characters/agent.ts'
import type { ProactiveCheckRequest } from '../../../contract/chat/privateChat.ts'
import type { ProactiveStatus } from '../../../contract/chat/proactive.ts'
import { numberOf } from '../../../contract/fields.ts'
import { historyText } from '../cards/cardTexts.ts'
import type { PrivateMessage } from '../history/privateMessage.ts'

const IDLE_MS = 120_000

/** Whether the service's proactive status lets this agent speak by itself. */
export function isProactive({ global_enabled, agents }: ProactiveStatus, { id, name }: Agent): boolean {
  if (!global_enabled) return false
  // An entry whose slug is the agent's id wins over one that shares its name, so an enabled
  // namesake can't overrule a disabled entry of its own.
  const own = agents.find(({ slug }) => slug === id) ?? agents.find((entry) => entry.name === name)
  return own?.enabled === true
}

/** The user has been quiet for a while, and the agent hasn't just spoken twice. */
export const isTimeToSpeak = (messages: PrivateMessage[], idleMs: number) =>
  idleMs >= IDLE_MS && messages.slice(-3).filter(({ role }) => role === 'assistant').length < 2

/**
 * Of eight messages the last six go along as history, and the newest is also sent as `message`,
 * which is empty in an empty chat.
 */
export function proactiveCheckRequest(
  agent: Agent,
  messages: PrivateMessage[],
  userName: string,
  lastActivity: number,
): ProactiveCheckRequest {
  const {
    id,
    name,
    emoji = '',
    identity = '',
    setting = '',
    backstory = '',
    appearance = '',
    tags = [],
    age = '',
  } = agent
  // A stored 0 stays 0, which `||` would turn into 0.5.
  const talkativeness = numberOf(agent.talkativeness, 0.5)
  return {
    groupId: `private_${id}`,
    agents: [{ id, name, emoji, identity, setting, backstory, appearance, tags, age, talkativeness }],
    history: messages.slice(-6).map((message) => ({
      type: message.role === 'user' ? 'user' : 'agent',
      text: historyText(message, userName),
      name: message.role === 'user' ? '用户' : name || 'AI',
      id: message.id,
    })),
    message: messages.at(-1)?.content ?? '',
    lastActivity,
    chatType: 'private',
    knowsIds: true,
  }
}
