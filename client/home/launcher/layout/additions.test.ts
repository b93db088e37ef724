/*
 * Checks where new widgets, game icons and missing app icons land, and which layout texts are read
 * as blocks. The placement cases first occupy cells of page 2, which has 20 here, so the result
 * follows from what is still free. Added blocks go to the end of a new list, hence the look at the
 * last element.
 */
import { expect, test } from 'vitest'
import { launcherApps } from '../../apps/launcherApps.ts'
import type { LauncherBlock } from '../records.ts'
import { readBlocks } from '../windowFunctions.ts'
import { addDesktopWidget, addGameIcon, restoreDefaultIcons, type WidgetWish } from './additions.ts'
import type { Rows } from './grid.ts'

const rows: Rows = { rowsFirst: 5, rowsLater: 6 }
const widget = (gridIndex: number, w: number, h: number): LauncherBlock => ({
  id: `widget:${gridIndex}`,
  type: 'widget',
  page: 2,
  gridIndex,
  w,
  h,
})

// Cells 0 to 8 are taken, so a 3×3 first fits at 9 and ends at 19. An unknown size falls back to
// 2×2, and a missing page counts as 0, which starts the search on page 2.
test.each<[WidgetWish, object]>([
  [
    { size: '3×3', page: 2, name: '倒数日' },
    { widgetKey: 'count', w: 3, h: 3, page: 2, gridIndex: 9 },
  ],
  [
    { size: '4×2', page: '3', name: '小画家·涂鸦板' },
    { widgetKey: 'paint', page: 3, gridIndex: 0 },
  ],
  [
    { size: '9×9', page: 1, name: '没见过' },
    { widgetKey: 'quote', label: '没见过', w: 2, h: 2, page: 2 },
  ],
  [{}, { widgetKey: 'quote', label: 'quote', page: 2 }],
])('%j from the catalogue', (wish, placed) => {
  const blocks = addDesktopWidget([widget(0, 4, 2), widget(8, 1, 1)], wish, rows, 7)
  expect(blocks?.at(-1)).toMatchObject({ type: 'widget', ...placed })
})

// Four columns wide, it can only start in column 0: 0, 4 and 8 hit taken cells, and 12 would reach
// cell 23.
test('a page without room takes no widget', () => {
  const blocks = [widget(0, 4, 2), widget(8, 1, 1)]
  expect(addDesktopWidget(blocks, { size: '4×3', page: 2 }, rows, 7)).toBeUndefined()
})

test("the catalogue's first choice always finds a page with room", () => {
  const blocks = [widget(0, 4, 2), widget(8, 1, 1)]
  const placed = addDesktopWidget(blocks, { size: '4×3', page: '1' }, rows, 7)
  expect(placed?.at(-1)).toMatchObject({ page: 3, gridIndex: 0 })
})

test('a game comes once, and on a full page goes to the next one', () => {
  const once = addGameIcon([widget(0, 4, 4), widget(16, 4, 1)], { id: 7, name: '蛇' }, rows)
  expect(once.at(-1)).toMatchObject({ id: 'game:7', appKey: 'game:7', label: '蛇', page: 3, gridIndex: 0 })
  // A known id and a game without an id both return the same array, hence `toBe`.
  expect(addGameIcon(once, { id: 7 }, rows)).toBe(once)
  expect(addGameIcon(once, { name: '无名' }, rows)).toBe(once)
})

test('every missing app comes back, each to a place of its own', () => {
  const [first, ...missing] = launcherApps
  const album: LauncherBlock = { id: 'app:album', type: 'app', page: 3, appKey: first?.key, gridIndex: 2 }
  // Page 2 has only cells 16 to 19 left; further icons go to page 3 and skip the album's cell 2.
  const restored = restoreDefaultIcons([album, widget(0, 4, 4)], rows)
  expect(restored.length - 2).toBe(missing.length)
  expect(new Set(restored.map(({ page, gridIndex }) => `${page}/${gridIndex}`)).size).toBe(restored.length)
  expect(restoreDefaultIcons(restored, rows)).toHaveLength(restored.length)
})

// An empty list is a valid layout, but one unusable entry rejects the whole text.
test.each([
  ['[{"id":"app:album","type":"app","page":2}]', 1],
  ['[]', 0],
  ['null', undefined],
  ['{"blocks":[]}', undefined],
  ['[{"id":"app:album"}]', undefined],
  ['[null]', undefined],
  ['not json', undefined],
])('a layout from the native side: %s', (text, count) => {
  expect(readBlocks(text)?.length).toBe(count)
})
