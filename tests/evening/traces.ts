// What a data folder holds, read from outside the service.
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { DatabaseSync } from '../../service/store/sqlite.ts'

export const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)))
    .sort()

/** Each of the texts that stands in some file, with that file: also in the database's free pages and its log. */
export const textsFoundIn = (folder: string, texts: string[]) =>
  filesIn(folder).flatMap((file) => {
    const bytes = readFileSync(join(folder, file))
    return texts.filter((text) => bytes.includes(text)).map((text) => `${text} in ${file}`)
  })

/** Keys made at first use, answers kept for repeats, and the digests by which gifts are given only once. */
const TABLES_OF_NO_ACCOUNT = ['secret', 'reply', 'known_contact', 'former_claim']

/** The number of rows in each of the other tables. */
export function rowsIn(folder: string) {
  const db = new DatabaseSync(join(folder, 'service.sqlite'), { readOnly: true })
  const tables = db
    .prepare("select name from sqlite_schema where type = 'table' and name not glob 'sqlite_*'")
    .all()
  const count = (table: string) => db.prepare(`select count(*) as count from "${table}"`).get()?.count
  const counted = tables.filter(({ name }) => !TABLES_OF_NO_ACCOUNT.includes(name))
  const rows = Object.fromEntries(counted.map(({ name }) => [name, count(name)]))
  db.close()
  return rows
}
