/*
 * Logs visits as pairs of character and time. Each new one first clears that character's entries
 * from more than 30 days before it, and reading gives at most the newest 50 of an account.
 */
import { DAY_MS } from '../../time.ts'
import type { Store } from '../store.ts'

const KEPT_MS = 30 * DAY_MS

/** When characters looked at the user's moments. */
export function momentVisits({ db }: Store) {
  const add = db.prepare('insert or ignore into moment_visit (character_id, created_at) values (?, ?)')
  const forget = db.prepare('delete from moment_visit where character_id = ? and created_at < ?')
  // With ?2 null the last condition holds for every character, so one statement serves both kinds
  // of call.
  const latest = db.prepare(`
    select character_id, moment_visit.created_at from moment_visit join character on id = character_id
    where account_id = ?1 and (?2 is null or id = ?2) order by moment_visit.created_at desc limit 50`)
  return {
    add(character: number, at: number) {
      forget.run(character, at - KEPT_MS)
      add.run(character, at)
    },
    latest: (account: number, character?: number) =>
      latest.all(account, character ?? null) as { character_id: number; created_at: number }[],
  }
}
