import type { Store } from '../store.ts'
import { type Row, valuesOf } from './archivedTables.ts'
import type { SlicedWork, Writes } from './undoLog.ts'

/** The tables whose rows other users see, each with the column that names a row on every device. */
const publicIds: Partial<Record<string, string>> = { plaza_role: 'public_id', story_upload: 'id' }

/** Remembers what the user has taken off the public shelves, so that no restore puts it back there. */
export function withdrawals({ db }: Store) {
  const add = db.prepare('insert or ignore into withdrawn values (?, ?)')
  const addAll = db.prepare(`
    insert or ignore into withdrawn select account_id, id from story_upload where account_id = ?`)
  const has = db.prepare('select 1 from withdrawn where account_id = ? and id = ?')
  const forget = db.prepare('delete from withdrawn where account_id = ? and id = ?')
  const voices = db.prepare(`
    select id, is_listed from voice where account_id = ?1 and is_listed
      and id in (select id from withdrawn where account_id = ?1)`)
  const goneVoices = db.prepare(`
    select id from withdrawn where account_id = ? and id glob 'voice_*' and id not in (select id from voice)`)

  return {
    note: (account: number, id: string) => void add.run(account, id),
    /** Before a reset, which leaves the published roles and voices. */
    noteAll: (account: number) => void addAll.run(account),
    /** The author publishes under this id again. */
    forget: (account: number, id: string) => void forget.run(account, id),
    holds(account: number, table: string, row: Row) {
      const column = publicIds[table]
      return column !== undefined && has.get(account, ...valuesOf(row, [column])) !== undefined
    },
    /** Deleted, and not only taken off the list: for devices that still hold them. */
    deletedVoices: (account: number) => goneVoices.all(account).map(({ id }) => id as string),
    /** A restored voice goes on speaking for the user's characters. */
    *unlistVoices(account: number, writes: Writes): SlicedWork {
      for (const voice of voices.all(account) as Row[])
        yield void writes.update({ name: 'voice', primaryKey: ['id'] }, voice, { is_listed: 0 })
    },
  }
}
