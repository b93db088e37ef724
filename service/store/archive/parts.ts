import { createHash } from 'node:crypto'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { appSettings } from '../accounts/appSettings.ts'
import { quoted } from '../schema.ts'
import { secrets } from '../secrets.ts'
import type { Store } from '../store.ts'
import { archivedTables, type Row, type Value, valuesOf, withoutHiddenMembers } from './archivedTables.ts'
import { youngColumns } from './tableRules.ts'

/** A value as JSON holds it. */
type Cell = string | number | null | { base64: string }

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

const valueOfCell = (cell: Cell = null): Value =>
  cell !== null && typeof cell === 'object' ? Buffer.from(cell.base64, 'base64') : cell

export const ORIGIN_SECRET = 'backup origin'

/** Identifies this account in this data folder, the only place where the numeric ids in its backups are valid. */
export const originOf = (store: Store, account: number) =>
  createHash('sha256')
    .update(`${store.use(secrets).of(ORIGIN_SECRET)} ${account}`)
    .digest('hex')
    .slice(0, 16)

/** The part's rows with those of `columns` that it has: another version of the store may have more or fewer. */
export function rowsIn(part: TablePart, columns: string[]): Row[] {
  const young = Object.entries(youngColumns[part.table] ?? {}).filter(
    ([name]) => !part.columns.includes(name),
  )
  const places = columns
    .map((column) => [column, part.columns.indexOf(column)] as const)
    .filter(([, place]) => place >= 0)
  return part.rows.map((cells) => {
    const row: Row = {}
    for (const [column, place] of places) row[column] = valueOfCell(cells[place])
    for (const [column, older] of young) row[column] = row[older] ?? null
    return row
  })
}

interface Query {
  table: string
  columns: string[]
  /** The account is bound as `?1`. */
  sql: string
  edit?: (row: Row) => Row
}

/** The rows of all queries as they were at one moment, in parts between which other requests are served. */
export async function* readRows(store: Store, account: number, queries: Query[]): AsyncGenerator<TablePart> {
  const reader = store.openReader()
  try {
    // The list keeps the statements alive: one that is garbage-collected during a pause invalidates its iterator
    const prepared = queries.map((query) => ({ ...query, select: reader.prepare(query.sql) }))
    for (const { table, columns, select, edit } of prepared) {
      let rows: Cell[][] = []
      let size = 0
      for (const row of select.iterate(account) as Iterable<Row>) {
        const values = valuesOf(edit?.(row) ?? row, columns)
        rows.push(values.map(cellOf))
        for (const value of values) size += typeof value === 'number' ? 8 : (value?.length ?? 0)
        if (rows.length < PART_ROWS && size < PART_CHARACTERS) continue
        yield { table, columns, rows }
        await nextTurn()
        rows = []
        size = 0
      }
      if (rows.length > 0) yield { table, columns, rows }
    }
  } finally {
    // The connection outlives its close until its statements are collected, and would hold its snapshot that long
    reader.exec('rollback')
    reader.close()
  }
}

/** All of the account except its standing (see standingRules.ts). Model keys are included only in encrypted backups. */
export function readParts(store: Store, account: number, withSecrets: boolean) {
  const queries = store.use(archivedTables).map((table): Query => {
    const { name, archived: columns, ofAccount, ownId } = table
    // Walking the table in the order of its ids spares a sort, which couldn't be interrupted
    const [walk, order] = ownId === 'number' ? ['not indexed', 'order by id'] : ['', '']
    const sql = `select ${quoted(columns)} from "${name}" ${walk} where ${ofAccount} ${order}`
    const query = { table: name, columns, sql }
    if (!withSecrets) return { ...query, edit: (row) => withoutHiddenMembers(table, row) }
    if (name !== 'app_settings') return query
    const { withClearKeys } = store.use(appSettings)
    return { ...query, edit: (row) => ({ ...row, record: withClearKeys(String(row.record)) }) }
  })
  return readRows(store, account, queries)
}
