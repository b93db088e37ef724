import { type Agent, displayedAgent } from '../../../contract/characters/agent.ts'
import { firstCharacter } from '../../kit/firstCharacter.ts'
import { toMillis } from '../../kit/time.ts'
import { cleanText, groupChatPreview, privateChatPreview } from './previews.ts'
import type { FriendRecord, GroupRecord } from './records.ts'
import { formatListTime } from './times.ts'

/** One row of a chat list: a skill character, one of the user's agents or a group chat. */
export interface RoleEntry {
  /** "friend:", "agent:" or "group:" and the id. */
  key: string
  kind: 'friend' | 'agent' | 'group'
  /** The slug of a skill character, else the id. */
  id: string
  name: string
  /** Empty when there is no picture; `avatarText` stands in then. */
  avatarUrl: string
  avatarText: string
  lastMessage: string
  timeText: string
  unread: number
  /** Epoch milliseconds, 0 when nothing happened yet. */
  sortTime: number
  raw: FriendRecord | Agent | GroupRecord
}

const NAMELESS = '未命名角色'
const SILENT = '还没有聊过'

const letterOf = (name: string) => firstCharacter(name) ?? '·'

const addressIn = (avatar: string) => /^(https?:|data:|blob:|\/api\/).*/is.exec(avatar.trim())?.[0] ?? ''

const uploadedPicture = (slug: string) => `/api/skills/${encodeURIComponent(slug)}/avatar`

/** An avatar that is neither an address nor the upload marker is an emoji or letter. */
export const friendPicture = ({ slug, avatar }: Pick<FriendRecord, 'slug' | 'avatar'>) =>
  avatar === '__img__' ? uploadedPicture(slug) : addressIn(avatar)

const agentPicture = ({ avatarImage, avatar }: Agent) => avatarImage?.trim() || addressIn(avatar ?? '')

export function agentFace(record: Agent) {
  const agent = displayedAgent(record)
  return { avatarUrl: agentPicture(agent), avatarText: agent.emoji || letterOf(agent.name) }
}

function unreadOf(record: { unread?: unknown; unread_count?: unknown }): number {
  return Math.max(0, Math.floor(Number(record.unread || record.unread_count)) || 0)
}

export function friendEntry(friend: FriendRecord): RoleEntry {
  const sortTime = toMillis(friend.updated_at)
  return {
    key: `friend:${friend.slug}`,
    kind: 'friend',
    id: friend.slug,
    name: friend.name || NAMELESS,
    avatarUrl: friendPicture(friend),
    avatarText: letterOf(friend.name),
    lastMessage: cleanText(friend.last_msg) || SILENT,
    timeText: formatListTime(sortTime),
    unread: unreadOf(friend),
    sortTime,
    raw: friend,
  }
}

/** The home screen counts an agent's creation as its first activity; the role list counts only messages. */
export function agentEntry(agent: Agent & { lastChatAt?: unknown }, countsMaking = true): RoleEntry {
  const { text, stamp } = privateChatPreview(agent)
  const spokenAt = stamp || toMillis(agent.lastChatAt)
  const sortTime = spokenAt || toMillis(agent.createdAt)
  const isAlive = spokenAt || (countsMaking && sortTime)
  return {
    key: `agent:${agent.id}`,
    kind: 'agent',
    id: agent.id,
    name: displayedAgent(agent).name || NAMELESS,
    ...agentFace(agent),
    lastMessage: text || (isAlive ? '暂无消息预览' : SILENT),
    timeText: text && formatListTime(sortTime),
    unread: unreadOf(agent),
    sortTime,
    raw: agent,
  }
}

/** `members` are all agents, also those that no list shows as lines of their own. */
export function groupEntry(group: GroupRecord, members: Agent[]): RoleEntry {
  const { text, stamp } = groupChatPreview(group)
  const sortTime = stamp || toMillis(group.createdAt)
  const first = members.find(({ id }) => id === group.memberIds[0])
  return {
    key: `group:${group.id}`,
    kind: 'group',
    id: group.id,
    name: group.name || '群聊',
    avatarUrl: first ? agentFace(first).avatarUrl : '',
    avatarText: letterOf(group.name || '群'),
    lastMessage: text || '暂无消息',
    timeText: text && formatListTime(sortTime),
    unread: unreadOf(group),
    sortTime,
    raw: group,
  }
}

const names = new Intl.Collator('zh-Hans-CN')

/** Newest first; equal times by name. */
export const byTime = (one: RoleEntry, other: RoleEntry) =>
  other.sortTime - one.sortTime || names.compare(one.name, other.name)
