import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { appSettings } from '../accounts/appSettings.ts'
import { files } from '../files.ts'
import type { Store } from '../store.ts'
import { admission } from './admittedRows.ts'
import {
  type ArchivedTable,
  archivedTables,
  type Row,
  type Value,
  withoutHiddenMembers,
} from './archivedTables.ts'
import type { Occasion } from './mergeTarget.ts'
import { messagePlaces } from './messagePlaces.ts'
import { originOf, rowsIn, type TablePart } from './parts.ts'
import { rowMerge } from './rowMerge.ts'
import { seededRows } from './seededRows.ts'
import { type Standing, standingAdoption } from './standing/standing.ts'
import { undoLog, type Writes } from './undoLog.ts'
import { withdrawals } from './withdrawals.ts'

interface Source {
  origin: string
  account: number
  /** Proven by encryption to be what the service wrote. */
  isAuthentic: boolean
  /** Whether the daily services of a character that is new here come back paused. */
  pausesServices: boolean
  occasion: Occasion
  /** Throws for a row that must not be stored. Only the rows of a source that isn't authentic are checked. */
  checkRow(table: ArchivedTable, row: Row): void
}

/** Keys end up in addresses, and file ids in paths. */
const isSafeKey = (key: Value | undefined) =>
  typeof key === 'string' && /^[^\p{Cc}/\\?#%]{1,200}$/u.test(key) && !/^\.+$/.test(key)
const isFileId = (id: Value | undefined): id is string => typeof id === 'string' && /^[\w-]{1,100}$/.test(id)

/** Where the files of restores wait for their commit, in a folder for each account. */
export const incomingFolder = (store: Store) => join(store.files, 'incoming')

/**
 * One restore. What the backup holds is collected and checked without touching the account; `commit` then merges it
 * wholly or not at all. Call `close` in every case.
 */
export function beginRestoration(store: Store, account: number, source: Source) {
  const { db } = store
  const tables = store.use(archivedTables)
  const messageTable = tables.find(({ name }) => name === 'chat_message') as ArchivedTable
  const stored = store.use(files)
  const seeds = store.use(seededRows)
  const folder = join(incomingFolder(store), String(account))
  /** As JSON, by table: a million row objects would keep the garbage collector busy. */
  const partsOf = new Map<string, Buffer[]>()
  const arrived = new Map<string, { type: string; size: number }>()
  const fileIds: string[] = []
  /** By the backup's character id: how many messages the user sent, when the last one was, and the place of the last of all. */
  const talk = new Map<Value, { count: number; lastAt: number; lastPlace: number }>()

  function noteTalk({ character_id: id = null, role, at }: Row) {
    const noted = talk.get(id) ?? { count: 0, lastAt: 0, lastPlace: 0 }
    talk.set(id, noted)
    noted.lastPlace = Math.max(noted.lastPlace, Number(at))
    if (role !== 'user') return
    noted.count++
    noted.lastAt = Math.max(noted.lastAt, Number(at) / 1000)
  }

  /**
   * Tables and columns that this store doesn't restore are passed over. `json` is the part as it stands in the document.
   */
  function addRows(part: TablePart, json: Buffer) {
    const table = tables.find(({ name }) => name === part.table)
    if (!table) return
    for (const row of rowsIn(part, table.archived)) {
      if (!source.isAuthentic) source.checkRow(table, row)
      if (table === messageTable) noteTalk(row)
      if (table.name === 'file' && isFileId(row.id)) fileIds.push(row.id)
    }
    const parts = partsOf.get(table.name)
    if (parts) parts.push(json)
    else partsOf.set(table.name, [json])
  }

  /** Before any write, so that neither the table nor the undo log ever holds a model key in the clear. */
  const withEncryptedKeys = ({ name }: ArchivedTable, row: Row): Row =>
    name === 'app_settings'
      ? { ...row, record: store.use(appSettings).withEncryptedKeys(String(row.record)) }
      : row

  /** `former` are columns that only older versions had. */
  function* rowsOf(table: ArchivedTable, former: string[] = []) {
    for (const json of partsOf.get(table.name) ?? [])
      for (const row of rowsIn(JSON.parse(json.toString()), [...table.archived, ...former])) {
        if (source.isAuthentic) yield withEncryptedKeys(table, row)
        else if (table.name !== 'character' || isSafeKey(row.key)) yield withoutHiddenMembers(table, row)
      }
  }

  const allOf = (name: string) => tables.flatMap((table) => (table.name === name ? [...rowsOf(table)] : []))

  const lacks = (id: string) => !stored.find(account, id) || !existsSync(stored.pathOf(account, id))

  /** Type and size come from the bytes, never from the backup's row. */
  function withTrueFile(row: Row) {
    const file = isFileId(row.id) && (arrived.get(row.id) ?? stored.find(account, row.id))
    return file ? { ...row, type: file.type, size: file.size } : undefined
  }

  /** Should the file's row be undone, the bytes leave the disk with it. */
  function moveFileIn(id: string) {
    const path = stored.pathOf(account, id)
    if (!arrived.has(id) || existsSync(path)) return
    mkdirSync(dirname(path), { recursive: true })
    renameSync(join(folder, id), path)
    store.onRollback(() => rmSync(path, { force: true }))
  }

  /** Whether the character was used later in the backup than here. For a starter character the longer chat decides. */
  function isAhead(archived: Row, local: Row, isSeeded: boolean) {
    const { count = 0, lastAt = 0 } = talk.get(archived.id ?? null) ?? {}
    const userMessages = "from chat_message where character_id = ? and role = 'user'"
    const numberFrom = (sql: string) => Number(db.prepare(sql).get(local.id ?? null)?.value ?? 0)
    if (isSeeded) return count >= numberFrom(`select count(*) as value ${userMessages}`)
    const lastHere = numberFrom(`select at / 1000.0 as value ${userMessages} order by at desc limit 1`)
    return Math.max(lastAt, Number(archived.updated_at)) > Math.max(lastHere, Number(local.updated_at))
  }

  /** The ids of the local characters that the backup has too. */
  function alsoInBackup(characters: Row[]) {
    const keys = new Set(characters.map(({ key }) => key))
    const local = db.prepare('select id, key from character where account_id = ?').all(account) as Row[]
    return new Set(local.filter(({ key }) => keys.has(key)).map(({ id = null }) => id))
  }

  /** Messages are many, and only ever added. Gives the number of new ones. */
  function* addMessages(idHere: (id?: Value) => Value | undefined, writes: Writes) {
    const places = messagePlaces(store, writes)
    let insert: ((row: Row) => boolean) | undefined
    let added = 0
    for (const { is_imported, ...row } of rowsOf(messageTable, ['is_imported'])) {
      insert ??= writes.inserter(messageTable, Object.keys(row))
      const character_id = idHere(row.character_id)
      const backup = {
        isOwnVersion: is_imported === 0,
        lastPlace: talk.get(row.character_id ?? null)?.lastPlace,
      }
      if (character_id && places.add({ ...row, character_id }, insert, backup)) added++
      yield
    }
    yield* places.reopenCleared(() =>
      allOf('removed_message').map((note) => ({ ...note, character_id: idHere(note.character_id) ?? null })),
    )
    return added
  }

  function* merge(writes: Writes, standings: Standing[], now: number) {
    const isOwn = source.origin === originOf(store, account)
    const characters = allOf('character')
    const admit = admission(store, account, characters, source.isAuthentic)
    const seeded = isOwn ? undefined : seeds.characters(account)
    const isSeed = ({ id = null }: Row) => seeded?.has(id) ?? false
    const seedsGiveWay = (names: string[]) =>
      isOwn ? [] : seeds.giveWay(account, names, alsoInBackup(characters), writes, new Set(fileIds))
    yield* seedsGiveWay([...partsOf.keys(), 'chat_message'].filter((name) => name !== 'file'))

    function* admitted(table: ArchivedTable) {
      for (const archived of rowsOf(table)) {
        const row = table.name === 'file' ? withTrueFile(archived) : admit(table.name, archived)
        if (row) yield row
      }
    }

    const rows = rowMerge(
      store,
      {
        account,
        archivedAccount: source.account,
        origin: source.origin,
        isOwn,
        pausesServices: source.pausesServices,
        occasion: source.occasion,
        forgottenBefore: new Set(allOf('forgotten_memory').map(({ forgotten_at }) => Number(forgotten_at))),
        isAhead: (archived, local) => isAhead(archived, local, isSeed(local)),
        isSeed,
      },
      writes,
    )
    let personas = 0
    for (const table of tables.filter((table) => table !== messageTable))
      yield* rows.mergeTable(table, admitted(table), ({ local }) => {
        if (table.name === 'skill' || table.name === 'agent') personas++
        if (table.name === 'file') moveFileIn(String(local.id))
      })
    const counts = yield* rows.finish()
    const adoption = standingAdoption(store, account, writes)
    yield* adoption.addRows(standings)
    yield* store.use(withdrawals).unlistVoices(account, writes)
    // Last, since they take longest: whoever reads meanwhile finds the characters whole
    const messages = yield* addMessages(rows.characterId, writes)

    // The last transaction. Deleting a file can't be undone, so seeded files are removed only now
    yield
    Array.from(seedsGiveWay(partsOf.has('file') ? ['file'] : []))
    if (!isOwn) seeds.forget(account)
    adoption.finish(now)
    return { ...counts, restored: counts.restored + messages, personas, messages }
  }

  return {
    addRows,
    /** The files that the rows so far name. */
    fileIds,
    lacks,
    async addFile(id: string, type: string, bytes: Uint8Array) {
      if (!isFileId(id) || !lacks(id)) return
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, id), bytes)
      arrived.set(id, { type, size: bytes.length })
    },
    /** `standings` are those that other devices have saved, the newest first. */
    commit: (standings: Standing[], now: number) =>
      store.use(undoLog).inSlices(account, (writes) => merge(writes, standings, now)),
    close: () => rm(folder, { recursive: true, force: true }),
  }
}
