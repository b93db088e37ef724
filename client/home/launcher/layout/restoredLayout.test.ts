/*
 * Plays a backup import against the stored home layout, to show when it may be overwritten.
 */
import { expect, test } from 'vitest'
import { importLocalSettings } from '../../../shell/backup/snapshot.ts'
import { LAUNCHER_KEY } from '../launcherStore.ts'
import { loadLayout, saveLayout } from './layoutStorage.ts'

test('a restored layout replaces the one that a new phone stored by itself, but none that the user arranged', () => {
  const rows = { rowsFirst: 5, rowsLater: 6 }
  const restore = () => importLocalSettings({ [LAUNCHER_KEY]: '{"blocks":[]}' })
  const { blocks } = loadLayout(rows)
  expect(localStorage.getItem(LAUNCHER_KEY)).not.toBeNull()
  expect(restore()).toBe(1)

  // Only the order changes, yet this already counts as the user's arrangement, and loading again
  // must not undo that.
  saveLayout(blocks.toReversed())
  loadLayout(rows)
  expect(restore()).toBe(0)
})
