/*
 * Checks on a full storage which refused writes the user hears of.
 */
import { expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fillStorage } from '../../testing/fullStorage.ts'
import { tellOfLostChanges } from './lostChanges.ts'
import { toasts } from './notices.ts'

test('a full device says once that a change is lost, and nothing about caches and counters', async () => {
  tellOfLostChanges()
  fillStorage()
  deviceStorage.setJson('zq_credits_cache', {})
  deviceStorage.setText('rerev_2048_best', '7')
  // The handler imports before it decides, so the absence of a toast means something only after
  // this.
  await vi.dynamicImportSettled()
  expect(toasts.value).toEqual([])
  deviceStorage.setText('rerev_note_v1', '买牛奶')
  deviceStorage.setJson('zq_remarks', { a: '小满' })
  await vi.dynamicImportSettled()
  // Two refused changes give one toast, because the same text already stands.
  expect(toasts.value.map(({ text }) => text)).toEqual(['本机存储空间不足，刚才的更改没有保存'])
})
