import type { Store } from '../store.ts'

/** The phone number that the stand-in for the carrier has given to each browser. */
export function sims(store: Store) {
  const { db } = store
  const find = db.prepare('select phone from sim where id = ?')
  const add = db.prepare(
    `insert into sim select ?1, ?2 where not exists (select 1 from account where phone = ?2)
    on conflict do nothing`,
  )
  return {
    phone: (id: string) => (find.get(id) as { phone: string } | undefined)?.phone,
    /** False when somebody has this number already. */
    add: (id: string, phone: string) => add.run(id, phone).changes === 1,
  }
}
