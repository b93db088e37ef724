import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { logFailure } from '../wrongSetting.ts'
import { moveLegacyPictures } from './characters/legacyPictures.ts'
import type { Store } from './store.ts'

export interface StoredFile {
  account: number
  id: string
  /** The id of the character's row; null when the file belongs to none. */
  character: number | null
  purpose: string
  /** The media type. */
  type: string
  size: number
  /** Whatever the feature has noted about the file, as JSON. */
  details: string | null
  createdAt: number
}

export interface NewFile {
  /** What the file is for, as its feature names it: "avatar", "voice-message" … */
  purpose: string
  /** The media type that the bytes really have, not the one that an upload claims. */
  type: string
  bytes: Uint8Array
  /** The file is deleted with this character. */
  character?: number
  details?: unknown
}

/**
 * All files of an account: pictures, audio, uploads. Each has a row, and its bytes leave the disk when the row goes, also
 * when that happens by a cascade.
 */
export function files(store: Store) {
  const { db } = store
  const select = `
    select account_id as account, id, character_id as character, purpose, type, size, details, created_at as createdAt
    from file`
  const find = db.prepare(`${select} where account_id = ? and id = ?`)
  const list = db.prepare(
    `${select} where account_id = ? and purpose = ? and character_id is ? order by created_at desc`,
  )
  const add = db.prepare(`
    insert into file (account_id, id, character_id, purpose, type, size, details, created_at)
    values (?, ?, ?, ?, ?, ?, ?, ?)`)
  const setDetails = db.prepare('update file set details = ? where account_id = ? and id = ?')
  const remove = db.prepare('delete from file where account_id = ? and id = ?')
  const removed = db.prepare('select rowid as entry, owner, id from removed_file')
  const markSwept = db.prepare('delete from removed_file where rowid = ?')

  const folderOf = (account: number) => join(store.files, 'accounts', String(account))
  const pathOf = (account: number, id: string) => join(folderOf(account), id.replace(/[^\w-]/g, '_'))
  const fileOf = (account: number, id: string) => find.get(account, id) as StoredFile | undefined
  const listOf = (account: number, purpose: string, character?: number) =>
    list.all(account, purpose, character ?? null) as unknown as StoredFile[]
  const jsonOf = (details: unknown) => (details === undefined ? null : JSON.stringify(details))

  /** A restore deletes rows and writes them again; such a file stays. */
  function deleteUnlessListed(account: number, id: string) {
    if (!fileOf(account, id)) rmSync(pathOf(account, id), { force: true })
  }

  function sweep() {
    try {
      for (const { entry, owner, id } of removed.all() as { entry: number; owner: number; id: string }[]) {
        deleteUnlessListed(owner, id)
        markSwept.run(entry)
      }
    } catch (failure) {
      // The change itself is committed and must not look failed; the next sweep tries again
      logFailure('A deleted file is still on the disk:', failure)
    }
  }

  function write(path: string, bytes: Uint8Array) {
    mkdirSync(dirname(path), { recursive: true })
    try {
      writeFileSync(`${path}.new`, bytes)
      renameSync(`${path}.new`, path)
    } catch (failure) {
      // On a full disk the part that fitted would stay
      rmSync(`${path}.new`, { force: true })
      throw failure
    }
  }

  function addFile(account: number, { purpose, type, bytes, character, details }: NewFile, now: number) {
    const id = randomUUID()
    store.transaction(() => {
      add.run(account, id, character ?? null, purpose, type, bytes.length, jsonOf(details), now)
      store.onRollback(() => deleteUnlessListed(account, id))
      write(pathOf(account, id), bytes)
    })
    return id
  }

  const removeFile = (account: number, id: string) => store.transaction(() => void remove.run(account, id))

  moveLegacyPictures(store, pathOf)
  store.afterEveryCommit(sweep)
  store.afterwards(sweep)

  return {
    /** For an account that is gone. */
    removeFolder: (account: number) => rmSync(folderOf(account), { recursive: true, force: true }),
    /** Keeps the file under a new random id, and gives that id. */
    add: addFile,
    /** Like `add`, for what exists only once, such as an avatar: earlier files of this purpose and character go. */
    replace: (account: number, file: NewFile, now: number) =>
      store.transaction(() => {
        for (const { id } of listOf(account, file.purpose, file.character)) remove.run(account, id)
        return addFile(account, file, now)
      }),
    /** Undefined also when the file is another account's. */
    find: fileOf,
    /** The newest first. Without a character: the files that belong to none. */
    list: listOf,
    /** The file with its bytes; undefined when the row or the bytes are gone. */
    read(account: number, id: string) {
      const file = fileOf(account, id)
      try {
        return file && { ...file, bytes: readFileSync(pathOf(account, id)) }
      } catch (failure) {
        if ((failure as NodeJS.ErrnoException).code === 'ENOENT') return undefined
        throw failure
      }
    },
    setDetails: (account: number, id: string, details: unknown) =>
      void setDetails.run(jsonOf(details), account, id),
    remove: removeFile,
    /** Where the bytes lie, for streaming them. */
    pathOf,
  }
}
