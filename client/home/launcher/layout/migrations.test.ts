/*
 * Runs stored layouts through `migrateLayout` and checks the page and cell where single blocks end
 * up. `migrate` fills in the rest of the input, with both one-time steps marked as done unless a
 * test says otherwise. Page 2 has 5 rows here, so 20 cells. Apps that come back take free cells in
 * the order of `launcherApps`, which the expected numbers rely on.
 */
import { expect, test } from 'vitest'
import { launcherApps } from '../../apps/launcherApps.ts'
import { createLauncherStore } from '../launcherStore.ts'
import type { LauncherBlock } from '../records.ts'
import { blocksOn, type Rows } from './grid.ts'
import { type Migration, migrateLayout } from './migrations.ts'

const appKeys = launcherApps.map(({ key }) => key)
const rows: Rows = { rowsFirst: 5, rowsLater: 6 }

const migrate = (blocks: LauncherBlock[], more: Partial<Migration> = {}) =>
  migrateLayout({
    blocks,
    folders: [],
    appKeys,
    rows,
    hasSecondLayout: true,
    hasCompactFirstPage: true,
    ...more,
  })

const app = (appKey: string, page: number, gridIndex?: number): LauncherBlock => ({
  id: `app:${appKey}`,
  type: 'app',
  appKey,
  page,
  gridIndex,
})
const widget = (id: string, page: number, gridIndex?: number, w = 2, h = 2): LauncherBlock => ({
  id,
  type: 'widget',
  widgetKey: 'note',
  page,
  gridIndex,
  w,
  h,
})

const placeOf = (blocks: LauncherBlock[], id: string) => {
  const block = blocks.find((one) => one.id === id)
  return block && [block.page, block.gridIndex]
}

test('a first start places every app', () => {
  const fresh = createLauncherStore().getBlocks()
  const blocks = migrate(fresh, { hasSecondLayout: false, hasCompactFirstPage: false })
  // Each block starts where the one before it ends: `fav` covers 4 × 1 cells, so `agent` starts at
  // 4, and its 4 × 2 cells put `rerev` at 12.
  expect(['fav', 'agent', 'rerev'].map((id) => placeOf(blocks, id))).toEqual([
    [1, 0],
    [1, 4],
    [1, 12],
  ])
  const cells = Object.fromEntries(blocksOn(blocks, 2).map((block) => [block.gridIndex, block.appKey]))
  expect(cells).toEqual({
    0: 'album',
    1: 'listen',
    2: 'plaza',
    3: 'proactive',
    4: 'wallet',
    5: 'components',
    6: 'memory',
    7: 'moments',
    8: 'life',
    9: 'diary_letters',
    10: 'diary',
    12: 'badges',
    13: 'gamecenter',
    14: 'chataccess',
    16: 'blackjack',
    17: 'flip',
    18: 'chatimport',
  })
})

test('what stood in the way of the second layout moves on and stays on the page', () => {
  // The second layout claims 12 for `badges` and 18 for `chatimport`. `album` gives way to 19, the
  // last cell, while the 2 × 2 widget finds no gap left on page 2.
  const blocks = migrate([app('badges', 2, 0), widget('w', 2, 12), app('album', 2, 18)], {
    hasSecondLayout: false,
  })
  expect(placeOf(blocks, 'app:badges')).toEqual([2, 12])
  expect(placeOf(blocks, 'app:chatimport')).toEqual([2, 18])
  expect(placeOf(blocks, 'app:album')).toEqual([2, 19])
  expect(placeOf(blocks, 'w')?.[0]).toBe(3)
})

// Blocks that lost their cell are placed after the returning apps: the import follows twelve of
// them in cells 0 to 11, and the widget from page 1 follows all thirteen.
test.each<[string, LauncherBlock[], string, [number, number] | undefined]>([
  ['a deleted later app comes back', [app('album', 2, 0)], 'app:wallet', [2, 1]],
  ['a deleted early app stays away', [app('album', 2, 0)], 'app:listen', undefined],
  ['the import comes back from another page', [app('chatimport', 3, 5)], 'app:chatimport', [2, 12]],
  ['another app keeps its place', [app('diary', 4, 7)], 'app:diary', [4, 7]],
  ['a widget leaves the first page, which has no grid', [widget('w', 1, 0)], 'w', [2, 13]],
  ['a widget from the gallery gets a place', [widget('w', 3)], 'w', [3, 0]],
  ['one of two blocks in a cell moves on', [widget('v', 3, 4), widget('w', 3, 5)], 'w', [3, 6]],
  ['one that crosses the end of a row moves on', [widget('w', 3, 3)], 'w', [3, 4]],
])('%s', (_name, stored, id, place) => {
  expect(placeOf(migrate(stored), id)).toEqual(place)
})

test('an icon that was stored twice appears once', () => {
  // Blocks are keyed by id, so the later entry's cell replaces the earlier one.
  const blocks = migrate([app('album', 2, 0), widget('w', 3, 0), app('album', 2, 5)])
  expect(blocks.filter(({ id }) => id === 'app:album')).toHaveLength(1)
})

test('an app in a folder is not added again', () => {
  const folders = [{ id: 'folder:1', name: '常用', items: ['wallet', 'life'] }]
  // Without the folder `wallet` would take cell 1; skipping it leaves that cell to `components`.
  const blocks = migrate([app('album', 2, 0)], { folders })
  expect(placeOf(blocks, 'app:wallet')).toBeUndefined()
  expect(placeOf(blocks, 'app:components')).toEqual([2, 1])
})

test('on a full page, apps that come back go to the next one, and a short screen moves nothing', () => {
  // The widgets cover 16 + 4 cells, all 20 of the page.
  const full = [widget('a', 2, 0, 4, 4), widget('b', 2, 16, 4, 1)]
  expect(placeOf(migrate(full), 'app:wallet')).toEqual([3, 0])
  // Icons reach cell 18, beyond the 12 cells of three rows, yet must keep their places.
  const usual = migrate(createLauncherStore().getBlocks(), { hasSecondLayout: false })
  expect(migrate(usual, { rows: { rowsFirst: 3, rowsLater: 3 } })).toEqual(usual)
})
