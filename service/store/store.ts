import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { WrongSetting } from '../wrongSetting.ts'
import { type Database, DatabaseSync } from './sqlite.ts'

/** Each file runs once, in the order of the names: see migrations/README.md. */
const migrations = import.meta.glob<string>('./migrations/*.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
})

/** One SQLite file and one folder for uploads beside it. */
export class Store {
  readonly db: Database
  /** Where uploaded and drawn files lie. */
  readonly files: string
  /** Holds the key under which model keys are encrypted, so that the SQLite file alone gives none away. */
  readonly keyFile: string
  readonly #file: string
  #lock: Database | undefined
  readonly #records = new Map<unknown, unknown>()
  #depth = 0
  #afterwards: (() => void)[] = []
  #onRollback: (() => void)[] = []
  readonly #afterEveryCommit: (() => void)[] = []

  constructor(folder: string, keyFile = join(folder, 'encryption.key')) {
    this.keyFile = keyFile
    this.files = join(folder, 'files')
    // Holds conversations, so only the owner may read it
    mkdirSync(this.files, { recursive: true, mode: 0o700 })
    this.#file = join(folder, 'service.sqlite')
    writeFileSync(this.#file, '', { flag: 'a', mode: 0o600 })
    this.db = new DatabaseSync(this.#file)
    // Another program may have the file open, `npm run operator` for one; a write then waits for its turn
    this.db.exec('pragma busy_timeout = 5000')
    this.db.exec('pragma journal_mode = wal; pragma synchronous = normal')
    // Deleted conversations must not stay readable in the file's free pages
    this.db.exec('pragma secure_delete = on')
    // Off, or dropping a table in order to rebuild it would delete the rows that reference it
    this.db.exec('pragma foreign_keys = off')
    this.transaction(() => this.#migrate())
    this.db.exec('pragma foreign_keys = on')
  }

  /** The one instance of a kind of records, so that its statements are prepared once: `store.use(credits)`. */
  use<T>(records: (store: Store) => T): T {
    if (!this.#records.has(records)) this.#records.set(records, records(this))
    return this.#records.get(records) as T
  }

  /** All or nothing; a transaction within another belongs to the outer one. */
  transaction<T>(work: () => T): T {
    if (this.#depth > 0) return work()
    this.db.exec('begin immediate')
    this.#depth++
    this.#afterwards = []
    this.#onRollback = []
    let result: T
    try {
      result = work()
      this.db.exec('commit')
    } catch (failure) {
      try {
        this.db.exec('rollback')
      } catch {
        // Already rolled back: SQLite does that itself on a full disk
      }
      for (const step of this.#onRollback) step()
      throw failure
    } finally {
      this.#depth--
    }
    for (const step of [...this.#afterwards, ...this.#afterEveryCommit]) step()
    return result
  }

  /** For what can't be taken back, such as removing a file: at once, or when the running transaction has succeeded. */
  afterwards(step: () => void) {
    if (this.#depth > 0) this.#afterwards.push(step)
    else step()
  }

  /** Undoes work outside the database, such as a written file, should the running transaction fail. */
  onRollback(step: () => void) {
    this.#onRollback.push(step)
  }

  /** The step must not begin a transaction itself. */
  afterEveryCommit(step: () => void) {
    this.#afterEveryCommit.push(step)
  }

  /** A second connection for long reads: it sees one state of the store while requests go on writing. Close it. */
  openReader(): Database {
    const reader = new DatabaseSync(this.#file, { readOnly: true })
    reader.exec('pragma busy_timeout = 5000; begin')
    return reader
  }

  /** Empties the write-ahead log, which holds old copies of deleted rows. Skipped, not waited for, during a long read. */
  emptyLog() {
    this.db.exec('pragma busy_timeout = 0; pragma wal_checkpoint(truncate); pragma busy_timeout = 5000')
  }

  /** Writes the file anew, without the remains of old rows that lie in unused parts of its pages. Slow: not for requests. */
  rebuild() {
    try {
      this.db.exec('vacuum')
    } catch (failure) {
      // It needs room for a second copy; the store works without it
      console.error('The SQLite file could not be rebuilt:', failure)
    }
  }

  /** Two services on one folder would undo each other's restores. The lock ends with the process, however that ends. */
  holdFolder() {
    const lock = new DatabaseSync(`${this.#file}.lock`)
    this.#lock = lock
    try {
      lock.exec('pragma busy_timeout = 5000; begin exclusive') // A service that is being restarted takes a moment to end
    } catch {
      throw new WrongSetting(
        'Another service runs on this data folder: end it, or name another folder in DATA_DIR.',
      )
    }
  }

  close() {
    this.db.close()
    this.#lock?.close()
  }

  #migrate() {
    this.db.exec('create table if not exists migration (name text primary key) strict')
    const files = Object.entries(migrations)
      .map(([path, sql]) => [path.slice(path.lastIndexOf('/') + 1), sql] as const)
      .sort(([one], [other]) => one.localeCompare(other))
    const known = new Set(
      this.db
        .prepare('select name from migration')
        .all()
        .map((row) => row.name),
    )
    const names = new Set(files.map(([name]) => name))
    // This version would write rows that the newer one can't use
    if ([...known].some((name) => !names.has(String(name))))
      throw new WrongSetting(
        'The data folder belongs to a newer version: start that one, or name another folder in DATA_DIR.',
      )
    let hasChanged = false
    for (const [name, sql] of files) {
      if (known.has(name)) continue
      this.db.exec(sql)
      this.db.prepare('insert into migration (name) values (?)').run(name)
      hasChanged = true
    }
    const broken = hasChanged && this.db.prepare('pragma foreign_key_check').get()
    if (broken) throw new Error(`A migration left rows in ${broken.table} without their ${broken.parent}`)
  }
}
