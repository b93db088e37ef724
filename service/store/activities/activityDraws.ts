/*
 * Logs the result of each draw and answers from that log how often an account has drawn, how long
 * ago a guaranteed prize came and what it got lately. Counts cover the whole log, while the list
 * of records is cut off.
 */
import type { SentPrize, WinRecord } from '../../../contract/play/activities.ts'
import { localTime } from '../localTime.ts'
import type { Store } from '../store.ts'

const LISTED = 100

/** What each draw of a wheel, grid or claw machine gave. */
export function activityDraws({ db }: Store) {
  // Numbered parameters let this fragment stand twice in one statement with the same two values.
  const ofPlayer = 'from activity_draw where account_id = ?1 and activity_id = ?2'
  const add = db.prepare(
    `insert into activity_draw (account_id, activity_id, prize_type, prize_name, amount, is_guaranteed, created_at)
     values (?, ?, ?, ?, ?, ?, ?)`,
  )
  const count = db.prepare(`select count(*) as count ${ofPlayer}`)
  // Ids stand for the order of draws: with draws 4 to 7 and 5 guaranteed, the result is 2. Without
  // a guaranteed draw the inner query gives 0, so all are counted.
  const sinceGuarantee = db.prepare(
    `select count(*) as count ${ofPlayer} and id > (select coalesce(max(id), 0) ${ofPlayer} and is_guaranteed)`,
  )
  const latest = db.prepare(
    `select prize_name, prize_type, amount, created_at ${ofPlayer} order by id desc limit ${LISTED}`,
  )
  const countIn = (row: unknown) => (row as { count: number }).count

  return {
    add(account: number, activity: string, prize: SentPrize, isGuaranteed: boolean, now: number) {
      // One column serves both units; a prize with neither is stored as 0.
      const amount = prize.amount ?? prize.hours ?? 0
      add.run(account, activity, prize.type, prize.name, amount, Number(isGuaranteed), now)
    },
    count: (account: number, activity: string) => countIn(count.get(account, activity)),
    sinceGuarantee: (account: number, activity: string) => countIn(sinceGuarantee.get(account, activity)),
    /** The newest first. */
    records: (account: number, activity: string) =>
      (latest.all(account, activity) as { created_at: number }[]).map(
        (row) => ({ ...row, created_at: localTime(row.created_at) }) as WinRecord,
      ),
  }
}
