import { fieldsOf } from '../../../contract/fields.ts'
import { type AccountTable, type ForeignKey, schema } from '../schema.ts'
import type { Store } from '../store.ts'
import { balanceTables, standingColumns, standingTables } from './standing/standingRules.ts'
import { deviceOnly, secretMembers } from './tableRules.ts'

export type Value = string | number | Uint8Array | null
export type Row = Record<string, Value>

export interface ArchivedTable extends AccountTable {
  owner: ForeignKey
  /** The columns that a backup holds. */
  archived: string[]
  nullable: string[]
  numeric: string[]
  /** The type of an `id` column that is only a surrogate key. */
  ownId?: 'number' | 'text'
  /** The unique keys, apart from the table's own id. */
  uniqueKeys: string[][]
  /** Members of JSON columns that an export leaves out, by column. */
  hiddenMembers: [column: string, members: string[]][]
}

const leftOut = [
  ...deviceOnly,
  ...balanceTables,
  ...Object.keys(standingTables),
  ...Object.entries(standingColumns).flatMap(([table, columns]) =>
    columns.map((column) => `${table}.${column}`),
  ),
]

export const valuesOf = (row: Row, columns: string[]) => columns.map((column) => row[column] ?? null)
export const keyOf = (row: Row, columns: string[]) => JSON.stringify(valuesOf(row, columns))
export const matching = (columns: string[]) => columns.map((column) => `"${column}" is ?`).join(' and ')

/** Undefined for anything but the text of a JSON record. */
export function jsonRecordOf(value: Value | undefined) {
  try {
    return typeof value === 'string' ? fieldsOf(JSON.parse(value)) : undefined
  } catch {
    return undefined
  }
}

export function withoutHiddenMembers({ hiddenMembers }: ArchivedTable, row: Row): Row {
  for (const [column, members] of hiddenMembers) {
    const shown = Object.entries(jsonRecordOf(row[column]) ?? {}).filter(([name]) => !members.includes(name))
    row[column] = JSON.stringify(Object.fromEntries(shown))
  }
  return row
}

/** Parents come first. A cycle is broken at a nullable reference. */
function parentsFirst(tables: ArchivedTable[]) {
  const sorted: ArchivedTable[] = []
  const waiting = new Map(tables.map((table) => [table.name, table]))
  const waitsFor = (table: ArchivedTable) =>
    table.foreignKeys.filter(({ parent }) => parent !== table.name && waiting.has(parent))
  const isOptional = (table: ArchivedTable, { columns }: ForeignKey) =>
    columns.some((column) => table.nullable.includes(column))
  while (waiting.size > 0) {
    const rest = [...waiting.values()]
    const next =
      rest.find((table) => waitsFor(table).length === 0) ??
      rest.find((table) => waitsFor(table).every((key) => isOptional(table, key))) ??
      (rest[0] as ArchivedTable)
    sorted.push(next)
    waiting.delete(next.name)
  }
  return sorted
}

/** The tables that a backup holds, read from the store's schema, parents before their children. */
export function archivedTables(store: Store): ArchivedTable[] {
  const { db } = store
  const columnsOf = db.prepare('select name, type, "notnull" or pk as is_required from pragma_table_info(?)')
  const uniqueIndexes = db.prepare('select name from pragma_index_list(?) where "unique" and not partial')
  const indexColumns = db.prepare('select name from pragma_index_info(?)')

  function described(table: AccountTable & { owner: ForeignKey }): ArchivedTable {
    const { name, columns, primaryKey, foreignKeys } = table
    const details = columnsOf.all(name) as Row[]
    const hasOwnId = primaryKey.join() === 'id' && !foreignKeys.some((key) => key.columns.includes('id'))
    const isNumbered = details.some((column) => column.name === 'id' && /^int/i.test(String(column.type)))
    const indexed = uniqueIndexes
      .all(name)
      .map((index) => indexColumns.all(String(index.name)).map((column) => String(column.name)))
    const keys = new Map([primaryKey, ...indexed].map((key) => [key.join(), key]))
    if (hasOwnId) keys.delete('id')
    const hiddenIn = (column: string) =>
      secretMembers
        .filter((entry) => entry.startsWith(`${name}.${column}.`))
        .map((entry) => entry.split('.')[2] ?? '')
    return {
      ...table,
      archived: columns.filter((column) => !leftOut.includes(`${name}.${column}`)),
      nullable: details.filter((column) => !column.is_required).map((column) => String(column.name)),
      numeric: details
        .filter((column) => /^(int|real)/i.test(String(column.type)))
        .map((column) => String(column.name)),
      ownId: hasOwnId ? (isNumbered ? 'number' : 'text') : undefined,
      // An index over an expression has no column to compare
      uniqueKeys: [...keys.values()].filter(
        (key) => key.length > 0 && key.every((part) => columns.includes(part)),
      ),
      hiddenMembers: columns.flatMap((column) =>
        hiddenIn(column).length > 0 ? [[column, hiddenIn(column)]] : [],
      ),
    }
  }

  const tables: ArchivedTable[] = []
  for (const { owner, ...table } of store.use(schema).accountTables()) {
    // Tables that depend on an excluded table, such as an order's lines, are excluded too
    const hasOwner = owner && (owner.parent === 'account' || tables.some(({ name }) => name === owner.parent))
    if (hasOwner && !leftOut.includes(table.name)) tables.push(described({ ...table, owner }))
  }
  return parentsFirst(tables)
}
