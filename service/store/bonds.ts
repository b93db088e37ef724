/*
 * Stores an affinity number for an account and character, together with the highest value it has
 * reached. `grow` reads the old value, upserts the new one and may add a history row, all in one
 * transaction. A pair without a row reads as zero for both numbers.
 */
import type { Store } from './store.ts'

export interface Bond {
  affinity: number
  highest: number
}

/** How close the characters of an account feel to their user. */
export function bonds(store: Store) {
  const { db } = store
  const read = db.prepare('select affinity, highest from bond where account_id = ? and character_id = ?')
  // Both expressions see the affinity from before the update. From 12 with a highest of 15, adding
  // -20 gives 0 and leaves 15.
  const grow = db.prepare(`
    insert into bond (account_id, character_id, affinity, highest) values (?1, ?2, max(0, ?3), max(0, ?3))
    on conflict do update set affinity = max(0, affinity + ?3), highest = max(highest, affinity + ?3)
    returning affinity, highest`)
  const step = db.prepare(
    'insert into bond_step (account_id, character_id, ts, affinity) values (?, ?, ?, ?)',
  )
  const steps = db.prepare(
    'select ts, affinity from bond_step where account_id = ? and character_id = ? order by ts limit 500',
  )
  const forget = db.prepare('delete from bond where account_id = ? and character_id = ?')

  return {
    of: (account: number, character: string): Bond =>
      (read.get(account, character) as Bond | undefined) ?? { affinity: 0, highest: 0 },
    /** Brings them closer, or apart with a negative number; a step of ten is kept in their history. */
    grow: (account: number, character: string, by: number, at: number) =>
      store.transaction(() => {
        // Must be read before the upsert overwrites it.
        const before = read.get(account, character) as Bond | undefined
        const after = grow.get(account, character, by) as Bond
        // Going from 8 to 13 changes the floor from 0 to 1 and adds a row; 13 to 17 adds none. The
        // first call for a pair adds one whatever its value.
        if (!before || Math.floor(before.affinity / 10) !== Math.floor(after.affinity / 10)) {
          step.run(account, character, at, after.affinity)
        }
        return after
      }),
    history: (account: number, character: string) =>
      steps.all(account, character) as { ts: number; affinity: number }[],
    forget: (account: number, character: string) => void forget.run(account, character),
  }
}
