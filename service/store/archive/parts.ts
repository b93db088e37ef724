import { createHash } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { quoted } from '../schema.ts'
import { secrets } from '../secrets.ts'
import type { Store } from '../store.ts'
import { archivedTables, type Row, type Value, valuesOf, withoutHiddenMembers } from './archivedTables.ts'

/** A value as JSON holds it. */
export type Cell = string | number | null | { base64: string }

/** Some rows of one table. They name their columns, so that a store of another version can read them. */
export interface TablePart {
  table: string
  columns: string[]
  rows: Cell[][]
}

const PART_ROWS = 1000
const PART_CHARACTERS = 500_000

const cellOf = (value: Value): Cell =>
  value instanceof Uint8Array ? { base64: Buffer.from(value).toString('base64') } : value

export const valueOfCell = (cell: Cell = null): Value =>
  cell !== null && typeof cell === 'object' ? Buffer.from(cell.base64, 'base64') : cell

/** Names this account in this data folder, the only place where the numbered ids of its backups mean the same. */
export const originOf = (store: Store, account: number) =>
  createHash('sha256')
    .update(`${store.use(secrets).of('backup origin')} ${account}`)
    .digest('hex')
    .slice(0, 16)

/** All rows of the account as they were at one moment, in parts between which other requests are served. */
export async function* readParts(store: Store, account: number): AsyncGenerator<TablePart> {
  const reader = store.openReader()
  try {
    for (const table of store.use(archivedTables)) {
      const { name, archived: columns, ofAccount, ownId } = table
      const order = ownId === 'number' ? 'order by id' : ''
      const select = reader.prepare(`select ${quoted(columns)} from "${name}" where ${ofAccount} ${order}`)
      let rows: Cell[][] = []
      let size = 0
      for (const row of select.iterate(account)) {
        const values = valuesOf(withoutHiddenMembers(table, row as Row), columns)
        rows.push(values.map(cellOf))
        for (const value of values) size += typeof value === 'number' ? 8 : (value?.length ?? 0)
        if (rows.length < PART_ROWS && size < PART_CHARACTERS) continue
        yield { table: name, columns, rows }
        await nextTurn()
        rows = []
        size = 0
      }
      if (rows.length > 0) yield { table: name, columns, rows }
    }
  } finally {
    // The connection outlives its close until its statements are collected, and would hold its snapshot that long
    reader.exec('rollback')
    reader.close()
  }
}
