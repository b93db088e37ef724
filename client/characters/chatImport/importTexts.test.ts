/*
 * Checks which conversations are chosen in advance, by their dates and their number.
 */
import { expect, test } from 'vitest'
import { preselectRecent } from './importTexts.ts'

test.each([
  ['the recent and future ones', ['2026-01-01', '2026-03-01', undefined, '2027-01-01'], [1, 3]],
  ['all when none is recent', ['2020-01-01', 'unknown'], [0, 1]],
  ['at most 200', Array.from({ length: 250 }, () => '2026-03-01'), [...Array(200).keys()]],
])('preselected are %s', (_case, dates, expected) => {
  const conversations = dates.map((created_at, idx) => ({
    idx,
    title: '',
    source: '',
    message_count: 1,
    created_at,
  }))
  // On 2026-03-05 the first date is 63 days old and falls out, while 2026-03-01 is 4 days old and
  // stays.
  expect(preselectRecent(conversations, Date.parse('2026-03-05'))).toEqual(expected)
})
