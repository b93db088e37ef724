/*
 * Joins the service's counts of messages per skill with counts taken from the chats on the device,
 * then works out the figures of one range. mergeStats first settles which side counts a chat, lets
 * localRows turn the device's histories into rows of the same shape, and adds those to the
 * service's totals. statsIn takes the merged result and picks today's or all-time fields from it.
 * Nothing here fetches or stores: the caller passes in the chats and the midnight that divides
 * today from earlier.
 */
import { sumOfRows, type UsageStats, type UsageStatsRow } from '../../../contract/account/usageStats.ts'
import { type Fields, idOf, recordOf, textOf } from '../../../contract/fields.ts'
import { toMillis } from '../../kit/time.ts'
import { isHiddenAgent } from '../../shell/stores/agentStore.ts'
import { percentOf } from '../figures.ts'

/**
 * Cuts only the list of top rows; the totals in statsIn still take in the rows below the cut.
 */
const SHOWN_ROWS = 5

/** What the device knows beside the service's counts. */
export interface LocalChats {
  /** The account's agents, and the older list on the device. */
  agents: Fields[]
  olderAgents: Fields[]
  histories: [agentId: string, messages: unknown[]][]
}

const agentIdOf = (agent: Fields) => idOf(agent.id || agent.agent_id)

/**
 * The first agent with an id gives its name, so the order of the list matters: localRows puts the
 * account's agents ahead of the older ones. An agent with neither name nor remark goes by its id.
 */
function namesOf(agents: Fields[]) {
  const names = new Map<string, string>()
  for (const agent of agents) {
    const id = agentIdOf(agent)
    if (!names.has(id)) names.set(id, textOf(agent.name || agent.remark) || id)
  }
  return names
}

/**
 * The Set counts an agent once even when both lists hold it. The `_rerev` mark is looked at only
 * in the account's list.
 */
function countAgents({ agents, olderAgents }: LocalChats) {
  const counted = [...agents.filter((agent) => !agent._rerev), ...olderAgents].filter(
    (agent) => agentIdOf(agent) && !isHiddenAgent(agent.slug || agentIdOf(agent)),
  )
  return new Set(counted.map(agentIdOf)).size
}

/** A message without a time counts as today's. */
function rowOf(slug: string, name: string, history: unknown[], midnight: number): UsageStatsRow {
  const messages = history.map(recordOf)
  // A `ts` of 0 is falsy and so counts as today's, like a missing one.
  const todays = messages.filter(({ ts }) => !ts || toMillis(ts) >= midnight)
  const byUser = (some: Fields[]) => some.filter(({ role }) => role === 'user').length
  return {
    slug,
    name,
    total: todays.length,
    user: byUser(todays),
    all: messages.length,
    user_all: byUser(messages),
  }
}

function localRows({ agents, olderAgents, histories }: LocalChats, midnight: number) {
  const names = namesOf([...agents, ...olderAgents])
  const known = histories.flatMap(([id, history]) => {
    const name = names.get(id)
    return name ? [rowOf(id, name, history, midnight)] : []
  })
  // Chats whose agent is in neither list are pooled into one row: two of them with 3 and 4
  // messages give a single row whose `all` is 7. Without such chats that row is empty, and the
  // filter below drops it.
  const orphaned = histories.flatMap(([id, history]) => (names.has(id) ? [] : history))
  return [...known, rowOf('__deleted__', '其他（已删除角色）', orphaned, midnight)].filter(
    ({ all }) => all > 0,
  )
}

export function mergeStats(service: UsageStats, local: LocalChats, midnight: number): UsageStats {
  // Such slugs are agents, whose chats the device counts
  const skills = service.per_skill.filter(({ slug }) => !/^[\da-f]{8}-[\da-f]{4}-/i.test(slug))
  // A device may hold copies of skills' chats among the private ones
  const histories = local.histories.filter(([id]) => !skills.some(({ slug }) => slug === id))
  const own = localRows({ ...local, histories }, midnight)
  const countOf = (row: UsageStatsRow) => row.all || row.total
  // The Map keeps one row for a slug, the last one given. Rows are ranked by their all-time count,
  // or by today's where that is 0.
  const rows = [...new Map([...skills, ...own].map((row) => [row.slug, row])).values()]
    .filter((row) => countOf(row) > 0)
    .sort((one, other) => countOf(other) - countOf(one))
  return {
    ...service,
    per_skill: rows,
    total_msgs: service.total_msgs + sumOfRows(own, 'total'),
    total_all: service.total_all + sumOfRows(own, 'all'),
    user_all: service.user_all + sumOfRows(own, 'user_all'),
    total_skills: (service.total_skills || rows.length) + countAgents(local),
  }
}

export type StatsRange = 'today' | 'all'

/** The figures of one range, as the view shows them. */
export function statsIn(stats: UsageStats, range: StatsRange) {
  // `every` names the field that counts both sides' messages and `users` the one for the user's
  // own, so the code below serves both ranges.
  const [every, users] = range === 'all' ? (['all', 'user_all'] as const) : (['total', 'user'] as const)
  const rows = stats.per_skill
  const total = (range === 'all' ? stats.total_all : stats.total_msgs) || sumOfRows(rows, every)
  // `received` is held at 0 row by row, so a row with 3 messages but 5 by the user doesn't lower
  // the others' sum. In `top`, filter makes a new array, so sort leaves `per_skill` in its order.
  // With a total of 40, a row of 10 messages, 4 of them sent, has its share from 4 of 10 and its
  // bar from 10 of 40; the bar is capped because the service's total may be smaller than a row.
  return {
    total,
    sent: sumOfRows(rows, users),
    received: rows.reduce((sum, row) => sum + Math.max(0, row[every] - row[users]), 0),
    top: rows
      .filter((row) => row[every] > 0)
      .sort((one, other) => other[every] - one[every])
      .slice(0, SHOWN_ROWS)
      .map((row) => ({
        slug: row.slug,
        name: row.name,
        count: row[every],
        sent: row[users],
        share: percentOf(row[users], row[every]),
        bar: Math.min(100, percentOf(row[every], total)),
      })),
  }
}
