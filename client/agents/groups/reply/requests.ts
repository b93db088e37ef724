/*
 * Turns a group's record into the bodies of two requests: one for the reply to a message or
 * prompt, one for a proactive message. Both describe the members through `cardOf` and the history
 * through `itemOf`, and neither changes the group. Members whose agent was deleted are left out,
 * because `storedMembers` skips them.
 */
import type { Agent } from '../../../../contract/characters/agent.ts'
import type { GroupProactiveRequest, GroupReplyRequest } from '../../../../contract/chat/groupChat.ts'
import { firstCharacters } from '../../../kit/firstCharacter.ts'
import { userStore } from '../../../shell/stores/userStore.ts'
import { type GroupChat, type GroupMessage, settingsOf } from '../groupRecord.ts'
import { storedMembers } from '../members.ts'
import { quotedWords } from './replyText.ts'

const PROACTIVE_HISTORY = 6

/**
 * An empty `image_sharing` also becomes 'passive', because `||` replaces it; the `??` fields
 * replace only null and undefined.
 */
const cardOf = (agent: Agent) => ({
  id: agent.id,
  name: agent.name,
  emoji: agent.emoji ?? '',
  gender: agent.gender ?? '',
  identity: agent.identity ?? '',
  age: agent.age ?? '',
  tags: agent.tags ?? [],
  appearance: agent.appearance ?? '',
  backstory: agent.backstory ?? '',
  setting: agent.setting ?? '',
  image_sharing: agent.image_sharing || 'passive',
})

const quotedIn = ({ replyTo }: Pick<GroupMessage, 'replyTo'>) =>
  replyTo && firstCharacters(quotedWords(replyTo), 100)

const itemOf = ({ type, text, name, agentId = '', replyTo }: GroupMessage) => ({
  type,
  text,
  quoted: quotedIn({ replyTo }),
  name: name || (type === 'user' ? '用户' : ''),
  agentId,
})

/** `asked` is a message of the group, or a prompt that is never shown. All other messages are the history. */
export function replyRequestOf(
  group: GroupChat,
  asked: GroupMessage | string,
  mentionedAgentId: string | null,
): GroupReplyRequest {
  const { aiDialogueEnabled, aiDialogueRounds } = settingsOf(group)
  // The history leaves out `asked` by identity, so another message with the same words stays. A
  // prompt given as a string equals no message, and the whole history is sent.
  return {
    groupId: group.id,
    message: typeof asked === 'string' ? asked : asked.text,
    quoted: typeof asked === 'string' ? undefined : quotedIn(asked),
    agents: storedMembers(group).map(cardOf),
    history: group.messages
      .filter((message) => message !== asked)
      .map((message) => ({ ...itemOf(message), _mentionOnly: Boolean(message._mentionOnly) })),
    mentionedAgentId,
    aiDialogueEnabled,
    aiDialogueRounds,
    userName: userStore.username,
    userAvatar: userStore.avatarUrl,
  }
}

export function proactiveRequestOf(group: GroupChat, lastActivity: number): GroupProactiveRequest {
  const { talkativeness } = settingsOf(group)
  // In this history the text of a `_mentionOnly` message gives way to a note that its speaker
  // answered a mention.
  return {
    groupId: group.id,
    agents: storedMembers(group).map((agent) => {
      // Picks fields one by one, so `emoji` and `image_sharing` stay out; each member gets the
      // same `talkativeness`, that of the group.
      const { id, name, gender, identity, setting, backstory, appearance, tags, age } = cardOf(agent)
      return { id, name, gender, identity, setting, backstory, appearance, tags, age, talkativeness }
    }),
    history: group.messages.slice(-PROACTIVE_HISTORY).map((message) => ({
      ...itemOf(message),
      text: message._mentionOnly ? `（${message.name || '某人'}回复了@消息）` : message.text,
    })),
    message: group.messages.at(-1)?.text ?? '',
    lastActivity,
    chatType: 'group',
  }
}
