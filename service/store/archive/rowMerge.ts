import { randomUUID } from 'node:crypto'
import { type ForeignKey, schema } from '../schema.ts'
import type { Store } from '../store.ts'
import {
  type ArchivedTable,
  archivedTables,
  keyOf,
  matching,
  type Row,
  type Value,
  valuesOf,
} from './archivedTables.ts'
import { keptHere } from './keptHere.ts'
import type { MergeTarget, Placed } from './mergeTarget.ts'
import { statementCache } from './statementCache.ts'
import { lastingColumns, storyParts } from './tableRules.ts'
import { twinFinder } from './twins.ts'
import type { SlicedWork, Writes } from './undoLog.ts'

const restoredIds = { name: 'restored_id', primaryKey: ['account_id', 'origin', 'table_name', 'archived_id'] }

/**
 * Merges rows into an account. Nothing is deleted, and no reference of the backup is trusted: each must lead to a row
 * that was placed before, so an edited file can't reach another account.
 */
export function rowMerge(store: Store, target: MergeTarget, writes: Writes) {
  const prepared = store.use(statementCache)
  const { account, origin } = target
  const archivedByName = new Map(store.use(archivedTables).map((table) => [table.name, table]))
  const owned = store.use(schema).accountTables()
  const counts = { restored: 0, merged: 0, kept: 0 }
  const ownAccount = {
    archived: { id: target.archivedAccount },
    local: { id: account },
    wins: false,
    isReplaced: false,
  }
  /** By table and by the primary key in the backup, which is what references name. */
  const placed = new Map<string, Map<string, Placed>>([
    ['account', new Map([[keyOf(ownAccount.archived, ['id']), ownAccount]])],
  ])
  const laterLinks: (() => void)[] = []
  const own = keptHere(store, target)

  const first = (sql: string, values: Value[]) => prepared(sql).get(...values) as Row | undefined
  const find = (table: string, row: Row, columns: string[]) =>
    first(`select * from "${table}" where ${matching(columns)}`, valuesOf(row, columns))

  const placedParent = ({ parent, columns }: ForeignKey, archived: Row) =>
    placed.get(parent)?.get(keyOf(archived, columns))

  /** A referenced row that no backup holds, such as one of a catalogue: it must exist here, and not be another account's. */
  function sharedParent({ parent, parentColumns, columns }: ForeignKey, archived: Row): Placed | undefined {
    const table = owned.find(({ name }) => name === parent)
    const isOpen = table?.owner ? `(${table.ofAccount} or "${table.owner.columns[0]}" is null)` : '?1'
    const sql = `select * from "${parent}" where ${isOpen} and ${matching(parentColumns)}`
    const local = first(sql, [account, ...valuesOf(archived, columns)])
    return local && { archived: local, local, wins: false, isReplaced: false }
  }

  function parentOf(key: ForeignKey, archived: Row) {
    if (key.parent === 'account') return placedParent(key, archived)
    const table = archivedByName.get(key.parent)
    if (!table) return sharedParent(key, archived)
    // A table may hold shared rows beside the accounts' own, such as the built-in voices
    const builtIn = () => {
      const parent = sharedParent(key, archived)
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
    let owner: Placed | undefined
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
      if (isOwner) owner = parent
      wins ||= parent?.wins ?? false
    }
    return { row, open, wins, owner }
  }

  const noteOf = ({ name }: ArchivedTable, { id = null }: Row): Row => ({
    account_id: account,
    origin,
    table_name: name,
    archived_id: id,
  })
  const findNote = (note: Row) => find(restoredIds.name, note, restoredIds.primaryKey)

  /** Remembers the id that a row has here where its own was taken, so that a second restore finds it again. */
  function noteId(table: ArchivedTable, archived: Row, { id = null }: Row) {
    if (table.ownId !== 'text' || !archived.id || id === archived.id) return
    const note = noteOf(table, archived)
    const known = findNote(note)
    if (known) writes.update(restoredIds, known, { local_id: id })
    else writes.insert(restoredIds, { ...note, local_id: id })
  }

  /** Only for ids that are random texts: two copies of a data folder give the same number to different rows. */
  function sameById(table: ArchivedTable, row: Row) {
    const id = findNote(noteOf(table, row))?.local_id ?? row.id ?? null
    return find(table.name, { ...row, id }, ['id', ...table.owner.columns])
  }

  function insert(table: ArchivedTable, row: Row) {
    const { id = null, ...rest } = row
    if (table.ownId === 'number') return writes.insert(table, rest)
    const isTaken = table.ownId && find(table.name, { id }, ['id'])
    return writes.insert(table, isTaken ? { ...rest, id: randomUUID() } : row)
  }

  /** Gives the function that finds the local row which a row of the backup stands for. */
  function* counterpartFinder(table: ArchivedTable): SlicedWork<(row: Row) => Row | undefined> {
    if (table.uniqueKeys.length > 0)
      return (row) => {
        for (const key of table.uniqueKeys) {
          const local = find(table.name, row, [...new Set([...key, ...table.owner.columns])])
          if (local) return local
        }
        return undefined
      }
    if (table.ownId === 'text') return (row) => sameById(table, row)
    const columns = lastingColumns[table.name] ?? table.archived.filter((column) => column !== 'id')
    return yield* twinFinder(store, account, table, columns)
  }

  /** Makes room for the backup's branch of a story. */
  function dropBranch(story: Row) {
    for (const table of owned.filter(({ name }) => storyParts.includes(name)))
      for (const row of prepared(`select * from "${table.name}" where story_id = ?`).all(story.id ?? null))
        writes.remove(table, row as Row)
  }

  function mergeRow(table: ArchivedTable, archived: Row, sameAs: (row: Row) => Row | undefined) {
    const linked = relinked(table, archived)
    if (!linked) return undefined
    const { row, open, owner } = linked
    const same = sameAs(row)
    if (!same && !own.mayAdd(table, row, owner)) return undefined
    const local = same ?? insert(table, own.added(table, row, owner))
    if (!local) return undefined

    let wins = !same || linked.wins
    if (same && table.name === 'character') wins = target.isAhead(archived, same)
    else if (same && 'updated_at' in row) wins = (row.updated_at ?? 0) > (same.updated_at ?? 0)
    const isWhole = table.name === 'story' || (table.name === 'character' && target.isSeed(same ?? row))
    const isReplaced = !same || (wins && isWhole)
    if (same && isReplaced && table.name === 'story') dropBranch(same)

    if (!same) counts.restored++
    else if (writes.update(table, same, own.changes(table, same, row, wins, owner))) counts.merged++
    else counts.kept++

    noteId(table, archived, local)
    for (const key of wins ? open : [])
      laterLinks.push(() => {
        const parent = parentOf(key, archived)
        const stored = find(table.name, local, table.primaryKey)
        if (parent && stored) writes.update(table, stored, linkTo(key, parent))
      })
    return { archived, local, wins, isReplaced }
  }

  return {
    /** Call it for the tables in their order. `onPlaced` is told of each row that has a counterpart here now. */
    *mergeTable(table: ArchivedTable, rows: Iterable<Row>, onPlaced?: (row: Placed) => void): SlicedWork {
      const isParent = owned.some(({ foreignKeys }) =>
        foreignKeys.some(({ parent }) => parent === table.name),
      )
      const done = new Map<string, Placed>()
      placed.set(table.name, done)
      const sameAs = yield* counterpartFinder(table)
      for (const archived of rows) {
        const row = mergeRow(table, archived, sameAs)
        if (row && isParent) done.set(keyOf(archived, table.primaryKey), row)
        if (row) onPlaced?.(row)
        yield
      }
    },
    /** The id here of the backup's character. */
    characterId: (archivedId: Value = null) =>
      placed.get('character')?.get(keyOf({ id: archivedId }, ['id']))?.local.id,
    /** Sets the references to rows that came later than the row which names them. */
    *finish(): SlicedWork<typeof counts> {
      for (const link of laterLinks) yield link()
      return counts
    },
  }
}
