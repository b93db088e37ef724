import type { Store } from './store.ts'

export interface StoredReply {
  status: number
  /** JSON: a list of names with their values. */
  headers: string
  body: Uint8Array
}

/** Answers to writes, so that a repeated write gets its first answer and isn't carried out again. */
export function idempotentResponses(store: Store) {
  const { db } = store
  const find = db.prepare('select status, headers, body from reply where id = ? and expires_at > ?')
  // Some versions of Node hand an empty body over as null
  const add = db.prepare("insert or replace into reply values (?, ?, ?, coalesce(?, x''), ?)")
  const clear = db.prepare('delete from reply where expires_at <= ?')

  return {
    find: (id: string, now: number) => find.get(id, now) as StoredReply | undefined,
    add(id: string, { status, headers, body }: StoredReply, now: number, expiresAt: number) {
      clear.run(now)
      add.run(id, status, headers, body, expiresAt)
    },
  }
}
