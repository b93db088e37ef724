import { HOUR_MS } from '../time.ts'
import type { Store } from './store.ts'

export interface StoredResponse {
  status: number
  /** JSON: a list of names with their values. */
  headers: string
  body: Uint8Array
}

/** Speech and pictures are large, and nobody asks for the same ones again after an hour. */
const LARGE = 100_000

/** Answers to writes, so that a repeated write gets its first answer and isn't carried out again. */
export function idempotentResponses(store: Store) {
  const { db } = store
  const find = db.prepare('select status, headers, body from reply where id = ? and expires_at > ?')
  // Some versions of Node hand an empty body over as null; the write may have deleted its own account
  const add = db.prepare(
    `insert or replace into reply (id, account_id, status, headers, body, expires_at)
     values (?, (select id from account where id = ?), ?, ?, coalesce(?, x''), ?)`,
  )
  const clear = db.prepare('delete from reply where expires_at <= ?')

  return {
    find: (id: string, now: number) => find.get(id, now) as StoredResponse | undefined,
    add(id: string, account: number | undefined, { status, headers, body }: StoredResponse, now: number) {
      clear.run(now)
      add.run(
        id,
        account ?? null,
        status,
        headers,
        body,
        now + (body.length > LARGE ? HOUR_MS : 72 * HOUR_MS),
      )
    },
  }
}
