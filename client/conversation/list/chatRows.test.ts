/*
 * Checks the time labels and the rows that ChatRows builds, on a clock fixed in the morning of 14
 * May 2026. The helpers turn stamps into entries and rows into short label texts, so a case states
 * just its moments and the dividers expected between them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type ChatTimestamp, chatStamp } from '../../../contract/chat/chat.ts'
import { entryOf } from '../entries.ts'
import { ChatRows, dayLabel, firstDividerLabel } from './chatRows.ts'

beforeEach(() => {
  // Labels depend on the current day, so without a fixed clock the expected words would be wrong
  // tomorrow.
  vi.useFakeTimers({ now: new Date(2026, 4, 14, 9, 30) }) // A Thursday
})
afterEach(() => {
  vi.useRealTimers()
})

const at = (day: number, hour: number, minute: number) => chatStamp(new Date(2026, 4, day, hour, minute))
const entries = (stamps: (ChatTimestamp | undefined)[]) =>
  stamps.map((ts) => entryOf({ role: 'user', content: '', ts }))
const labelsOf = (stamps: (ChatTimestamp | undefined)[]) =>
  new ChatRows().of(entries(stamps)).map(({ divider }) => divider && `${divider.type} ${divider.label}`)

test.each([
  [at(14, 8, 5), '今天', '08:05'],
  [at(13, 23, 59), '昨天', '昨天 23:59'],
  [at(9, 12, 0), '星期六', '星期六 12:00'],
  [at(1, 8, 5), '5月1日', '5月1日 08:05'],
  ['20251231_080500_000000', '2025年12月31日', '2025年12月31日 08:05'],
  ['soon', '', ''],
  [undefined, '', ''],
])('%s is labelled in everyday words', (ts, day, first) => {
  expect(dayLabel(ts)).toBe(day)
  expect(firstDividerLabel(ts)).toBe(first)
})

test('a divider appears after five minutes, counted from the previous divider', () => {
  // 08:06 is two minutes after the message above it but six after the divider at 08:00, so it gets
  // one. 08:10 is four minutes after that divider and gets none, nor does a message without a
  // time.
  expect(labelsOf([at(14, 8, 0), at(14, 8, 4), at(14, 8, 6), at(14, 8, 10), undefined])).toEqual([
    'time 08:00',
    undefined,
    'time 08:06',
    undefined,
    undefined,
  ])
})

test('a new day gets a divider with its name', () => {
  // Three minutes apart is too little for a time divider; the change of date alone brings this
  // one.
  expect(labelsOf([at(12, 23, 58), at(13, 0, 1)])).toEqual(['time 星期二 23:58', 'date 昨天 00:01'])
})

test('stamps of both forms are compared by their moment', () => {
  const numbers = [3, 6].map((minute) => new Date(2026, 4, 14, 8, minute).getTime())
  expect(labelsOf([at(14, 8, 0), ...numbers])).toEqual(['time 08:00', undefined, 'time 08:06'])
})

test('rows have distinct keys, and existing ones are kept when others are added before or after', () => {
  const rows = new ChatRows()
  const list = entries([at(14, 8, 0), at(14, 8, 0), undefined])
  const before = rows.of(list)
  // Equal stamps are told apart by a running number, and a message without a stamp is keyed by its
  // place.
  expect(before.map(({ key }) => key)).toEqual([`${at(14, 8, 0)}#1`, `${at(14, 8, 0)}#2`, 'i2#1'])
  const [older] = entries([at(13, 8, 0)])
  const [newer] = entries([at(14, 9, 0)])
  if (!older || !newer) throw new Error('No entries')
  expect(rows.of([...list, newer]).slice(0, 3)).toEqual(before)
  // An older message in front forces a rebuild. Stamped keys come out the same, but the one made
  // from a place moves from i2 to i3.
  expect(rows.of([older, ...list]).map(({ key }) => key)).toEqual([
    `${at(13, 8, 0)}#1`,
    `${at(14, 8, 0)}#1`,
    `${at(14, 8, 0)}#2`,
    'i3#1',
  ])
})
