/*
 * Keeps lives directly under account and character id, with no character row to look up, and
 * remembers which receipts an account has already had. A save replaces the state, the switches and
 * the day of an existing life together, so callers hand over a complete row.
 */
import type { Store } from './store.ts'

export interface LifeRow {
  character_id: string
  state: string
  is_enabled: number
  is_paused: number
  lived_until: string
}

/** The simulated lives of an account's characters. */
export function lives({ db }: Store) {
  const find = db.prepare('select * from life where account_id = ? and character_id = ?')
  const running = db.prepare(
    'select character_id from life where account_id = ? and is_enabled and not is_paused',
  )
  const save = db.prepare(`
    insert into life (account_id, character_id, state, is_enabled, is_paused, lived_until)
    values (?, ?, ?, ?, ?, ?)
    on conflict do update set state = excluded.state, is_enabled = excluded.is_enabled,
      is_paused = excluded.is_paused, lived_until = excluded.lived_until`)
  const remove = db.prepare('delete from life where account_id = ? and character_id = ?')
  // The insert is also the check. A pair that is already there is ignored and reports 0 changes,
  // so two calls with the same receipt can't both get true, as they could if a separate query came
  // first.
  const receive = db.prepare('insert or ignore into star_receipt (account_id, biz_key) values (?, ?)')

  return {
    find: (account: number, character: string) => find.get(account, character) as LifeRow | undefined,
    running: (account: number) => running.all(account).map((row) => (row as LifeRow).character_id),
    save: (account: number, row: LifeRow) =>
      void save.run(account, row.character_id, row.state, row.is_enabled, row.is_paused, row.lived_until),
    remove: (account: number, character: string) => void remove.run(account, character),
    /** False when this receipt was counted before. */
    receive: (account: number, key: string) => receive.run(account, key).changes === 1,
  }
}
