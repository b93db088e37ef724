import { createHash } from 'node:crypto'
import { quoted, schema } from '../schema.ts'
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
import { keyColumnsOf, type SlicedWork, type Writes } from './undoLog.ts'

/** Per table. Only the benchmarks' seeds have more rows. */
const MOST_ROWS = 2000

const digestOf = (table: ArchivedTable, row: Row) =>
  createHash('sha256').update(keyOf(row, table.columns)).digest('base64url').slice(0, 16)

/**
 * Tracks the rows that an account was seeded with. On a new phone the starter characters look newer than the backup's,
 * so a restore needs this to replace them without touching anything that the user made.
 */
export function seededRows(store: Store) {
  const { db } = store
  const tables = store.use(archivedTables)
  const references = store
    .use(schema)
    .tables()
    .flatMap(({ name, foreignKeys }) => foreignKeys.map((key) => ({ ...key, child: name })))
  const add = db.prepare('insert or replace into seeded_row values (?, ?, ?, ?, ?)')
  const ofTable = db.prepare('select * from seeded_row where account_id = ? and table_name = ?')
  const forget = db.prepare('delete from seeded_row where account_id = ?')

  function remember(account: number) {
    const seen = new Map<string, { row: Row; character: Value }[]>()
    for (const table of tables) {
      const key = keyColumnsOf(table)
      const select = `select ${key[0] === 'rowid' ? 'rowid, ' : ''}* from "${table.name}" where ${table.ofAccount}`
      const characterOf = (row: Row) => {
        if (table.name === 'character') return row.id ?? null
        const parents = table.foreignKeys.map(({ parent, columns, parentColumns }) =>
          seen.get(parent)?.find((known) => keyOf(known.row, parentColumns) === keyOf(row, columns)),
        )
        return parents.find((parent) => parent?.character)?.character ?? null
      }
      const rows = db.prepare(`${select} limit ${MOST_ROWS}`).all(account) as Row[]
      const entries = rows.map((row) => ({ row, character: characterOf(row) }))
      seen.set(table.name, entries)
      for (const { row, character } of entries)
        add.run(account, table.name, keyOf(row, key), digestOf(table, row), character)
    }
  }

  /** Deletes the table's seeded rows that are unchanged and that nothing refers to. */
  function* removeUntouched(
    account: number,
    table: ArchivedTable,
    characters: Set<Value>,
    writes: Writes,
    kept: Set<Value | undefined>,
  ) {
    const columns = keyColumnsOf(table)
    const find = db.prepare(`select ${quoted(columns)}, * from "${table.name}" where ${matching(columns)}`)
    const children = references
      .filter(({ parent }) => parent === table.name)
      .map((key) => ({
        ...key,
        any: db.prepare(`select 1 from "${key.child}" where ${matching(key.columns)}`),
      }))
    for (const seeded of (ofTable.all(account, table.name) as Row[]).reverse()) {
      if (seeded.character_id && !characters.has(seeded.character_id)) continue
      const key = JSON.parse(String(seeded.row_key)) as Value[]
      const row = find.get(...key) as Row | undefined
      if (!row || kept.has(row.id) || digestOf(table, row) !== seeded.digest) continue
      if (!children.some(({ any, parentColumns }) => any.get(...valuesOf(row, parentColumns))))
        yield writes.remove(table, row)
    }
  }

  return {
    remember,
    characters: (account: number) =>
      new Set((ofTable.all(account, 'character') as Row[]).map((row) => row.character_id)),
    /** Makes room for a backup that has rows in `names` and its own version of `characters`. `kept` are ids of rows. */
    *giveWay(
      account: number,
      names: string[],
      characters: Set<Value>,
      writes: Writes,
      kept: Set<Value | undefined> = new Set(),
    ): SlicedWork {
      for (const table of tables.toReversed())
        if (table.name !== 'character' && names.includes(table.name))
          yield* removeUntouched(account, table, characters, writes, kept)
    },
    /** From now on nothing counts as seeded. */
    forget: (account: number) => void forget.run(account),
  }
}
