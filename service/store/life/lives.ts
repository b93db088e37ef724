/*
 * Stores one life for each character and lists the keys of those that are running. Callers name a
 * character by account and key, which the character rows turn into the id that the life is kept
 * under. Reading merely looks that id up, while saving goes through `ensure`, because the insert
 * needs an id.
 */
import { characterRows } from '../characters/characterRows.ts'
import type { Store } from '../store.ts'

export interface LifeRow {
  /** The slug or agent id of the character. */
  key: string
  state: string
  is_enabled: number
  is_paused: number
  is_free: number
  lived_until: string
}

/** The simulated lives of an account's characters. */
export function lives(store: Store) {
  const { db } = store
  const rows = store.use(characterRows)
  // A life row is saved without account or key, so both come from the joined character.
  const from = 'from life join character on id = character_id'
  const find = db.prepare(
    `select key, state, is_enabled, is_paused, is_free, lived_until ${from} where id = ?`,
  )
  const running = db.prepare(`select key ${from} where account_id = ? and is_enabled and not is_paused`)
  const paid = db.prepare(
    `select key ${from} where account_id = ? and is_enabled and not is_paused and not is_free`,
  )
  // A second save for the same character overwrites every other column, so pass the whole row, not
  // just what changed.
  const save = db.prepare(`
    insert into life (character_id, state, is_enabled, is_paused, is_free, lived_until) values (?, ?, ?, ?, ?, ?)
    on conflict do update set state = excluded.state, is_enabled = excluded.is_enabled,
      is_paused = excluded.is_paused, is_free = excluded.is_free, lived_until = excluded.lived_until`)

  return {
    // An unknown character becomes null, and `id = null` is never true in SQL, so the answer is
    // undefined.
    find: (account: number, key: string) => find.get(rows.idOf(account, key) ?? null) as LifeRow | undefined,
    running: (account: number) => running.all(account).map((row) => (row as LifeRow).key),
    /** The running lives that are charged for. */
    paid: (account: number) => paid.all(account).map((row) => (row as LifeRow).key),
    save: (account: number, row: LifeRow) =>
      void save.run(
        rows.ensure(account, row.key),
        row.state,
        row.is_enabled,
        row.is_paused,
        row.is_free,
        row.lived_until,
      ),
  }
}
