import { expect, test, vi } from 'vitest'
import { deviceStorage, GuardedStorage } from './storage.ts'

test('a stamped value is found until it is too old', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  deviceStorage.setStamped('k', '张三')
  vi.setSystemTime(1_000_500)
  expect(deviceStorage.stamped('k', 500)).toEqual({ data: '张三', ts: 1_000_000 })
  expect(deviceStorage.stamped('k', 499)).toBeUndefined()
  vi.useRealTimers()
})

test.each(['', 'null', '7', '{"ts":5}', '{broken'])('%j is no stamped value', (stored) => {
  deviceStorage.setText('k', stored)
  expect(deviceStorage.stamped('k')).toBeUndefined()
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
