import { type AccountTable, schema } from '../../schema.ts'
import type { Store } from '../../store.ts'
import { matching, type Row, valuesOf } from '../archivedTables.ts'
import { readRows } from '../parts.ts'
import { statementCache } from '../statementCache.ts'
import { twinFinder } from '../twins.ts'
import { picked, type SlicedWork, type Writes } from '../undoLog.ts'
import { portableKeys, type StandingRule, standingColumns, standingTables } from './standingRules.ts'

export interface StandingTable extends AccountTable, StandingRule {
  /** The columns that travel. */
  carried: string[]
  /** Only some columns travel, so there is never a row to add. */
  isPartial: boolean
}

export function describedStanding(store: Store): StandingTable[] {
  const owned = store.use(schema).accountTables()
  const named = (name: string) => owned.find((table) => table.name === name) as AccountTable
  const whole = Object.entries(standingTables).map(([name, rule]) => {
    const table = named(name)
    const leftOut = ['account_id', ...(rule.identity ? ['id'] : []), ...(rule.leftOut ?? [])]
    const carried = table.columns.filter((column) => !leftOut.includes(column))
    return { ...table, ...rule, carried, isPartial: false }
  })
  const partial = Object.entries(standingColumns).map(([name, growing]) => {
    const table = named(name)
    return { ...table, growing, carried: [...table.primaryKey, ...growing], isPartial: true }
  })
  // The paid days first: until they are here, a restored character looks as if today were still to be charged
  return [...partial, ...whole]
}

const parentOf = ({ foreignKeys }: AccountTable, column: string) =>
  foreignKeys.find(({ columns }) => columns[0] === column)?.parent

/** The standing's rows as they are at one moment, with references that mean the same on any device. */
export function readStandingRows(store: Store, account: number) {
  const queries = store.use(describedStanding).map((table) => {
    const { name, carried, ofAccount, only = 'true', identity } = table
    const values = carried.map((column) => {
      const parent = parentOf(table, column) ?? ''
      const key = portableKeys[parent]
      return key ? `(select ${key} from ${parent} where id = own."${column}") as "${column}"` : `"${column}"`
    })
    // Each in the order of an index, since a sort couldn't be interrupted
    const rows =
      name === 'credit_entry'
        ? 'where account_id = ?1 order by line'
        : identity
          ? `not indexed where ${ofAccount} order by id`
          : `where ${ofAccount} and ${only}`
    return {
      table: name,
      columns: carried,
      sql: `select ${values.join()} from "${name}" own ${rows}`,
    }
  })
  return readRows(store, account, queries)
}

/**
 * Gives the function that merges one row of the table. It updates the local row where there is one, and otherwise returns
 * the row to insert.
 */
export function* standingMerge(
  store: Store,
  account: number,
  table: StandingTable,
  writes: Writes,
): SlicedWork<(theirs: Row) => Row | undefined> {
  const prepared = store.use(statementCache)
  const { name, identity, primaryKey, ofAccount, growing = [], accountAsText = [] } = table
  const sameKey = prepared(`select * from "${name}" where ${ofAccount} and ${matching(primaryKey)}`)
  const sameAs = identity
    ? yield* twinFinder(store, account, table, identity)
    : (row: Row) => sameKey.get(account, ...valuesOf(row, primaryKey)) as Row | undefined

  /** Undefined when the character, role or activity that the row names isn't here. */
  function relinked(theirs: Row) {
    const row: Row = table.columns.includes('account_id') ? { account_id: account } : {}
    for (const column of table.carried.filter((column) => column in theirs)) {
      const value = theirs[column] ?? null
      const parent = parentOf(table, column)
      row[column] = accountAsText.includes(column) ? String(account) : value
      if (!parent) continue
      const whose = parent === 'character' ? 'account_id = ?1' : '?1'
      const sql = `select id from ${parent} where ${whose} and ${portableKeys[parent] ?? 'id'} = ?2`
      const found = prepared(sql).get(account, value) as Row | undefined
      if (!found) return undefined
      row[column] = found.id ?? null
    }
    return row
  }

  const hasGrown = (column: string, { [column]: theirs = null }: Row, { [column]: ours = null }: Row) =>
    theirs !== null && (ours === null || theirs > ours)

  return (theirs) => {
    const row = relinked(theirs)
    const ours = row && sameAs(row)
    if (!row || !ours) return table.isPartial ? undefined : row
    const grown = growing.filter((column) => hasGrown(column, row, ours))
    writes.update(table, ours, table.isFurther?.(row, ours) ? row : picked(row, grown))
    return undefined
  }
}
