import { DAY_MS } from '../../time.ts'
import type { Store } from '../store.ts'

/** Dates are read as UTC, where every day has the same length. */
const dayBefore = (day: string) => new Date(Date.parse(day) - DAY_MS).toISOString().slice(0, 10)

/** How often an account has signed or claimed something, by local day. `subject` says what, e.g. "daily-task:chat". */
export function activityClaims({ db }: Store) {
  const add = db.prepare(
    `insert into activity_claim (account_id, subject, day, count) values (?, ?, ?, 1)
     on conflict do update set count = count + 1 where count < ?`,
  )
  const onDay = db.prepare(
    'select count from activity_claim where account_id = ? and subject = ? and day = ?',
  )
  const days = db.prepare('select day from activity_claim where account_id = ? and subject = ?')

  const daysOf = (account: number, subject: string) =>
    days.all(account, subject).map((row) => (row as { day: string }).day)

  return {
    /** Counts one more; false when the day's limit is used up. */
    take: (account: number, subject: string, day: string, limit = 1) =>
      add.run(account, subject, day, limit).changes === 1,
    countOn: (account: number, subject: string, day: string) =>
      (onDay.get(account, subject, day) as { count: number } | undefined)?.count ?? 0,
    days: daysOf,
    /** The days in a row up to today, or up to yesterday while today is still open. */
    streak(account: number, subject: string, today: string) {
      const signed = new Set(daysOf(account, subject))
      let streak = 0
      for (let day = signed.has(today) ? today : dayBefore(today); signed.has(day); day = dayBefore(day))
        streak++
      return streak
    },
  }
}
