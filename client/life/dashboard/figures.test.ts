/*
 * Pins down the edge cases of the dashboard's figures, achievements and finances: missing levels,
 * zero totals, ties and hidden entries. The functions are called directly with small partial
 * records, so each case shows only the fields that matter to it.
 */
import { expect, test } from 'vitest'
import type { LifeAchievement, LifeMood } from '../../../contract/characters/life.ts'
import { categoriesOf, wallOf } from './achievements.ts'
import { activityNow, changesSinceYesterday, healthOf, intimacyOf, moodOf } from './figures.ts'
import { expensesOf, latestTransactions } from './finances.ts'

test('a missing level reads as medium in words and as 0 in the rings', () => {
  expect(moodOf({})).toEqual({ face: '😐', text: '一般', summary: '50%', percent: 0 })
  expect(healthOf({})).toEqual({ phrase: '身体还行', status: '健康', percent: 0 })
  expect(healthOf({ health: { level: 0.15, trend: 'declining' } }).status).toBe('生病 ↓')
})

// The relationship's affinity is 0 here, so the value comes from the life. Without progress 150 is
// halved to 75 percent; with 0.4 it is 40. A value of 0 ends at 0 percent, whatever the progress
// says.
test.each([
  [150, undefined, { value: 150, percent: 75 }],
  [150, 0.4, { value: 150, percent: 40 }],
  [0, 0.4, { value: 0, percent: 0 }],
])("intimacy falls back to the life's own %s, with progress %s", (value, total_progress, shown) => {
  expect(intimacyOf({ _affinity: { value } }, { affinity: 0, total_progress })).toEqual(shown)
})

// At 15:10 the hours 13 and 17 are both two away, and the earlier entry wins. The last date is a
// Sunday, whose only entry has no time and is taken as the first of the list.
test.each([
  ['2026-01-07T14:20', '13:30'],
  ['2026-01-07T15:10', '13:30'],
  ['2026-01-07T16:00', '17:00'],
  ['2026-01-11T08:00', '周末'],
])('the activity at %s is that of %s', (now, activity) => {
  const weekday = ['08:00', '13:30', '17:00'].map((time) => ({ time, activity: time }))
  expect(
    activityNow({ schedule: { weekday, weekend: [{ time: '', activity: '周末' }] } }, new Date(now)),
  ).toBe(activity)
})

test('yesterday is the last entry of another date, and only the two largest changes are told', () => {
  // The first entry of 03-06 must be skipped, or the overall change would be 50%. The finances
  // move by 3 points and lose to 10 and 5; work is missing on the day before and counts there as
  // 0.5.
  const history = [
    { date: '03-05', level: 0.6, financial: 0.5, social: 0.5, health: 0.5 },
    { date: '03-06', level: 0.1 },
    { date: '03-06', level: 0.6, financial: 0.53, social: 0.4, health: 0.51, work: 0.55 },
  ]
  const told = changesSinceYesterday({ history } as LifeMood).map(({ label, text }) => label + text)
  expect(told).toEqual(['综合↑0%', '社交↓10%', '工作↑5%'])
})

test('achievements without a category count as other, and hidden ones only by number', () => {
  const all = [{ category: 'time', unlocked: true }, {}, { hidden: true }].map(
    (one: Partial<LifeAchievement>) => one as LifeAchievement,
  )
  expect(categoriesOf(all).map(({ label, total }) => label + total)).toEqual([
    '📋 全部3',
    '⏰ 时光1',
    '📌 其他2',
  ])
  // The hidden one is in `lockedCount` but not in `locked`, so 2 locked ones show as one entry and
  // one number.
  expect(wallOf(all, 'other')).toEqual({ unlocked: [], locked: [{}], lockedCount: 2, hiddenCount: 1 })
})

test('expense shares are computed even when all are 0, and no amount has two signs', () => {
  expect(expensesOf({ monthly_expenses: { rent: 1500, 书: 500 } }).entries).toMatchObject([
    { name: '房租', width: '75.00%', share: '75.0%' },
    { name: '书', width: '25.00%' },
  ])
  expect(expensesOf({ monthly_expenses: { rent: 0 } }).entries[0]?.share).toBe('0%')
  // The log may hold an expense as a negative amount; the sign shown comes from the type alone.
  expect(latestTransactions({ log: [{ date: '', type: 'expense', amount: -30, note: '' }] })[0]?.amount).toBe(
    '-30',
  )
})
