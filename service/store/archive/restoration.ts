import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { files } from '../files.ts'
import { quoted } from '../schema.ts'
import type { Store } from '../store.ts'
import { admitRows } from './admittedRows.ts'
import {
  type ArchivedTable,
  archivedTables,
  type Row,
  type Value,
  valuesOf,
  withoutHiddenMembers,
} from './archivedTables.ts'
import { originOf, type TablePart, valueOfCell } from './parts.ts'
import { rowMerge } from './rowMerge.ts'
import { seededRows } from './seededRows.ts'

/** Waiting messages stay in memory up to this size, so that the merge needn't read them back from disk. */
const WAITING_CACHE_KB = 32_000

interface Source {
  origin: string
  account: number
  /** Proven by encryption to be what the service wrote. */
  isAuthentic: boolean
  /** Throws for a row that must not be stored. Only the rows of a source that isn't authentic are checked. */
  checkRow(table: ArchivedTable, row: Row): void
}

/** Keys end up in addresses, and file ids in paths. */
const isSafeKey = (key: Value | undefined) =>
  typeof key === 'string' && /^[^\p{Cc}/\\?#%]{1,200}$/u.test(key) && !/^\.+$/.test(key)
const isFileId = (id: Value | undefined): id is string => typeof id === 'string' && /^[\w-]{1,100}$/.test(id)

/** Where the files of a restore wait for its commit. What a killed restore left there goes with the next one. */
export const incomingFolder = (store: Store, account: number) =>
  join(store.files, 'incoming', String(account))

/**
 * One restore. What the backup holds is collected bit by bit without touching the account; `commit` then merges it in a
 * single transaction, so that a damaged file or a killed process changes nothing. Call `close` in every case.
 */
export function beginRestoration(store: Store, account: number, source: Source) {
  const { db } = store
  const tables = store.use(archivedTables)
  const stored = store.use(files)
  const folder = incomingFolder(store, account)
  const rowsOf = new Map<string, Row[]>()
  const arrived = new Map<string, { type: string; size: number }>()
  /** By the backup's character id. */
  const talk = new Map<Value, { count: number; lastAt: number }>()

  // Messages are too many to merge one by one without holding up the service: they wait in a table, for one statement
  const waiting = `temp."messages ${randomUUID()}"`
  let messageColumns: string[] | undefined
  rmSync(folder, { recursive: true, force: true })

  function holdMessages(columns: string[], rows: Row[]) {
    if (!messageColumns) {
      db.exec(`create table ${waiting} (${quoted(columns)}, primary key (character_id, at)) without rowid`)
      db.exec(`pragma temp.cache_size = -${WAITING_CACHE_KB}`)
    }
    messageColumns ??= columns
    const held = messageColumns
    const add = db.prepare(`insert or ignore into ${waiting} values (${held.map(() => '?').join()})`)
    store.transaction(() => {
      for (const row of rows) add.run(...valuesOf(row, held))
    })
    for (const { character_id: id = null, role, at } of rows) {
      const { count = 0, lastAt = 0 } = talk.get(id) ?? {}
      if (role === 'user') talk.set(id, { count: count + 1, lastAt: Math.max(lastAt, Number(at) / 1000) })
    }
  }

  /** Tables and columns that this store doesn't restore are passed over. */
  function addRows(part: TablePart) {
    const table = tables.find(({ name }) => name === part.table)
    if (!table) return
    const places = table.archived
      .map((column) => [column, part.columns.indexOf(column)] as const)
      .filter(([, place]) => place >= 0)
    const rows = part.rows.map((cells) => {
      const row: Row = {}
      for (const [column, place] of places) row[column] = valueOfCell(cells[place])
      if (!source.isAuthentic) source.checkRow(table, row)
      return withoutHiddenMembers(table, row)
    })
    if (table.name === 'chat_message')
      return holdMessages(
        places.map(([column]) => column),
        rows,
      )
    const all = rowsOf.get(table.name) ?? []
    for (const row of rows)
      if (source.isAuthentic || table.name !== 'character' || isSafeKey(row.key)) all.push(row)
    rowsOf.set(table.name, all)
  }

  const lacks = (id: string) => !stored.find(account, id) || !existsSync(stored.pathOf(account, id))

  /** Type and size come from the bytes, never from the backup's row. */
  const fileRows = () =>
    (rowsOf.get('file') ?? []).flatMap((row) => {
      const file = isFileId(row.id) && (arrived.get(row.id) ?? stored.find(account, row.id))
      return file ? [{ ...row, type: file.type, size: file.size }] : []
    })

  function moveFilesIn() {
    for (const id of arrived.keys()) {
      const path = stored.pathOf(account, id)
      if (!stored.find(account, id) || existsSync(path)) continue
      mkdirSync(dirname(path), { recursive: true })
      renameSync(join(folder, id), path)
      store.onRollback(() => rmSync(path, { force: true }))
    }
  }

  function seedsGiveWay() {
    const keys = new Set(rowsOf.get('character')?.map(({ key }) => key))
    const local = db.prepare('select id, key from character where account_id = ?').all(account) as Row[]
    const inBackup = new Set(local.filter(({ key }) => keys.has(key)).map(({ id = null }) => id))
    return store.use(seededRows).giveWay(account, [...rowsOf.keys(), 'chat_message'], inBackup)
  }

  function merge() {
    const isOwn = source.origin === originOf(store, account)
    admitRows(store, account, rowsOf, source.isAuthentic)
    const seeded = isOwn ? undefined : seedsGiveWay()
    const userMessages = "from chat_message where character_id = ? and role = 'user'"

    /** The side on which the character was used last; a starter character that was barely tried here is no progress. */
    function isAhead(archived: Row, local: Row) {
      const { count = 0, lastAt = 0 } = talk.get(archived.id ?? null) ?? {}
      const numberFrom = (sql: string) => Number(db.prepare(sql).get(local.id ?? null)?.value ?? 0)
      if (seeded?.has(local.id)) return count >= numberFrom(`select count(*) as value ${userMessages}`)
      const lastHere = numberFrom(`select at / 1000.0 as value ${userMessages} order by at desc limit 1`)
      return Math.max(lastAt, Number(archived.updated_at)) > Math.max(lastHere, Number(local.updated_at))
    }

    const rows = rowMerge(store, {
      account,
      archivedAccount: source.account,
      origin: source.origin,
      isOwn,
      isAhead,
    })
    let personas = 0
    let messages = 0
    for (const table of tables) {
      const placed = rows.mergeTable(
        table,
        table.name === 'file' ? fileRows() : (rowsOf.get(table.name) ?? []),
      )
      if (table.name === 'skill' || table.name === 'agent') personas += placed.length
      if (table.name !== 'character' || !messageColumns) continue
      const others = quoted(messageColumns.filter((column) => column !== 'character_id'))
      const join = db.prepare(
        `insert or ignore into chat_message (character_id, ${others}) select ?, ${others} from ${waiting} where character_id = ?`,
      )
      for (const { archived, local } of placed)
        messages += Number(join.run(local.id ?? null, archived.id ?? null).changes)
    }
    const counts = rows.finish()
    moveFilesIn()
    return { ...counts, restored: counts.restored + messages, personas, messages }
  }

  return {
    addRows,
    /** The files that the rows so far name and that aren't on this disk. */
    missingFiles: () =>
      (rowsOf.get('file') ?? []).flatMap(({ id }) => (isFileId(id) && lacks(id) ? [id] : [])),
    async addFile(id: string, type: string, bytes: Uint8Array) {
      if (!isFileId(id) || !lacks(id)) return
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, id), bytes)
      arrived.set(id, { type, size: bytes.length })
    },
    commit: () => store.largeTransaction(merge),
    async close() {
      await rm(folder, { recursive: true, force: true })
      db.exec(`drop table if exists ${waiting}; pragma shrink_memory`)
    },
  }
}
