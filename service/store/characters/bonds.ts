import type { Store } from '../store.ts'
import { characterRows } from './characterRows.ts'

interface Bond {
  affinity: number
  highest: number
}

/** How close the characters of an account feel to their user. */
export function bonds(store: Store) {
  const { db } = store
  const rows = store.use(characterRows)
  const read = db.prepare('select affinity, highest from bond where character_id = ?')
  const grow = db.prepare(`
    insert into bond (character_id, affinity, highest) values (?1, max(0, ?2), max(0, ?2))
    on conflict do update set affinity = max(0, affinity + ?2), highest = max(highest, affinity + ?2)
    returning affinity, highest`)
  const step = db.prepare('insert into bond_step (character_id, ts, affinity) values (?, ?, ?)')
  const steps = db.prepare('select ts, affinity from bond_step where character_id = ? order by ts limit 500')
  const all = db.prepare(`
    select id, key, coalesce(affinity, 0) as affinity from character left join bond on character_id = id
    where account_id = ?`)

  return {
    /** Every character of the account, also those that have no bond yet. */
    all: (account: number) => all.all(account) as { id: number; key: string; affinity: number }[],
    of: (account: number, key: string): Bond =>
      (read.get(rows.idOf(account, key) ?? null) as Bond | undefined) ?? { affinity: 0, highest: 0 },
    /** Raises the affinity, or lowers it with a negative number; each step of ten is recorded in the history. */
    grow: (account: number, key: string, by: number, at: number) =>
      store.transaction(() => {
        const character = rows.ensure(account, key, at)
        const before = read.get(character) as Bond | undefined
        const after = grow.get(character, by) as Bond
        if (!before || Math.floor(before.affinity / 10) !== Math.floor(after.affinity / 10)) {
          step.run(character, at, after.affinity)
        }
        return after
      }),
    history: (account: number, key: string) =>
      steps.all(rows.idOf(account, key) ?? null) as { ts: number; affinity: number }[],
  }
}
