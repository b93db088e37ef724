import { listOf, numberOf, recordOf, textOf } from '../fields.ts'

export interface UsageStatsRow {
  /** A slug, an agent id, or "__deleted__" for agents that no longer exist. */
  slug: string
  name: string
  /** Today's messages, and the user's among them. */
  total: number
  user: number
  /** The same of all time. */
  all: number
  user_all: number
}

export interface UsageStats {
  per_skill: UsageStatsRow[]
  /** Today's messages. */
  total_msgs: number
  total_all: number
  user_all: number
  total_skills: number
  /** Credits spent today. */
  today_credits: number
}

function rowOf(value: unknown): UsageStatsRow {
  const { slug, name, total, user, all, user_all } = recordOf(value)
  return {
    slug: textOf(slug),
    name: textOf(name),
    total: numberOf(total, 0),
    user: numberOf(user, 0),
    all: numberOf(all, 0),
    user_all: numberOf(user_all, 0),
  }
}

export function usageStatsOf(reply: unknown): UsageStats {
  const fields = recordOf(reply)
  return {
    per_skill: listOf(fields.per_skill, rowOf),
    total_msgs: numberOf(fields.total_msgs, 0),
    total_all: numberOf(fields.total_all, 0),
    user_all: numberOf(fields.user_all, 0),
    total_skills: numberOf(fields.total_skills, 0),
    today_credits: numberOf(fields.today_credits, 0),
  }
}

export const sumOfRows = (rows: UsageStatsRow[], count: 'total' | 'user' | 'all' | 'user_all') =>
  rows.reduce((sum, row) => sum + row[count], 0)
