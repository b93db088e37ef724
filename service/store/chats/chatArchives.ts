/*
 * Stores an archive as one header row and numbered pages of messages in JSON, from which
 * `messages` cuts the range asked for. `begin` gives the id that `addPage` and `finish` take.
 * Until `finish` has run, `list` and `find` don't show the archive.
 */
import type { ArchivedMessage } from '../../../contract/characters/imports.ts'
import type { Store } from '../store.ts'

/**
 * Pages are numbered from 0 and must hold exactly this many messages, except the last. Reading
 * finds a message by this arithmetic, so another value would misplace those already stored.
 */
export const ARCHIVE_PAGE = 100

interface StoredArchive {
  id: number
  digest: string
  title: string
  source: string
  assistant_name: string
  message_count: number
  created_at: number | null
  imported_at: number
}

/** Read-only copies of conversations held elsewhere. An archive is begun, filled page by page and then completed. */
export function chatArchives(store: Store) {
  const { db } = store
  // Ends in the account's placeholder, so the account is bound first in both queries.
  const complete = 'from chat_archive where is_complete and account_id = ?'
  const list = db.prepare(`select * ${complete} order by id desc`)
  const find = db.prepare(`select * ${complete} and id = ?`)
  // Unlike the two above, this also finds an archive that is still being filled.
  const same = db.prepare('select 1 from chat_archive where account_id = ? and digest = ?')
  const begin = db.prepare(`
    insert into chat_archive (account_id, digest, title, source, assistant_name, message_count, created_at, imported_at)
    values (:account, :digest, :title, :source, :assistant_name, :message_count, :created_at, :imported_at)`)
  const addPage = db.prepare('insert into chat_archive_page (archive_id, page, messages) values (?, ?, ?)')
  const finish = db.prepare('update chat_archive set is_complete = 1 where id = ?')
  const pages = db.prepare(
    'select messages from chat_archive_page where archive_id = ? and page between ? and ? order by page',
  )
  const remove = db.prepare('delete from chat_archive where account_id = ? and id = ?')
  // Left by an import that a stop of the service cut short
  db.exec('delete from chat_archive where not is_complete')

  return {
    list: (account: number) => list.all(account) as unknown as StoredArchive[],
    find: (account: number, id: number) => find.get(account, id) as StoredArchive | undefined,
    has: (account: number, digest: string) => Boolean(same.get(account, digest)),
    begin: (account: number, archive: Omit<StoredArchive, 'id'>) =>
      Number(begin.run({ account, ...archive }).lastInsertRowid),
    addPage: (id: number, page: number, messages: ArchivedMessage[]) =>
      void addPage.run(id, page, JSON.stringify(messages)),
    finish: (id: number) => void finish.run(id),
    messages(id: number, offset: number, limit: number): ArchivedMessage[] {
      // Offset 250 with limit 100 reads pages 2 and 3, then takes 100 messages from position 50 of
      // the two joined. The - 1 keeps a range that ends on a page's edge from loading the next
      // page: offset 0 with limit 100 needs page 0 alone.
      const rows = pages.all(
        id,
        Math.floor(offset / ARCHIVE_PAGE),
        Math.floor((offset + limit - 1) / ARCHIVE_PAGE),
      )
      const start = offset % ARCHIVE_PAGE
      return rows
        .flatMap((row) => JSON.parse(row.messages as string) as ArchivedMessage[])
        .slice(start, start + limit)
    },
    remove: (account: number, id: number) => remove.run(account, id).changes === 1,
  }
}
