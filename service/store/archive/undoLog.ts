import { setImmediate as nextTurn } from 'node:timers/promises'
import { credits } from '../money/credits.ts'
import { quoted } from '../schema.ts'
import type { Store } from '../store.ts'
import { matching, type Row, valuesOf } from './archivedTables.ts'
import { statementCache } from './statementCache.ts'

/** Work that yields wherever it may be interrupted. */
export type SlicedWork<Result = void> = Generator<void, Result>

type Step =
  | [kind: 'inserted', table: string, key: Row]
  | [kind: 'changed', table: string, key: Row, before: Row, after: Row]
  | [kind: 'removed', table: string, row: Row]

interface Table {
  name: string
  primaryKey: string[]
}

const SLICE_MS = 6

export const picked = (row: Row, columns: string[]): Row =>
  Object.fromEntries(columns.map((column) => [column, row[column] ?? null]))
export const keyColumnsOf = ({ primaryKey }: Table) => (primaryKey.length > 0 ? primaryKey : ['rowid'])

const insertion = (table: string, columns: string[]) =>
  `insert or ignore into "${table}" (${quoted(columns)}) values (${columns.map(() => '?').join()})`
const change = (table: string, columns: string[], where: string[]) =>
  `update or ignore "${table}" set ${columns.map((column) => `"${column}" = ?`).join()} where ${matching(where)}`

/** The writes of a restore, each of which is noted so that it can be undone. */
function notedWrites(prepared: ReturnType<typeof statementCache>, steps: Step[]) {
  return {
    /** Gives the stored row; undefined when a unique key is taken. */
    insert(table: Table, row: Row) {
      const key = keyColumnsOf(table)
      const sql = `${insertion(table.name, Object.keys(row))} returning ${key[0] === 'rowid' ? 'rowid, ' : ''}*`
      const stored = prepared(sql).get(...Object.values(row)) as Row | undefined
      if (stored) steps.push(['inserted', table.name, picked(stored, key)])
      return stored
    },
    /** A faster `insert` for many rows that have the same columns and bring their own primary key. */
    inserter(table: Table, columns: string[]) {
      const statement = prepared(insertion(table.name, columns))
      return (row: Row) => {
        const isNew = statement.run(...valuesOf(row, columns)).changes > 0
        if (isNew) steps.push(['inserted', table.name, picked(row, table.primaryKey)])
        return isNew
      }
    },
    /** False when nothing changed. The primary key stays as it is. */
    update({ name, primaryKey }: Table, local: Row, changes: Row) {
      const columns = Object.keys(changes).filter(
        (column) => !primaryKey.includes(column) && changes[column] !== local[column],
      )
      if (primaryKey.length === 0 || columns.length === 0) return false
      const values = [...valuesOf(changes, columns), ...valuesOf(local, primaryKey)]
      if (!prepared(change(name, columns, primaryKey)).run(...values).changes) return false
      steps.push([
        'changed',
        name,
        picked(local, primaryKey),
        picked(local, columns),
        picked(changes, columns),
      ])
      return true
    },
    /** Only for a row that nothing references: what cascades from it could not be brought back. */
    remove(table: Table, row: Row) {
      const key = keyColumnsOf(table)
      prepared(`delete from "${table.name}" where ${matching(key)}`).run(...valuesOf(row, key))
      steps.push(['removed', table.name, row])
    },
  }
}

export type Writes = ReturnType<typeof notedWrites>

/**
 * A restore is too long for one transaction, which would hold up all other requests. It runs as many short ones, and
 * each logs how to undo it. A failure undoes them at once; after a kill the next start does.
 */
export function undoLog(store: Store) {
  const { db } = store
  const prepared = store.use(statementCache)
  const open = db.prepare('insert into open_restore values (?)')
  const isOpen = db.prepare('select 1 from open_restore where account_id = ?')
  const close = db.prepare('delete from open_restore where account_id = ?')
  const add = db.prepare('insert into undo_entry (account_id, steps) values (?, ?)')
  const takeLast = db.prepare(
    'delete from undo_entry where id = (select max(id) from undo_entry where account_id = ?) returning steps',
  )
  const unfinished = db.prepare('select account_id from open_restore union select account_id from undo_entry')

  function undo([kind, table, key, before = {}, after = {}]: Step) {
    if (kind === 'inserted')
      prepared(`delete from "${table}" where ${matching(Object.keys(key))}`).run(...Object.values(key))
    else if (kind === 'removed') putBack(table, key)
    else
      for (const [column, value] of Object.entries(before)) {
        // Column by column: what another request has written since stays, and the rest is still undone
        const where = { ...key, [column]: after[column] ?? null }
        prepared(change(table, [column], Object.keys(where))).run(value, ...Object.values(where))
      }
  }

  function putBack(table: string, row: Row) {
    try {
      prepared(insertion(table, Object.keys(row))).run(...Object.values(row))
    } catch (failure) {
      // The user has deleted its character meanwhile
      if (!String(failure).includes('FOREIGN KEY')) throw failure
    }
  }

  /** Drops the last entry, and undoes it unless its restore has finished. False once there is none left. */
  const unwind = (account: number) =>
    store.transaction(() => {
      const entry = takeLast.get(account)
      if (!isOpen.get(account)) return entry !== undefined
      if (entry) for (const step of (JSON.parse(String(entry.steps)) as Step[]).reverse()) undo(step)
      else {
        // Income from elsewhere may have been booked between the lines that are now gone
        store.use(credits).closeGaps(account)
        close.run(account)
      }
      return entry !== undefined
    })

  async function unwindAll(account: number) {
    while (unwind(account)) await nextTurn()
  }

  function runSlice<Result>(account: number, work: SlicedWork<Result>, steps: Step[]) {
    if (!isOpen.get(account)) throw new Error('Another service on this data folder has undone the restore')
    const until = performance.now() + SLICE_MS
    let progress = work.next()
    while (!progress.done && performance.now() < until) progress = work.next()
    if (progress.done) close.run(account)
    else add.run(account, JSON.stringify(steps.splice(0)))
    return progress
  }

  return {
    /**
     * Runs the work wholly or not at all. What follows its last `yield` is part of the transaction that makes it final,
     * and may therefore write without `writes`.
     */
    async inSlices<Result>(account: number, begin: (writes: Writes) => SlicedWork<Result>) {
      await unwindAll(account)
      open.run(account)
      try {
        const steps: Step[] = []
        const work = begin(notedWrites(prepared, steps))
        for (;;) {
          const progress = store.transaction(() => runSlice(account, work, steps))
          if (progress.done) return progress.value
          await nextTurn()
        }
      } finally {
        // A log that can't be cleared now is cleared by the next restore or start
        await unwindAll(account).catch(console.error)
      }
    },
    /** At the start, before any request. */
    undoKilledRestores: () =>
      store.transaction(() => {
        for (const { account_id } of unfinished.all()) while (unwind(Number(account_id)));
      }),
  }
}
