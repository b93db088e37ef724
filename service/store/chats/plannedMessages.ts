import type { Store } from '../store.ts'

/**
 * `user` and `weekly` messages have the user's text. The others are written when they are sent: `chat` by the day's
 * plan, `reunion` by that plan after a long silence, `idle` into an open chat.
 */
export type PlannedKind = 'user' | 'weekly' | 'chat' | 'reunion' | 'idle'

export interface PlannedMessage {
  id: number
  character_id: number
  weekly_task_id: number | null
  kind: PlannedKind
  due_at: number
  content: string
  reason: string
  status: 'pending' | 'sent' | 'cancelled' | 'skipped'
  sent_at: number | null
}

interface WeeklyTask {
  id: number
  character_id: number
  days: number[]
  time: string
  content: string
  reason: string
  next_at: number
}

type NewMessage = Pick<PlannedMessage, 'kind' | 'due_at'> &
  Partial<Pick<PlannedMessage, 'content' | 'reason' | 'weekly_task_id'>>

const messagesOf = (rows: unknown[]) => rows as PlannedMessage[]
const tasksOf = (rows: Record<string, unknown>[]) =>
  rows.map((row) => ({ ...row, days: JSON.parse(String(row.days)) }) as WeeklyTask)

/** The messages that characters send by themselves, before and after they are sent, and the weekly tasks behind some. */
export function plannedMessages({ db }: Store) {
  const add = db.prepare(`
    insert into planned_message (character_id, kind, due_at, content, reason, weekly_task_id) values (?, ?, ?, ?, ?, ?)`)
  const since = db.prepare(
    'select * from planned_message where character_id = ? and due_at >= ? order by due_at, id',
  )
  const due = db.prepare(`
    select *, (select account_id from character where character.id = character_id) as account
    from planned_message where status = 'pending' and due_at <= ? order by due_at, id`)
  const close = db.prepare(
    "update planned_message set status = ? where id = ? and character_id = ? and status = 'pending'",
  )
  const markSent = db.prepare(`
    update planned_message set status = 'sent', kind = ?, content = ?, sent_at = ? where id = ? and status = 'pending'`)
  const postpone = db.prepare('update planned_message set due_at = ? where id = ?')
  const dropPlan = db.prepare(
    "delete from planned_message where character_id = ? and kind = 'chat' and status = 'pending'",
  )
  const collect = db.prepare(`
    update planned_message set is_collected = 1
    where status = 'sent' and kind != 'idle' and not is_collected and content != ''
      and character_id in (select id from character where account_id = ?)
    returning *`)
  const forgetBefore = db.prepare('delete from planned_message where character_id = ? and due_at < ?')

  const addWeekly = db.prepare(
    'insert into weekly_task (character_id, days, time, content, reason, next_at) values (?, ?, ?, ?, ?, ?)',
  )
  const weeklyOf = db.prepare('select * from weekly_task where character_id = ? order by time, id')
  const weeklyDue = db.prepare('select * from weekly_task where next_at <= ?')
  const moveWeekly = db.prepare('update weekly_task set next_at = ? where id = ?')
  const removeWeekly = db.prepare('delete from weekly_task where id = ? and character_id = ?')

  return {
    add: (
      character: number,
      { kind, due_at, content = '', reason = '', weekly_task_id = null }: NewMessage,
    ) => Number(add.run(character, kind, due_at, content, reason, weekly_task_id).lastInsertRowid),
    /** In the order of their times. */
    since: (character: number, from: number) => messagesOf(since.all(character, from)),
    /** The pending messages of all accounts whose time has come. */
    due: (now: number) => due.all(now) as unknown as (PlannedMessage & { account: number })[],
    /** False when the character has no such pending message. */
    close: (character: number, id: number, status: 'cancelled' | 'skipped') =>
      close.run(status, id, character).changes === 1,
    /** False when the message is no longer pending; then it must not be sent. */
    markSent: (id: number, kind: PlannedKind, content: string, now: number) =>
      markSent.run(kind, content, now, id).changes === 1,
    postpone: (id: number, dueAt: number) => void postpone.run(dueAt, id),
    dropPlan: (character: number) => void dropPlan.run(character),
    /** The sent messages that no earlier call has given. */
    collect: (account: number) => messagesOf(collect.all(account)),
    forgetBefore: (character: number, moment: number) => void forgetBefore.run(character, moment),

    addWeekly: ({ character_id, days, time, content, reason, next_at }: Omit<WeeklyTask, 'id'>) =>
      Number(
        addWeekly.run(character_id, JSON.stringify(days), time, content, reason, next_at).lastInsertRowid,
      ),
    weeklyOf: (character: number) => tasksOf(weeklyOf.all(character)),
    weeklyDue: (now: number) => tasksOf(weeklyDue.all(now)),
    moveWeekly: (id: number, nextAt: number) => void moveWeekly.run(nextAt, id),
    removeWeekly: (character: number, id: number) => removeWeekly.run(id, character).changes === 1,
  }
}
