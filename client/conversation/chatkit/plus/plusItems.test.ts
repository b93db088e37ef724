/*
 * Checks page lengths, also for unusable page sizes: 0 and NaN fall back to 8, and -3 is raised to
 * 1.
 */
import { expect, test } from 'vitest'
import { pagesOf } from './plusItems.ts'

test.each([
  [9, 8, [8, 1]],
  [8, undefined, [8]],
  [0, 8, [0]],
  [9, 0, [8, 1]],
  [9, Number.NaN, [8, 1]],
  [2, -3, [1, 1]],
])('%i items at %s a page', (count, perPage, sizes) => {
  const items = Array.from({ length: count }, (_, place) => ({ key: `${place}`, label: '', icon: '' }))
  expect(pagesOf(items, perPage).map((page) => page.length)).toEqual(sizes)
})
