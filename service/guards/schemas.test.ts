/*
 * Checks that newestLines keeps an unbroken run of the latest lines, and that exactly 300,000
 * characters still fit.
 */
import { expect, test } from 'vitest'
import { newestLines } from './schemas.ts'

// In the last case the older 200,000 overflows, so the 1 before it goes too, though it would fit.
test.each([
  { lengths: [], kept: [] },
  { lengths: [100_000, 200_000], kept: [100_000, 200_000] },
  { lengths: [1, 100_000, 200_000], kept: [100_000, 200_000] },
  { lengths: [1, 200_000, 200_000, 2], kept: [200_000, 2] },
])('of lines as long as $lengths a history keeps $kept, without a gap', ({ lengths, kept }) => {
  expect(newestLines(lengths, (length) => '字'.repeat(length))).toEqual(kept)
})
