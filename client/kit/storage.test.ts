/*
 * Checks that stamped values are read back by age and shape, and that a storage whose opener
 * throws gives empty results instead of errors.
 */
import { expect, test, vi } from 'vitest'
import { GuardedStorage } from './storage.ts'

const storage = new GuardedStorage(() => localStorage)

test('a stamped value is found until it is too old', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  storage.setStamped('k', '张三')
  vi.setSystemTime(1_000_500)
  // The value is 1,000,500 − 1,000,000 = 500 ms old, so a limit of 500 still admits it and 499
  // doesn't.
  expect(storage.stamped('k', 500)).toEqual({ data: '张三', ts: 1_000_000 })
  expect(storage.stamped('k', 499)).toBeUndefined()
  vi.useRealTimers()
})

test.each(['', 'null', '7', '{"ts":5}', '{broken'])('%j is no stamped value', (stored) => {
  storage.setText('k', stored)
  expect(storage.stamped('k')).toBeUndefined()
})

test('an unavailable storage reads as empty', () => {
  const closed = new GuardedStorage(() => {
    throw new DOMException('denied', 'SecurityError')
  })
  expect(closed.text('k')).toBeUndefined()
  expect(closed.setJson('k', 1)).toBe(false)
  expect(closed.keys()).toEqual([])
  expect(() => closed.remove('k')).not.toThrow()
})
