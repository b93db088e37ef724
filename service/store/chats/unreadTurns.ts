import { HOUR_MS } from '../../time.ts'
import type { Store } from '../store.ts'

/** At most one call to the model for so many turns of a chat. */
export const TURNS_PER_CALL = 6

/** The scheduler's job that reads them. */
export const MEMORY_JOB = 'memories'

export interface UnreadTurns {
  character_id: number
  account_id: number
  /** The place of the first one. */
  since: number
  count: number
  allowance: number
  last_at: number
  failures: number
  retry_at: number
}

/** The turns from which a model has yet to take memories, by character. They outlive a restart. */
export function unreadTurns(store: Store) {
  const { db } = store
  const all = db.prepare(`
    select unread_turn.*, account_id from unread_turn join character on id = character_id where count > 0`)
  const note = db.prepare(`
    insert into unread_turn (character_id, since, count, allowance, last_at) values (?1, ?2, 1, ${TURNS_PER_CALL}, ?3)
    on conflict do update set
      since = iif(count = 0, ?2, min(since, ?2)),
      count = count + 1,
      allowance = min(allowance + 1, ${2 * TURNS_PER_CALL - 1}),
      last_at = ?3,
      retry_at = min(retry_at, ?3 + ${HOUR_MS})
    returning count`)
  const ask = db.prepare(
    'update unread_turn set allowance = max(0, allowance - ?), failures = 0 where character_id = ?',
  )
  const read = db.prepare(`
    update unread_turn set since = ?3, failures = 0,
      count = (select count(*) from chat_message
        where chat_message.character_id = ?1 and at >= ?3 and role = 'user')
    where character_id = ?1 and since = ?2 and count > 0`)
  const fail = db.prepare(
    'update unread_turn set failures = failures + 1, retry_at = ? where character_id = ?',
  )
  const drop = db.prepare('update unread_turn set count = 0 where character_id = ?')
  const dropAll = db.prepare(`
    update unread_turn set count = 0 where character_id in (select id from character where account_id = ?)`)

  return {
    all: () => all.all() as unknown as UnreadTurns[],
    /** Gives how many there are now. After failures they are read within an hour. */
    note: (character: number, at: number, now: number) => Number(note.get(character, at, now)?.count),
    /** Uses up the turns that pay for a call. */
    ask: (character: number) => void ask.run(TURNS_PER_CALL, character),
    /** The turns before `until` are read. False when they were dropped meanwhile, and perhaps others noted. */
    read: ({ character_id, since }: UnreadTurns, until: number) =>
      read.run(character_id, since, until).changes === 1,
    fail: (character: number, retryAt: number) => void fail.run(retryAt, character),
    /** They are never read. */
    drop: (character: number) => void drop.run(character),
    dropAll: (account: number) => void dropAll.run(account),
  }
}
