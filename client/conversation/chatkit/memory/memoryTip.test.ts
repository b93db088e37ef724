/*
 * Drives the shared tip state by counting messages until the threshold is met, then dismisses the
 * tip.
 */
import { afterEach, expect, test } from 'vitest'
import {
  countMemoryTip,
  dismissMemoryTip,
  isMemoryTipDone,
  memoryTipAgentName,
  memoryTipCount,
  memoryTipVisible,
} from './memoryTip.ts'

afterEach(() => {
  memoryTipVisible.value = false
})

const write = (times: number, key = 'a1') => {
  for (let time = 0; time < times; time++) countMemoryTip(key, '小满')
}

// Counters are kept per key: 7 and 7 messages bring nothing, and the eighth for `a1` does. After
// the dismissal `countMemoryTip` returns before it counts, so 9 messages for `a3` change nothing.
test('the eighth message with one character brings the tip, once in the whole app', () => {
  write(7)
  write(7, 'a2')
  expect(memoryTipVisible.value).toBe(false)
  write(1)
  expect([memoryTipVisible.value, memoryTipCount.value, memoryTipAgentName.value]).toEqual([true, 8, '小满'])
  dismissMemoryTip()
  expect(isMemoryTipDone()).toBe(true)
  write(9, 'a3')
  expect(memoryTipVisible.value).toBe(false)
})
