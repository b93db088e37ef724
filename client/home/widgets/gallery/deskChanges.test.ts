import { expect, test } from 'vitest'
import { deviceStorage } from '../../../kit/storage.ts'
import { getBlocks, setBlocks } from '../../launcher/launcherStore.ts'
import { ownValueKey } from '../ownValueKey.ts'
import { photoKey } from '../photoKey.ts'
import { placeWidget, resetDesk } from './deskChanges.ts'

test('the texts of removed notes wait for the next ones, also of several', () => {
  const add = () => {
    const known = getBlocks().map(({ id }) => id)
    placeWidget('note', 1, { w: 2, h: 2 })
    const id = getBlocks().find((block) => !known.includes(block.id))?.id ?? ''
    return ownValueKey('rerev_note_v1', id)
  }
  setBlocks([])
  for (const text of ['买橘子', '还书', '浇花']) deviceStorage.setText(add(), text)
  resetDesk()
  expect(deviceStorage.text('rerev_note_v1')).toBe('浇花')
  deviceStorage.setText('rerev_note_v1', '在组件页写的')
  const texts = Array.from({ length: 4 }, () => deviceStorage.text(add()))
  expect(texts[0]).toBe('在组件页写的')
  expect(new Set(texts.slice(1))).toEqual(new Set(['买橘子', '浇花', '还书']))
})

test('a photo is kept as long as its block, and the reset spares the note', () => {
  setBlocks([])
  placeWidget('photo', 1, { w: 2, h: 2 })
  placeWidget('photo', 3, { w: 2, h: 2 })
  expect(getBlocks().map(({ page }) => page)).toEqual([2, 3])
  const keys = [...getBlocks().map(({ id }) => photoKey(id)), photoKey('long gone'), 'rerev_note_v1'] as const
  for (const key of keys) deviceStorage.setText(key, 'kept')
  const areKept = () => keys.map((key) => deviceStorage.text(key) === 'kept')

  setBlocks(getBlocks().slice(1))
  expect(areKept()).toEqual([false, true, true, true])
  resetDesk()
  expect(areKept()).toEqual([false, false, false, true])
})
