import { localDay } from '../localTime.ts'
import type { Store } from '../store.ts'

/** What is counted. A feature that counts something new adds its kind here. */
export type UsageKind =
  /** An answered turn with a skill character. */
  | 'chat'
  /** An answered turn of a private chat. */
  | 'agent_chat'
  | 'group_chat'
  /** A picture drawn for the user, or sent by a character in a reply. */
  | 'picture'
  | 'gift'
  | 'voice'
  | 'moment'
  | 'game'
  | 'story'
  /** A play that the cloud stand-in's claw machine has taken a coin for. */
  | 'claw'
  /** A claw play that the client has reported. */
  | 'claw_report'

/** The turns of all three chats. */
export const chatKinds: UsageKind[] = ['chat', 'agent_chat', 'group_chat']

type Kinds = UsageKind | UsageKind[]

/** How often an account did something, by local day: for daily tasks, badges and statistics. */
export function usage({ db }: Store) {
  // Work may end after its account was deleted; then there is nothing to count
  const add = db.prepare(
    `insert into usage (account_id, kind, day, count) select id, ?, ?, ? from account where id = ?
     on conflict do update set count = count + excluded.count`,
  )
  const ofKinds = 'account_id = ? and kind in (select value from json_each(?))'
  const total = db.prepare(`select total(count) as sum from usage where ${ofKinds}`)
  const onDay = db.prepare(`select total(count) as sum from usage where ${ofKinds} and day = ?`)
  const byDay = db.prepare(
    `select day, total(count) as count from usage where ${ofKinds} group by day order by day`,
  )
  const listOf = (kinds: Kinds) => JSON.stringify([kinds].flat())
  const sumOf = (row: unknown) => (row as { sum: number }).sum

  return {
    count(account: number, kind: UsageKind, now: number, times = 1) {
      if (times > 0) add.run(kind, localDay(now), times, account)
    },
    total: (account: number, kinds: Kinds) => sumOf(total.get(account, listOf(kinds))),
    today: (account: number, kinds: Kinds, now: number) =>
      sumOf(onDay.get(account, listOf(kinds), localDay(now))),
    /** The days on which anything was counted, oldest first. */
    days: (account: number, kinds: Kinds) =>
      byDay.all(account, listOf(kinds)) as { day: string; count: number }[],
  }
}
