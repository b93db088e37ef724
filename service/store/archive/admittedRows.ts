import type { Store } from '../store.ts'
import { keyOf, type Row } from './archivedTables.ts'
import { freeServiceTables } from './tableRules.ts'

/**
 * Gives a filter for a backup's rows: it strips what only the service may grant, and returns undefined for a row that
 * must not be restored. Call it before anything of the account is changed.
 */
export function admission(store: Store, account: number, characters: Row[], isAuthentic: boolean) {
  /** The backup's characters that don't have this daily service for free here. */
  function chargedFor(table: string) {
    const free = store.db
      .prepare(
        `select key from "${table}" join character on id = character_id where account_id = ? and is_free`,
      )
      .all(account)
      .map(({ key }) => key)
    // Collected this way round, an id that an edited file gives to two characters counts as not free
    return new Set(
      characters.filter(({ key = null }) => !free.includes(key)).map((row) => keyOf(row, ['id'])),
    )
  }
  const charged = new Map(freeServiceTables.map((table) => [table, chargedFor(table)]))

  return (table: string, row: Row): Row | undefined => {
    if (row.is_free && charged.get(table)?.has(keyOf(row, ['character_id'])))
      return { ...row, is_free: 0, is_enabled: 0 }
    if (table !== 'voice') return row
    // An unfinished clone would be refunded at the next start, though nothing was paid for this copy of it
    if (typeof row.sound !== 'string') return undefined
    // A voice from a file speaks for its characters, but a file publishes nothing to other users
    return isAuthentic ? row : { ...row, is_listed: 0 }
  }
}
