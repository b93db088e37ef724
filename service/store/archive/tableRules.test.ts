/*
 * Holds the hand-written lists of table and column names against the schema of a test service. One
 * test searches the names that are archived for words that hint at money or secrets; the other
 * looks up the listed names in the schema, so that a renamed column can't silently drop out of its
 * rule.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'
import { schema } from '../schema.ts'
import { archivedTables } from './archivedTables.ts'
import { balanceTables, standingColumns, standingTables } from './standing/standingRules.ts'
import {
  addedWithCharacter,
  chatTables,
  deviceOnly,
  growingColumns,
  lastingColumns,
  safeToRestore,
  settingTables,
  storyParts,
  switchRows,
  youngColumns,
} from './tableRules.ts'

/**
 * A word counts only as a whole part between underscores: `paid_day` matches, `unpaid` doesn't.
 */
const soundsValuable =
  /(^|_)(balance|credits?|coins?|points|amount|price|paid|pay(ment)?|order|purchase|claim(ed)?|reward|prize|ticket|redeem(ed)?|redemption|check_?in|sign_?in|invite|quota|slots?|expires|token|secret|password|credential)(_|$)/

test('whatever sounds like money, a reward or a secret is part of the standing, or listed in deviceOnly or safeToRestore', () => {
  const undecided = testService()
    .store.use(archivedTables)
    .filter(({ name }) => !safeToRestore.includes(name))
    .flatMap(({ name, archived }) =>
      [name, ...archived].filter((word) => soundsValuable.test(word)).map((word) => `${name}: ${word}`),
    )
  // Compared with an empty list rather than counted, so that a failure prints each undecided
  // "table: word".
  expect(undecided).toEqual([])
})

test('the rules name only tables and columns that exist', () => {
  const tables = testService().store.use(schema).tables()
  const standing = Object.entries(standingTables).flatMap(([name, rule]) => [
    name,
    ...[rule.identity, rule.growing, rule.leftOut, rule.accountAsText].flatMap((columns = []) =>
      columns.map((column) => `${name}.${column}`),
    ),
  ])
  // Flattening checks both sides of a pair: `first_written_at` and the `written_at` that stands
  // for it.
  const younger = Object.entries(youngColumns).map(
    ([name, all]) => [name, Object.entries(all).flat()] as const,
  )
  const columns = [standingColumns, growingColumns, lastingColumns, Object.fromEntries(younger)]
    .flatMap(Object.entries<string[]>)
    .flatMap(([name, all]) => all.map((column) => `${name}.${column}`))
  const unknown = [
    ...standing,
    ...columns,
    ...balanceTables,
    ...deviceOnly,
    ...safeToRestore,
    ...settingTables,
    ...chatTables,
    ...switchRows,
    ...addedWithCharacter,
    ...storyParts,
  ].filter((entry) => {
    // Without a dot, `column` is undefined and the table's name alone decides;
    // `moment_switch.planned_day` needs both to exist.
    const [table, column] = entry.split('.')
    return !tables.some(({ name, columns }) => name === table && (!column || columns.includes(column)))
  })
  expect(unknown).toEqual([])
})
