/*
 * Pins level and overall progress on both sides of a boundary, within a level and beyond the last
 * start.
 */
import { expect, test } from 'vitest'
import { closenessOf } from './closeness.ts'

test.each([
  [0, '陌生', 0],
  [99, '认识', 0.33],
  [100, '熟悉', 0.33],
  [1500, '好友', 0.75],
  [9000, '挚爱', 1],
])('affinity %d is %s', (affinity, level, progress) => {
  expect(closenessOf(affinity)).toMatchObject({ level, total_progress: expect.closeTo(progress) })
})
