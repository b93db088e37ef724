/*
 * Keeps a row for each price taken while its work runs, so that a charge left open can still be
 * found. `add` returns the id that `close` needs later.
 */
import type { Store } from '../store.ts'
import type { LedgerLabel } from './credits.ts'

export interface OpenCharge extends LedgerLabel {
  id: number
  account_id: number
  price: number
}

/** Prices that were taken for work that hasn't ended yet. */
export function openCharges({ db }: Store) {
  const add = db.prepare(
    `insert into open_charge (account_id, price, category, note, role, process_id, created_at)
     values (?, ?, ?, ?, ?, ?, ?)`,
  )
  const all = db.prepare('select * from open_charge')
  // Deletes and returns in one statement, so of two callers that close the same charge only one
  // gets the row.
  const close = db.prepare('delete from open_charge where id = ? returning *')

  return {
    add: (account: number, price: number, { category, note, role }: LedgerLabel, now: number) =>
      Number(add.run(account, price, category, note, role ?? null, process.pid, now).lastInsertRowid),
    all: () => all.all() as unknown as OpenCharge[],
    /** Undefined when it was closed already. */
    close: (id: number) => close.get(id) as OpenCharge | undefined,
  }
}
