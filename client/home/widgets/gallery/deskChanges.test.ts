/*
 * Runs placing, removing and resetting against the real store and storage, and checks which texts
 * survive.
 */
import { expect, test } from 'vitest'
import { deviceStorage } from '../../../kit/storage.ts'
import { getBlocks, setBlocks } from '../../launcher/launcherStore.ts'
import { photoKey } from '../photoKey.ts'
import { placeWidget, resetDesk } from './deskChanges.ts'

test('a photo is kept as long as its block, and the reset spares the note', () => {
  setBlocks([])
  placeWidget('photo', 1, { w: 2, h: 2 })
  placeWidget('photo', 3, { w: 2, h: 2 })
  // The widget meant for page 1 lands on 2, the first page with a grid.
  expect(getBlocks().map(({ page }) => page)).toEqual([2, 3])
  const keys = [...getBlocks().map(({ id }) => photoKey(id)), photoKey('long gone'), 'rerev_note_v1'] as const
  for (const key of keys) deviceStorage.setText(key, 'kept')
  const areKept = () => keys.map((key) => deviceStorage.text(key) === 'kept')

  // Dropping the first block removes its photo alone; the photo without a block stays until the
  // reset.
  setBlocks(getBlocks().slice(1))
  expect(areKept()).toEqual([false, true, true, true])
  resetDesk()
  expect(areKept()).toEqual([false, false, false, true])
})
