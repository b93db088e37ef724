import type { Store } from '../store.ts'
import { keyOf, type Row } from './archivedTables.ts'
import { freeServiceTables } from './tableRules.ts'

/** The backup's rows of a daily service, free only for the characters that have it for free here. */
function withOwnFreeServices(store: Store, account: number, table: string, rowsOf: Map<string, Row[]>) {
  const free = store.db
    .prepare(
      `select key from "${table}" join character on id = character_id where account_id = ? and is_free`,
    )
    .all(account)
    .map(({ key }) => key)
  const characters = rowsOf.get('character') ?? []
  // Collected this way round, an id that an edited file gives to two characters counts as not free
  const charged = new Set(
    characters.filter(({ key = null }) => !free.includes(key)).map((row) => keyOf(row, ['id'])),
  )
  return rowsOf
    .get(table)
    ?.map((row) =>
      row.is_free && charged.has(keyOf(row, ['character_id'])) ? { ...row, is_free: 0, is_enabled: 0 } : row,
    )
}

/** Takes out of a backup's rows what the service alone may grant. Call it before anything of the account is changed. */
export function admitRows(store: Store, account: number, rowsOf: Map<string, Row[]>, isAuthentic: boolean) {
  for (const table of freeServiceTables) {
    const rows = withOwnFreeServices(store, account, table, rowsOf)
    if (rows) rowsOf.set(table, rows)
  }
  const voices = rowsOf
    .get('voice')
    // An unfinished clone would be refunded at the next start, though nothing was paid for this copy of it
    ?.filter(({ sound }) => typeof sound === 'string')
    // A voice from a file speaks for its characters, but a file publishes nothing to other users
    .map((voice) => (isAuthentic ? voice : { ...voice, is_listed: 0 }))
  if (voices) rowsOf.set('voice', voices)
}
