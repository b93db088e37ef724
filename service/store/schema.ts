import type { Store } from './store.ts'

/** The tables that belong to no account, each with the reason. All others are deleted and backed up with their account. */
export const sharedTables: Record<string, string> = {
  migration: 'the state of the data folder',
  seed: 'the state of the data folder',
  removed_file: 'outlives the account until its files have left the disk',
  secret: 'keys of the service itself',
  code: 'sent to a number before there is an account',
  redeem_code: 'made by the operator, and stays used when its user is gone',
  activity: 'run by the operator for everybody',
  mall_goods: 'sold to everybody',
  known_contact: 'outlives the account, so that its gifts are given once',
  former_claim: 'outlives the account, so that its gifts are given once',
  sim: 'belongs to a browser',
  reply: 'expires by itself, and also answers requests without a login',
}

export interface ForeignKey {
  columns: string[]
  parent: string
  parentColumns: string[]
  /** "CASCADE", "SET NULL", "NO ACTION" … */
  onDelete: string
}

interface Table {
  name: string
  /** The statement that made it. */
  sql: string
  columns: string[]
  primaryKey: string[]
  foreignKeys: ForeignKey[]
}

export interface AccountTable extends Table {
  /** An SQL condition for the rows of the account that is bound as `?1`. */
  ofAccount: string
  /** The reference through which a row belongs to its account; `account` itself has none. */
  owner?: ForeignKey
}

interface KeyColumn {
  id: number
  table: string
  from: string
  to: string | null
  on_delete: string
}

export const quoted = (names: string[]) => names.map((name) => `"${name}"`).join(', ')

/** The store's own structure, so that deletion, export and backup need no list of tables. */
export function schema({ db }: Store) {
  const definitions = db.prepare(
    "select name, sql from sqlite_schema where type = 'table' and name not glob 'sqlite_*' order by name",
  )
  const columns = db.prepare('select name from pragma_table_info(?) order by cid')
  const primaryKey = db.prepare('select name from pragma_table_info(?) where pk order by pk')
  const keyColumns = db.prepare('select * from pragma_foreign_key_list(?) order by id, seq')
  const namesIn = (rows: unknown[]) => rows.map((row) => (row as { name: string }).name)

  function foreignKeysOf(table: string): ForeignKey[] {
    const keys = new Map<number, ForeignKey>()
    for (const { id, table: parent, from, to, on_delete } of keyColumns.all(
      table,
    ) as unknown as KeyColumn[]) {
      const key = keys.get(id) ?? { columns: [], parent, parentColumns: [], onDelete: on_delete }
      key.parentColumns.push(to ?? namesIn(primaryKey.all(parent))[key.columns.length] ?? 'rowid')
      key.columns.push(from)
      keys.set(id, key)
    }
    return [...keys.values()]
  }

  const tables = (): Table[] =>
    (definitions.all() as { name: string; sql: string }[]).map(({ name, sql }) => ({
      name,
      sql,
      columns: namesIn(columns.all(name)),
      primaryKey: namesIn(primaryKey.all(name)),
      foreignKeys: foreignKeysOf(name),
    }))

  /** `account` and every table that a cascade from it reaches, each after the table through which it is reached. */
  function accountTables(): AccountTable[] {
    const all = tables()
    const owned: AccountTable[] = all
      .filter(({ name }) => name === 'account')
      .map((table) => ({ ...table, ofAccount: 'id = ?1' }))
    // The list grows while it is walked, so the shortest way to the account is found first
    for (const parent of owned) {
      for (const table of all) {
        const key = table.foreignKeys.find((key) => key.parent === parent.name && key.onDelete === 'CASCADE')
        if (!key || owned.some(({ name }) => name === table.name)) continue
        const parentRows = `select ${quoted(key.parentColumns)} from "${parent.name}" where ${parent.ofAccount}`
        owned.push({ ...table, owner: key, ofAccount: `(${quoted(key.columns)}) in (${parentRows})` })
      }
    }
    return owned
  }

  return { tables, accountTables }
}
