/*
 * Tests dragging without a screen: a block is lifted, and events with made-up times are fed to
 * `stepDrag`, each step starting from the scene that the last one returned. The first group checks
 * single rules on a small layout, such as displacing blocks, turning pages and making folders. The
 * last test drags at random through random layouts and looks for faults after every step. Its
 * numbers come from a seed, so a reported failure can be played again.
 */
import { describe, expect, test } from 'vitest'
import { launcherApps } from '../../apps/launcherApps.ts'
import type { Layout } from '../layout/folders.ts'
import {
  cellsAt,
  columnOf,
  pageSlots,
  pagesInUse,
  type Rows,
  rowOf,
  rowsOn,
  settleBlocks,
  sizeOf,
} from '../layout/grid.ts'
import { itemKey, type LauncherBlock } from '../records.ts'
import { type Drag, type DragEvent, type Geometry, lift, type Point, type Scene, stepDrag } from './drag.ts'

const CELL = 80
const rows: Rows = { rowsFirst: 5, rowsLater: 6 }
/**
 * Four columns of 80 with gaps of 8 take 344, so the grid reaches from 10 to 354 between the sides
 * at 0 and 364.
 */
const geometry: Geometry = {
  grid: { left: 10, top: 100 },
  cell: CELL,
  sides: { left: 0, right: 364 },
  deleteStrip: { left: 0, top: 0, right: 364, bottom: 60 },
}

const app = (appKey: string, gridIndex: number, page = 2): LauncherBlock => ({
  id: `app:${appKey}`,
  type: 'app',
  appKey,
  page,
  gridIndex,
})
const widget = (id: string, gridIndex: number, w: number, h: number, page = 2): LauncherBlock => ({
  id,
  type: 'widget',
  widgetKey: 'note',
  page,
  gridIndex,
  w,
  h,
})

/**
 * Cell 7 is column 3 of row 1, so its centre is x = 10 + 3 × 88 + 40 = 314 and y = 100 + 88 + 40 =
 * 228.
 */
const centreOf = (cell: number): Point => ({
  x: geometry.grid.left + columnOf(cell) * (CELL + 8) + CELL / 2,
  y: geometry.grid.top + rowOf(cell) * (CELL + 8) + CELL / 2,
})

/** Lifts the block, then plays the steps; each is where the finger goes and how long it takes. */
function play(layout: Layout, id: string, steps: [DragEvent, number][]) {
  const block = layout.blocks.find((one) => one.id === id)
  if (!block) throw new Error(`no ${id}`)
  let now = 1000
  let scene: Scene = lift({ layout, page: Number(block.page) }, { id }, centreOf(block.gridIndex ?? 0), now)
  for (const [event, ms] of steps) {
    // Time is counted here and not read from a clock, so a rest lasts exactly as long as the step
    // says.
    now += ms
    scene = stepDrag(scene, event, geometry, rows, now)
  }
  return scene
}

/**
 * In these pairs the number is the time that passes before the event.
 */
const move = (cell: number): [DragEvent, number] => [{ kind: 'move', at: centreOf(cell) }, 150]
const drop = (cell: number): [DragEvent, number] => [{ kind: 'drop', at: centreOf(cell) }, 16]
/**
 * x = 350 is still within the last column, which spans 274 to 354, but only 14 away from the right
 * side.
 */
const atEdge = (ms: number): [DragEvent, number] => [{ kind: 'move', at: { x: 350, y: 300 } }, ms]
const tick = (ms: number): [DragEvent, number] => [{ kind: 'tick' }, ms]

const placesOf = ({ blocks }: Layout) =>
  Object.fromEntries(blocks.map((block) => [block.id.replace('app:', ''), [block.page, block.gridIndex]]))

describe('a lifted block', () => {
  // The widget covers cells 8, 9, 12 and 13. The app on page 3 gives the drags a second page to
  // turn to.
  const layout: Layout = {
    blocks: [app('album', 0), app('listen', 1), app('plaza', 5), widget('w', 8, 2, 2), app('life', 0, 3)],
    folders: [],
  }

  test('goes to the empty cell where it is dropped', () => {
    const { layout: after, drag } = play(layout, 'app:album', [move(7), drop(7)])
    expect(placesOf(after)).toMatchObject({ album: [2, 7], listen: [2, 1], plaza: [2, 5] })
    expect(drag).toBeUndefined()
  })

  test('displaces the blocks under a held widget, and restores those it has only passed over', () => {
    const over = play(layout, 'w', [move(1)])
    // The held widget now takes cells 0, 1, 4 and 5, so the apps from 0, 1 and 5 each move two
    // columns to the right.
    expect(placesOf(over.layout)).toMatchObject({ w: [2, 0], album: [2, 2], listen: [2, 3], plaza: [2, 7] })
    const away = play(layout, 'w', [move(1), move(14), drop(14)])
    expect(placesOf(away.layout)).toMatchObject({ w: [2, 14], album: [2, 0], listen: [2, 1], plaza: [2, 5] })
  })

  test('turns the page at an edge, one page in 350 ms, and never beyond the last or the first grid page', () => {
    // 100 ms at the edge are too short to turn the page, 120 are enough.
    expect(play(layout, 'app:album', [atEdge(16), tick(100)]).page).toBe(2)
    expect(play(layout, 'app:album', [atEdge(16), tick(120)])).toMatchObject({ page: 3 })
    const back: [DragEvent, number] = [{ kind: 'move', at: { x: 12, y: 300 } }, 16]
    // The left edge is held for 200 ms, but only 216 have passed since the last turn, so the 350
    // ms between turns aren't over.
    expect(play(layout, 'app:listen', [atEdge(16), tick(120), back, tick(200)]).page).toBe(3)
    // The 400 ms more at the right edge turn nothing, as page 3 is the last.
    const after = [atEdge(16), tick(120), tick(400), back]
    expect(play(layout, 'app:listen', [...after, tick(100)]).page).toBe(3)
    // 130 ms at the left edge lead back to page 2, and the long waits after that don't go beyond
    // it.
    expect(play(layout, 'app:listen', [...after, tick(130), tick(400), tick(400)]).page).toBe(2)
  })

  test('makes a folder with the app it rests on, itself first, and joins a folder it is dropped on', () => {
    // No drop is needed: after resting on the other app for 500 ms, the folder is already in the
    // layout.
    const rested = play(layout, 'app:album', [move(1), tick(400), tick(100)])
    const [folder] = rested.layout.folders
    expect(folder).toMatchObject({ name: '文件夹', items: [{ appKey: 'album' }, { appKey: 'listen' }] })
    expect(rested.layout.blocks[1]).toMatchObject({ id: folder?.id, type: 'folder', page: 2, gridIndex: 1 })

    const joined = play(rested.layout, 'app:plaza', [drop(1)])
    expect(joined.outcome).toBe('joined')
    expect(joined.layout.folders[0]?.items.map(itemKey)).toEqual(['album', 'listen', 'plaza'])
    expect(joined.layout.blocks.some(({ id }) => id === 'app:plaza')).toBe(false)
  })

  test('makes no folder with an app that has scrolled under the delete strip', () => {
    // With the grid's top at 0, the point (140, 30) lies over the app in cell 1 and over the
    // strip, which ends at 60. The strip must win, even after a rest of 700 ms.
    const scrolled = { ...geometry, grid: { left: 10, top: 0 } }
    const lifted = lift({ layout, page: 2 }, { id: 'app:plaza' }, { x: 140, y: 130 }, 0)
    const over = stepDrag(lifted, { kind: 'move', at: { x: 140, y: 30 } }, scrolled, rows, 200)
    const rested = stepDrag(over, { kind: 'tick' }, scrolled, rows, 900)
    expect(rested).toMatchObject({ layout: { folders: [] }, drag: { isOverDelete: true } })
  })

  test('asks over the delete strip and stays where it was until the answer', () => {
    // The move has already displaced apps, yet the scene must come back with the layout from
    // before the lift, since the answer may be no.
    const scene = play(layout, 'w', [move(1), [{ kind: 'drop', at: { x: 100, y: 30 } }, 16]])
    expect(scene).toMatchObject({ outcome: 'delete', layout })
  })
})

/** Small numbers that look random and are the same at every run. */
function chance(seed: number) {
  let state = seed
  const next = () => {
    // The product stays below 2^53, so the arithmetic is exact. Seed 1 gives 1015568748 /
    // 4294967296 ≈ 0.236, and `below(4)` makes 0 of it.
    state = (state * 1664525 + 1013904223) % 4294967296
    return state / 4294967296
  }
  return { next, below: (most: number) => Math.floor(next() * most) }
}

function randomLayout({ below }: ReturnType<typeof chance>, room: Rows): Layout {
  const keys = launcherApps.map(({ key }) => key)
  // `splice` takes the keys out of the list, so an app in a folder isn't put on a page as well.
  // Empty folders are left out.
  const inFolders = [keys.splice(0, below(4)), keys.splice(0, below(3))].filter((items) => items.length)
  const page = () => 2 + below(3)
  // About one block in four gets no cell, so that blocks without a place are covered too.
  const cell = () => (below(4) ? below(24) : undefined)
  const folders = inFolders.map((items, at) => ({ id: `folder:${at}`, name: '文件夹', items }))
  const blocks: LauncherBlock[] = [
    ...keys.map((key): LauncherBlock => ({ ...app(key, 0, page()), gridIndex: cell() })),
    ...Array.from({ length: below(7) }, (_, at) => ({
      ...widget(`widget:${at}`, 0, 1 + below(4), 1 + below(4), page()),
      gridIndex: cell(),
    })),
    ...folders.map(({ id }): LauncherBlock => ({ id, type: 'folder', page: page(), gridIndex: cell() })),
  ]
  // Random places can overlap or cross a row end, so they are settled before a drag starts.
  return { blocks: settleBlocks(blocks, room), folders }
}

/** Everything in the layout: each app once, whether on a page or in a folder, and each widget. */
const belongings = ({ blocks, folders }: Layout) =>
  [
    ...blocks.flatMap((block) => (block.type === 'folder' ? [] : block.appKey || block.id)),
    ...folders.flatMap((folder) => folder.items.map(itemKey)),
  ].sort()

/** The layout's faults that a user would notice. */
function faultsOf(layout: Layout, room: Rows): string[] {
  const faults: string[] = []
  const ids = layout.blocks.map(({ id }) => id)
  const folderIds = layout.blocks.filter(({ type }) => type === 'folder').map(({ id }) => id)
  if (new Set(ids).size < ids.length) faults.push('a block is there twice')
  if (layout.folders.length !== folderIds.length || !layout.folders.every(({ id }) => folderIds.includes(id)))
    faults.push('folders and their blocks differ')
  const drawn = new Set<string>()
  // The first page is skipped, so a block that is found only there is reported as out of reach.
  for (const page of pagesInUse(layout.blocks).slice(1)) {
    const taken = new Set<number>()
    for (const { block } of pageSlots(layout.blocks, page, room)) {
      if (!block) continue
      const size = sizeOf(block)
      drawn.add(block.id)
      // A widget 2 wide in column 3 would end at 5, past the four columns.
      if (columnOf(block.gridIndex) + size.w > 4) faults.push(`${block.id} crosses a row end`)
      for (const cell of cellsAt(block.gridIndex, size)) {
        if (taken.has(cell)) faults.push(`${block.id} lies over another`)
        taken.add(cell)
      }
    }
  }
  for (const id of ids) if (!drawn.has(id)) faults.push(`${id} is out of reach`)
  return faults
}

test('whatever is dragged wherever, nothing is lost, doubled, covered or out of reach', () => {
  const complaints: string[] = []
  // Ends after the first seed with a complaint, which keeps the report short.
  for (let seed = 1; seed <= 400 && !complaints.length; seed++) {
    const random = chance(seed)
    const { below, next } = random
    const first = 3 + below(4)
    const room = { rowsFirst: first, rowsLater: first + below(3) }
    let layout = randomLayout(random, room)
    const owned = belongings(layout)
    let now = 1000
    for (let turn = 0; turn < 4; turn++) {
      const page = 2 + below(3)
      // The most rows that a page may have during this turn: those of the longest page before it,
      // but at least 4, the height of the tallest random widget.
      const longest = Math.max(
        ...pagesInUse(layout.blocks).map((one) => rowsOn(layout.blocks, one, room)),
        room.rowsLater,
        4,
      )
      const folder = layout.folders[below(3)]
      const item = folder?.items[0]
      const block = layout.blocks.filter((one) => one.page === page)[below(12)]
      const held: Pick<Drag, 'id' | 'carried'> | undefined =
        folder && item && below(3) === 0
          ? { carried: { folderId: folder.id, item } }
          : block && { id: block.id }
      // The random picks can point past the end of either list; a turn without anything to hold is
      // skipped.
      if (!held) continue
      const somewhere = () => ({ x: next() * 364, y: 60 + next() * 700 })
      let scene: Scene = lift({ layout, page }, held, somewhere(), now)
      // Step 0 is a drop, so the drag ends there unless it ended sooner.
      for (let step = below(12); step >= 0 && scene.drag; step--) {
        now += below(400)
        const kind = step === 0 ? 'drop' : below(3) ? 'move' : 'tick'
        const event: DragEvent = kind === 'tick' ? { kind } : { kind, at: somewhere() }
        scene = stepDrag(scene, event, geometry, room, now)
        const faults = faultsOf(scene.layout, room)
        // Both lists are sorted, so an app that moves between a page and a folder doesn't count as
        // a change.
        if (belongings(scene.layout).join() !== owned.join()) faults.push('something is lost or doubled')
        if (pagesInUse(scene.layout.blocks).some((one) => rowsOn(scene.layout.blocks, one, room) > longest))
          faults.push('a page has grown')
        complaints.push(...faults.map((fault) => `seed ${seed}, turn ${turn}: ${fault}`))
      }
      // The next turn starts from this result, so faults that take several drags to build up show
      // as well.
      layout = scene.layout
    }
  }
  expect(complaints).toEqual([])
})
