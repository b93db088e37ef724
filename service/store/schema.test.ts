/*
 * Checks that deleting an account takes all of its data and nothing else. The first three tests
 * read the table definitions through `schema`, so a new table is covered without being named here;
 * the last one fills two accounts, removes one and compares rows and files.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openAccount } from '../seeds/newAccount.ts'
import { testService } from '../testService.ts'
import { accounts } from './accounts/accounts.ts'
import { bonds } from './characters/bonds.ts'
import { schema, sharedTables } from './schema.ts'

/** Logs whose ids only give an order: no request and no other row names them. */
const logs = ['code', 'credit_entry', 'failure', 'model_call']

test('every table is deleted with its account, or is listed in sharedTables', () => {
  const { tables, accountTables } = testService().store.use(schema)
  const known = [...accountTables().map(({ name }) => name), ...Object.keys(sharedTables)]
  // Yields the names of the unknown tables, so a failure shows which ones need a decision.
  expect(tables().flatMap(({ name }) => (known.includes(name) ? [] : name))).toEqual([])
})

test('no reference stands in the way of deleting an account: each cascades or is set to null', () => {
  const { tables, accountTables } = testService().store.use(schema)
  const owned = accountTables().map(({ name }) => name)
  // With any other action, such as SQLite's default NO ACTION, a row that still refers to the
  // account's data could make the delete fail.
  const blocking = tables().flatMap(({ name, foreignKeys }) =>
    foreignKeys
      .filter(({ parent, onDelete }) => owned.includes(parent) && !['CASCADE', 'SET NULL'].includes(onDelete))
      .map(({ parent }) => `${name} → ${parent}`),
  )
  expect(blocking).toEqual([])
})

// Without the keyword SQLite may give the id of a deleted last row to a new one, and whatever
// still names the old id would then point at the new row.
test('numbered ids are declared autoincrement, so that none is used twice', () => {
  const reusing = testService()
    .store.use(schema)
    .tables()
    .filter(
      ({ name, sql }) => !logs.includes(name) && /\bid integer primary key(?! autoincrement)/i.test(sql),
    )
  expect(reusing.map(({ name }) => name)).toEqual([])
})

test('a deleted account leaves no row and no file, and takes nothing of another account', () => {
  const { service, store, now } = testService()
  const tables = store.use(schema).accountTables()
  const count = (from: string, ...values: number[]) =>
    store.db.prepare(`select count(*) as count from ${from}`).get(...values)?.count
  const rowsOf = (account: number) =>
    Object.fromEntries(
      tables.map(({ name, ofAccount }) => [name, count(`"${name}" where ${ofAccount}`, account)]),
    )
  const filesOf = (account: number) => readdirSync(join(store.files, 'accounts', String(account)))
  const open = () => {
    const { id } = openAccount(service, {}, { history: true })
    store.use(bonds).grow(id, '顾砚', 12, now())
    return id
  }
  const stays = open()
  const before = { rows: rowsOf(stays), files: filesOf(stays) }
  // Makes sure there is something to lose: comparing empty tables would prove nothing.
  expect(before.rows).toMatchObject({ account: 1, bond_step: expect.toSatisfy((steps) => steps > 0) })
  const leaves = open()
  expect(filesOf(leaves)).not.toEqual([])

  store.use(accounts).remove(leaves)
  expect(readdirSync(join(store.files, 'accounts'))).not.toContain(String(leaves))
  expect({ rows: rowsOf(stays), files: filesOf(stays) }).toEqual(before)
  // Counts whole tables this time. Only the staying account is left, so the totals must equal its
  // own rows, and a row that lost its owner would show up here.
  expect(Object.fromEntries(tables.map(({ name }) => [name, count(`"${name}"`)]))).toEqual(before.rows)
  // The removed account had the highest id, the very one that would be handed out again if ids
  // were reused.
  expect(store.use(accounts).add({}, now()).id).toBeGreaterThan(leaves)
})
