/*
 * Stores activities of several types in one table and notes which accounts joined them. The fields
 * that all queries or lists may need have their own columns, while whatever differs by type goes
 * into a JSON record; reading merges the two again into one object whose `type` tells which rules
 * it carries.
 */
import type {
  GridConfig,
  HolidayConfig,
  LotteryConfig,
  SentPrize,
  TaskConfig,
} from '../../../contract/play/activities.ts'
import type { Store } from '../store.ts'

interface ClawSettings {
  mode: 'target' | 'auto'
  /** Credits for one coin. */
  cost: number
  max_spins: number
  /** Plays until a fragment is certain; 0 for no guarantee. */
  guarantee: number
  show_probability: boolean
  theme?: string
  title: string
}

/** What each type of activity adds. */
type Rules =
  | { type: 'checkin'; reward: number; greetings: string[] }
  | { type: 'task'; reward: number; need_review: boolean; task_config: Partial<TaskConfig> }
  | { type: 'holiday'; config: HolidayConfig; chat_goal: number }
  | { type: 'lottery'; config: LotteryConfig; prizes: SentPrize[] }
  | { type: 'grid'; config: GridConfig; prizes: SentPrize[] }
  | { type: 'claw'; config: ClawSettings; prizes: SentPrize[] }

export type Activity = Rules & {
  id: string
  status: 'published' | 'ended' | 'draft'
  title: string
  description: string
  cover?: string
  starts_at?: number
  ends_at?: number
}

/**
 * Narrows the union by its type: `ActivityOf<'task'>` has `task_config`, but no `prizes`.
 */
export type ActivityOf<Type extends Activity['type']> = Extract<Activity, { type: Type }>

interface Row {
  id: string
  type: string
  status: string
  starts_at: number | null
  ends_at: number | null
  record: string
}

/**
 * The columns are spread after the record, so they win over a field of the same name in the JSON.
 * Null times become undefined, as the optional fields of an activity expect.
 */
const activityIn = ({ record, starts_at, ends_at, ...row }: Row): Activity => ({
  ...JSON.parse(record),
  ...row,
  starts_at: starts_at ?? undefined,
  ends_at: ends_at ?? undefined,
})

/** The activities that the cloud stand-in runs, and who has taken part in them. */
export function activities({ db }: Store) {
  const all = db.prepare('select * from activity order by rowid')
  const find = db.prepare('select * from activity where id = ?')
  const add = db.prepare('insert into activity values (?, ?, ?, ?, ?, ?)')
  // Joining twice is ignored, which lets the participant count be a plain count of rows.
  const join = db.prepare(
    'insert or ignore into activity_participant (account_id, activity_id) values (?, ?)',
  )
  const participants = db.prepare('select count(*) as count from activity_participant where activity_id = ?')

  return {
    all: () => (all.all() as unknown as Row[]).map(activityIn),
    find(id: string) {
      const row = find.get(id) as Row | undefined
      return row && activityIn(row)
    },
    // What is not taken out by name lands in the record: for a check-in that is title,
    // description, cover, reward and greetings. The values are bound by position, so their order
    // must match the table's columns.
    add: ({ id, type, status, starts_at, ends_at, ...record }: Activity) =>
      void add.run(id, type, status, starts_at ?? null, ends_at ?? null, JSON.stringify(record)),
    join: (account: number, activity: string) => void join.run(account, activity),
    participants: (activity: string) => (participants.get(activity) as { count: number }).count,
  }
}
