import type { Store } from '../store.ts'

/** For statements that are put together from the schema: each is prepared only once. */
export function statementCache({ db }: Store) {
  const statements = new Map<string, ReturnType<typeof db.prepare>>()
  return (sql: string) => {
    const statement = statements.get(sql) ?? db.prepare(sql)
    statements.set(sql, statement)
    return statement
  }
}
