/*
 * Records chat bans with their start, end and appeal, and keeps reports of content with a reason.
 * A ban's row stays after it is lifted, so `bansSince` still gives it.
 */
import type { Store } from '../store.ts'

export interface Ban {
  id: number
  beganAt: number
  expiresAt: number
  /**
   * Null until `lift` sets it.
   */
  appealedAt: number | null
}

/** Chat bans and reported replies. */
export function safetyRecords({ db }: Store) {
  // The bound is exclusive: a ban that began exactly at the moment is left out.
  const since = db.prepare(`
    select id, began_at as beganAt, expires_at as expiresAt, appealed_at as appealedAt
    from chat_ban where account_id = ? and began_at > ? order by began_at, id`)
  const ban = db.prepare('insert into chat_ban (account_id, began_at, expires_at) values (?, ?, ?)')
  // Leaves `expires_at` alone, so a lifted ban can be told only by its `appealedAt`.
  const lift = db.prepare('update chat_ban set appealed_at = ? where id = ?')
  const report = db.prepare(
    'insert into safety_report (account_id, content, reason, created_at) values (?, ?, ?, ?)',
  )

  return {
    /** Oldest first. */
    bansSince: (account: number, moment: number) => since.all(account, moment) as unknown as Ban[],
    ban: (account: number, now: number, expiresAt: number) => void ban.run(account, now, expiresAt),
    lift: (id: number, now: number) => void lift.run(now, id),
    report: (account: number, content: string, reason: string, now: number) =>
      void report.run(account, content, reason, now),
  }
}
