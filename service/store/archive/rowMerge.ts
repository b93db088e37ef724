import { randomUUID } from 'node:crypto'
import { type ForeignKey, quoted, schema } from '../schema.ts'
import type { Store } from '../store.ts'
import {
  type ArchivedTable,
  archivedTables,
  jsonRecordOf,
  keyOf,
  matching,
  type Row,
  type Value,
  valuesOf,
} from './archivedTables.ts'
import { settingTables } from './tableRules.ts'

export interface MergeTarget {
  account: number
  /** The account's id where the backup was made. */
  archivedAccount: number
  origin: string
  /** The backup was made from this very account, so its ids are those of this store. */
  isOwn: boolean
  /** Whether the backup's state of a character replaces the one here. */
  isAhead(archived: Row, local: Row): boolean
}

/** A row of the backup, and the row that stands for it here. */
interface Placed {
  archived: Row
  local: Row
  /** The backup's version counts, also for the rows that hang on this one. */
  wins: boolean
}

/** The local settings, completed by those that only the backup has. */
function filledIn(local: Row, archived: Row): Row {
  const fill = (column: string, value: Value) => {
    const [own, other] = [jsonRecordOf(local[column]), jsonRecordOf(value)]
    return own && other
      ? JSON.stringify({ ...other, ...own })
      : (local[column] ?? '') === ''
        ? value
        : local[column]
  }
  return Object.fromEntries(
    Object.entries(archived).map(([column, value]) => [column, fill(column, value) ?? null]),
  )
}

/**
 * Merges rows into an account, within the caller's transaction. Nothing is deleted, and no reference of the backup is
 * believed: each must lead to a row that was placed before, so an edited file can't reach another account.
 */
export function rowMerge(store: Store, target: MergeTarget) {
  const { db } = store
  const { account, origin } = target
  const archivedByName = new Map(store.use(archivedTables).map((table) => [table.name, table]))
  const owned = store.use(schema).accountTables()
  const counts = { restored: 0, merged: 0, kept: 0 }
  const placed = new Map<string, Placed[]>([
    ['account', [{ archived: { id: target.archivedAccount }, local: { id: account }, wins: false }]],
  ])
  const indexes = new Map<string, { size: number; byKey: Map<string, Placed> }>()
  const laterLinks: (() => void)[] = []
  const statements = new Map<string, ReturnType<typeof db.prepare>>()

  function prepared(sql: string) {
    const statement = statements.get(sql) ?? db.prepare(sql)
    statements.set(sql, statement)
    return statement
  }
  const first = (sql: string, values: Value[]) => prepared(sql).get(...values) as Row | undefined
  const find = (table: string, row: Row, columns: string[]) =>
    first(`select * from "${table}" where ${matching(columns)}`, valuesOf(row, columns))

  function update({ name, primaryKey }: ArchivedTable, local: Row, changes: Row) {
    const columns = Object.keys(changes).filter((column) => !primaryKey.includes(column))
    if (primaryKey.length === 0 || keyOf(changes, columns) === keyOf(local, columns)) return false
    const set = columns.map((column) => `"${column}" = ?`).join(', ')
    const statement = prepared(`update or ignore "${name}" set ${set} where ${matching(primaryKey)}`)
    return statement.run(...valuesOf(changes, columns), ...valuesOf(local, primaryKey)).changes > 0
  }

  function placedParent({ parent, parentColumns, columns }: ForeignKey, archived: Row) {
    const name = `${parent} ${parentColumns.join()}`
    const index = indexes.get(name) ?? { size: 0, byKey: new Map<string, Placed>() }
    indexes.set(name, index)
    const rows = placed.get(parent) ?? []
    for (const row of rows.slice(index.size)) index.byKey.set(keyOf(row.archived, parentColumns), row)
    index.size = rows.length
    return index.byKey.get(keyOf(archived, columns))
  }

  /** A row that no backup holds, such as one of a catalogue, has to be here already and must be nobody else's. */
  function standingParent({ parent, parentColumns, columns }: ForeignKey, archived: Row): Placed | undefined {
    const table = owned.find(({ name }) => name === parent)
    const isOpen = table?.owner ? `(${table.ofAccount} or "${table.owner.columns[0]}" is null)` : '?1'
    const sql = `select * from "${parent}" where ${isOpen} and ${matching(parentColumns)}`
    const local = first(sql, [account, ...valuesOf(archived, columns)])
    return local && { archived: local, local, wins: false }
  }

  function parentOf(key: ForeignKey, archived: Row) {
    if (key.parent === 'account') return placedParent(key, archived)
    const table = archivedByName.get(key.parent)
    if (!table) return standingParent(key, archived)
    // A table may hold rows of nobody beside the accounts' own, such as the built-in voices
    const builtIn = () => {
      const parent = standingParent(key, archived)
      return parent && valuesOf(parent.local, table.owner.columns).includes(null) ? parent : undefined
    }
    return placedParent(key, archived) ?? builtIn()
  }

  const linkTo = ({ columns, parentColumns }: ForeignKey, { local }: Placed): Row =>
    Object.fromEntries(columns.map((column, place) => [column, local[parentColumns[place] ?? ''] ?? null]))

  /** The row with the references of this store; undefined when a row that it needs is missing. */
  function relinked(table: ArchivedTable, archived: Row) {
    const row = { ...archived }
    const open: ForeignKey[] = []
    let wins = false
    for (const key of table.foreignKeys) {
      const isOwner = key.columns.join() === table.owner.columns.join()
      if (!isOwner && valuesOf(archived, key.columns).includes(null)) continue
      const parent = parentOf(key, archived)
      const optional = key.columns.filter((column) => table.nullable.includes(column))
      if (parent) Object.assign(row, linkTo(key, parent))
      else if (isOwner || optional.length === 0) return undefined
      else {
        for (const column of optional) row[column] = null
        open.push(key)
      }
      wins ||= parent?.wins ?? false
    }
    return { row, open, wins }
  }

  /** Finds the local rows that equal rows of the backup, each only once: two like rows may both be real. */
  function twinFinder(table: ArchivedTable) {
    const columns = table.archived.filter((column) => !(table.ownId && column === 'id'))
    let twins: Map<string, Row[]> | undefined
    return (row: Row) => {
      if (!twins) {
        twins = new Map()
        const taken = new Set(table.ownId && placed.get(table.name)?.map(({ local }) => local.id))
        for (const local of prepared(`select * from "${table.name}" where ${table.ofAccount}`).all(
          account,
        ) as Row[]) {
          const key = keyOf(local, columns)
          if (!taken.has(local.id)) twins.set(key, [...(twins.get(key) ?? []), local])
        }
      }
      return twins.get(keyOf(row, columns))?.shift()
    }
  }

  function sameById(table: ArchivedTable, row: Row) {
    const sql =
      'select local_id from restored_id where account_id = ? and origin = ? and table_name = ? and archived_id = ?'
    const restoredAs = first(sql, [account, origin, table.name, row.id ?? null])?.local_id
    const id = restoredAs ?? (target.isOwn || table.ownId === 'text' ? row.id : undefined)
    return id === undefined ? undefined : find(table.name, { ...row, id }, ['id', ...table.owner.columns])
  }

  function insert(table: ArchivedTable, row: Row) {
    const { id = null, ...rest } = row
    let fresh = row
    if (table.ownId === 'number') fresh = rest
    else if (table.ownId && find(table.name, { id }, ['id'])) fresh = { ...rest, id: randomUUID() }
    const columns = Object.keys(fresh)
    const sql = `insert or ignore into "${table.name}" (${quoted(columns)}) values (${columns.map(() => '?').join()}) returning *`
    return first(sql, valuesOf(fresh, columns))
  }

  function mergeTable(table: ArchivedTable, rows: Row[]) {
    const done: Placed[] = []
    placed.set(table.name, done)
    const twinOf = twinFinder(table)
    const isSetting = settingTables.includes(table.name)

    function sameAs(row: Row) {
      for (const key of table.uniqueKeys) {
        const local =
          !valuesOf(row, key).includes(null) && find(table.name, row, [...key, ...table.owner.columns])
        if (local) return local
      }
      if (table.ownId) return sameById(table, row) ?? (table.ownId === 'number' ? twinOf(row) : undefined)
      return table.primaryKey.length === 0 ? twinOf(row) : undefined
    }

    for (const archived of rows) {
      const linked = relinked(table, archived)
      if (!linked) continue
      const { row, open } = linked
      const same = sameAs(row)
      const local = same ?? insert(table, row)
      if (!local) continue

      let wins = !same || linked.wins
      if (same && table.name === 'character') wins = target.isAhead(archived, same)
      else if (same && 'updated_at' in row) wins = (row.updated_at ?? 0) > (same.updated_at ?? 0)

      if (!same) counts.restored++
      else if (isSetting ? update(table, same, filledIn(same, row)) : wins && update(table, same, row))
        counts.merged++
      else counts.kept++

      if (table.ownId && archived.id && !(target.isOwn && local.id === archived.id))
        prepared('insert or replace into restored_id values (?, ?, ?, ?, ?)').run(
          account,
          origin,
          table.name,
          archived.id,
          local.id ?? null,
        )
      done.push({ archived, local, wins })
      for (const key of wins ? open : [])
        laterLinks.push(() => {
          const parent = parentOf(key, archived)
          if (parent) update(table, { ...local, ...row, ...idOf(table, local) }, linkTo(key, parent))
        })
    }
    return done
  }

  const idOf = ({ ownId }: ArchivedTable, local: Row): Row => (ownId ? { id: local.id ?? null } : {})

  return {
    /** Call it for the tables in their order. */
    mergeTable,
    /** Sets the references to rows that came later than the row which names them. */
    finish() {
      for (const link of laterLinks) link()
      return counts
    },
  }
}
