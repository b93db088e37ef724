import type { AccountTable } from '../schema.ts'
import type { Store } from '../store.ts'
import { keyOf, type Row } from './archivedTables.ts'
import type { SlicedWork } from './undoLog.ts'

const PAGE_ROWS = 200

/**
 * For a table whose ids mean nothing on another device: finds the local row that equals a row of the backup in
 * `columns`. Each local row is given only once, since two identical rows may both be real.
 */
export function* twinFinder(
  { db }: Store,
  account: number,
  { name, ofAccount }: AccountTable,
  columns: string[],
): SlicedWork<(row: Row) => Row | undefined> {
  const page = db.prepare(`
    select rowid as place, * from "${name}" not indexed where ${ofAccount} and rowid > ?2
    order by rowid limit ${PAGE_ROWS}`)
  const find = db.prepare(`select * from "${name}" where rowid = ?`)
  const places = new Map<string, number[]>()
  for (let last = 0; ; yield) {
    const rows = page.all(account, last) as Row[]
    for (const row of rows) {
      last = Number(row.place)
      const key = keyOf(row, columns)
      const alike = places.get(key)
      if (alike) alike.push(last)
      else places.set(key, [last])
    }
    if (rows.length < PAGE_ROWS) break
  }
  return (row) => {
    const place = places.get(keyOf(row, columns))?.shift()
    return place === undefined ? undefined : (find.get(place) as Row | undefined)
  }
}
