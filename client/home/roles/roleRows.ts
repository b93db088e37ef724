import type { Agent } from '../../../contract/characters/agent.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { listedAgents } from '../recent/listedAgents.ts'
import type { FriendRecord, GroupRecord } from '../recent/records.ts'
import {
  agentEntry,
  agentFace,
  byTime,
  friendEntry,
  groupEntry,
  type RoleEntry,
} from '../recent/roleEntry.ts'
import { formatListTime } from '../recent/times.ts'

interface GroupTile {
  url: string
  text: string
}

export interface RoleRow extends RoleEntry {
  typeLabel: string
  /** Four for a group; those without a member are empty. */
  groupTiles?: GroupTile[]
  pinned: boolean
  /** Came with the system: neither edited nor deleted. */
  isOfficial: boolean
}

export type RoleFilter = 'all' | RoleEntry['kind']

export const ROLE_LABELS = { all: '全部', friend: 'vu', agent: '智能体', group: '群聊' } as const

/** The type under which favourites keep each kind. */
const STARRED_AS = { friend: 'rerev', agent: 'agent', group: 'group' } as const

const starOf = ({ kind, id }: Pick<RoleEntry, 'kind' | 'id'>) => `${STARRED_AS[kind]}:${id}`

export interface RoleSources {
  friends: FriendRecord[]
  /** When the last message of a skill character was written, by slug, as far as it is known. */
  times: ReadonlyMap<string, number>
  /** All agents, since a group member may have no row of its own. */
  agents: Agent[]
  groups: GroupRecord[]
  /** What the user starred, as "rerev:", "agent:" or "group:" and the id. */
  starred: ReadonlySet<string>
}

function friendRow(friend: FriendRecord, spokenAt: number): RoleEntry {
  const entry = friendEntry(friend)
  return {
    ...entry,
    timeText: formatListTime(spokenAt),
    sortTime: spokenAt || entry.sortTime,
  }
}

function tilesOf({ memberIds }: GroupRecord, agents: Agent[]): GroupTile[] {
  return Array.from({ length: 4 }, (_, place) => {
    const member = agents.find(({ id }) => id === memberIds[place])
    if (!member) return { url: '', text: '' }
    const { avatarUrl, avatarText } = agentFace(member)
    return { url: avatarUrl, text: avatarText }
  })
}

/** Everybody the user can talk with: the starred ones first, then by time. */
export function roleRows({ friends, times, agents, groups, starred }: RoleSources): RoleRow[] {
  const finish = (entry: RoleEntry, groupTiles?: GroupTile[]): RoleRow => ({
    ...entry,
    typeLabel: ROLE_LABELS[entry.kind],
    groupTiles,
    pinned: starred.has(starOf(entry)),
    isOfficial: entry.kind === 'friend' && isHiddenAgent(entry.id),
  })
  return [
    ...friends.map((friend) => finish(friendRow(friend, times.get(friend.slug) ?? 0))),
    ...listedAgents(agents).map((agent) => finish(agentEntry(agent, false))),
    ...groups.map((group) => finish(groupEntry(group, agents), tilesOf(group, agents))),
  ].sort((one, other) => Number(other.pinned) - Number(one.pinned) || byTime(one, other))
}

export function shownRows(rows: RoleRow[], filter: RoleFilter, search: string): RoleRow[] {
  const wanted = search.trim().toLowerCase()
  return rows.filter(
    ({ kind, name, lastMessage }) =>
      (filter === 'all' || filter === kind) &&
      (name.toLowerCase().includes(wanted) || lastMessage.toLowerCase().includes(wanted)),
  )
}
