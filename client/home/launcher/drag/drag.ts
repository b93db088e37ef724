import { canMerge, type Layout, mergeIntoFolder, takeOutOfFolder } from '../layout/folders.ts'
import {
  columnOf,
  FIRST_GRID_PAGE,
  GAP,
  moveBlockToPage,
  pageSlots,
  pagesInUse,
  placeBlockAt,
  type Rows,
  rowOf,
  type Slot,
} from '../layout/grid.ts'
import type { FolderItem, LauncherBlock } from '../records.ts'

export interface Point {
  x: number
  y: number
}

interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/** Screen geometry. Measured when a block is lifted and after each page turn, never while it moves. */
export interface Geometry {
  /** Where the grid of the shown page begins. */
  grid: Pick<Box, 'left' | 'top'>
  /** Side of a cell. */
  cell: number
  /** The sides of the page, where it is turned. Those of the grid would lie over its outer icons. */
  sides: Pick<Box, 'left' | 'right'>
  deleteStrip: Box
}

export const PRESS_MS = 350
export const ITEM_PRESS_MS = 500
export const TICK_MS = 100
const PRESS_TRAVEL = 12
const ITEM_PRESS_TRAVEL = 18
const TAKE_OUT_TRAVEL = 12
const EDGE = 48
const EDGE_MS = 120
const TURN_PAUSE_MS = 350
const STILL = 4
const MERGE_MS = 500
const LOOK_MS = 120

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

/** False once the finger has moved far enough to be a scroll or a swipe instead of a long press. */
export const isStillPressing = (start: Point, finger: Point) =>
  Math.abs(finger.x - start.x) <= PRESS_TRAVEL && Math.abs(finger.y - start.y) <= PRESS_TRAVEL

export const isStillPressingItem = (start: Point, finger: Point) =>
  distance(start, finger) <= ITEM_PRESS_TRAVEL

export interface Drag {
  /** The lifted block. None while an app is carried out of a folder. */
  id?: string
  carried?: { folderId: string; item: FolderItem }
  /** The layout at lift. Each trial placement starts from it, so displaced blocks return when the drag moves on. */
  before: Layout
  /** The pages when it was lifted: one that it leaves empty can be turned back to. */
  pages: number[]
  start: Point
  finger: Point
  rest: { at: Point; since: number }
  /** Since when the finger has been in an edge zone: -1 the left one, 1 the right one. */
  edge?: { side: -1 | 1; since: number }
  noTurnBefore: number
  lookedAt: number
  isOverDelete: boolean
  /** The empty cell under the finger. */
  emptyCell?: number
}

/** What is on the screen, before and after a step of the drag. */
export interface Scene {
  layout: Layout
  page: number
  /** None once the drag is over. */
  drag?: Drag
  /** What the screen has to say or ask when the drag is over. */
  outcome?: 'joined' | 'takenOut' | 'delete'
}

export type DragEvent = { kind: 'move' | 'drop'; at: Point } | { kind: 'tick' } | { kind: 'cancel' }

export function lift(
  scene: Scene,
  held: Pick<Drag, 'id' | 'carried'>,
  start: Point,
  now: number,
): Scene & { drag: Drag } {
  const drag: Drag = {
    ...held,
    before: scene.layout,
    pages: pagesInUse(scene.layout.blocks),
    start,
    finger: start,
    rest: { at: start, since: now },
    noTurnBefore: 0,
    lookedAt: 0,
    isOverDelete: false,
  }
  return { layout: scene.layout, page: scene.page, drag }
}

const isInside = ({ left, top, right, bottom }: Box, { x, y }: Point) =>
  x >= left && x < right && y >= top && y < bottom

function boxOf({ grid, cell }: Geometry, slot: Slot): Box {
  const step = cell + GAP
  const left = grid.left + columnOf(slot.cell) * step
  const top = grid.top + rowOf(slot.cell) * step
  return { left, top, right: left + slot.w * step - GAP, bottom: top + slot.h * step - GAP }
}

const centre = ({ left, top, right, bottom }: Box): Point => ({
  x: (left + right) / 2,
  y: (top + bottom) / 2,
})

/** The slot under the finger; outside the cells, the nearest one with `isExact` false. */
function cellUnderFinger(slots: Slot[], geometry: Geometry, finger: Point) {
  const exact = slots.find((slot) => isInside(boxOf(geometry, slot), finger))
  if (exact) return { slot: exact, isExact: true }
  let nearest: Slot | undefined
  let least = Infinity
  for (const slot of slots) {
    const away = distance(centre(boxOf(geometry, slot)), finger)
    if (away >= least) continue
    nearest = slot
    least = away
  }
  return { slot: nearest, isExact: false }
}

/** -1 at the left edge, 1 at the right. A block lifted inside an edge zone must first be moved towards that edge. */
function edgeAt({ sides }: Geometry, { start, edge }: Drag, { x }: Point, now: number): Drag['edge'] {
  const isLeft = x <= sides.left + EDGE && x < start.x - PRESS_TRAVEL
  const isRight = x >= sides.right - EDGE && x > start.x + PRESS_TRAVEL
  if (!isLeft && !isRight) return undefined
  const side = isLeft ? -1 : 1
  return edge?.side === side ? edge : { side, since: now }
}

/** Turns the page when the finger has been at an edge for long enough and a page lies that way. */
function turnPage(scene: Scene, drag: Drag, rows: Rows, now: number): Scene | undefined {
  const { edge, carried } = drag
  if (!edge || now - edge.since < (carried ? 0 : EDGE_MS) || now < drag.noTurnBefore) return undefined
  const pages = [...new Set([...drag.pages, ...pagesInUse(scene.layout.blocks)])].sort((a, b) => a - b)
  const page = pages[pages.indexOf(scene.page) + edge.side]
  if (page === undefined || page < FIRST_GRID_PAGE) return undefined
  const { before, id } = drag
  const blocks = id ? moveBlockToPage(before.blocks, id, page, rows) : before.blocks
  const next = {
    ...drag,
    edge: { ...edge, since: now },
    noTurnBefore: now + TURN_PAUSE_MS,
    emptyCell: undefined,
  }
  return { layout: id ? { ...before, blocks } : scene.layout, page, drag: next }
}

const follow = (drag: Drag, geometry: Geometry, finger: Point, now: number): Drag => ({
  ...drag,
  finger,
  rest: distance(finger, drag.rest.at) > STILL ? { at: finger, since: now } : drag.rest,
  edge: edgeAt(geometry, drag, finger, now),
  isOverDelete: drag.id !== undefined && isInside(geometry.deleteStrip, finger),
})

/** Hit-tests under the finger: other blocks make room for the held one, an empty cell lights up. */
function look(scene: Scene, drag: Drag, geometry: Geometry, rows: Rows, now: number): Scene {
  const { layout, page } = scene
  const { slot, isExact } = cellUnderFinger(pageSlots(layout.blocks, page, rows), geometry, drag.finger)
  const emptyCell = slot && !slot.block ? slot.cell : undefined
  const next = { ...drag, lookedAt: now, emptyCell }
  const held = layout.blocks.find((block) => block.id === drag.id)
  if (!held || !slot || !isExact || drag.isOverDelete) return { layout, page, drag: next }
  const isSingle = held.type === 'app' || held.type === 'folder'
  const staysAway = slot.block ? slot.block === held || canMerge(held, slot.block) : isSingle
  if (staysAway) return { layout, page, drag: next }
  const blocks = placeBlockAt(drag.before.blocks, held.id, slot.cell, page, rows)
  const moved = blocks.find((block) => block.id === held.id)
  const isSame = moved?.page === held.page && moved.gridIndex === held.gridIndex
  return { layout: isSame ? layout : { ...drag.before, blocks }, page, drag: next }
}

function merge(scene: Scene, drag: Drag, target: LauncherBlock, now: number): Scene {
  const layout = mergeIntoFolder(drag.before, drag.id ?? '', target.id, now)
  const isJoined = target.type === 'folder' && layout !== drag.before
  return { layout, page: scene.page, outcome: isJoined ? 'joined' : undefined }
}

/** The app or folder under the finger that the lifted app can merge with, unless the delete strip covers it. */
function partner({ layout, page }: Scene, drag: Drag, geometry: Geometry, rows: Rows) {
  const { slot, isExact } = cellUnderFinger(pageSlots(layout.blocks, page, rows), geometry, drag.finger)
  const held = layout.blocks.find((block) => block.id === drag.id)
  return isExact && !drag.isOverDelete && canMerge(held, slot?.block) ? slot?.block : undefined
}

function drop(scene: Scene, drag: Drag, geometry: Geometry, rows: Rows, now: number): Scene {
  const { layout, page } = scene
  if (drag.isOverDelete) {
    const hasTurned = drag.before.blocks.some((block) => block.id === drag.id && block.page !== page)
    return { layout: hasTurned ? layout : drag.before, page, outcome: 'delete' }
  }
  const target = partner(scene, drag, geometry, rows)
  if (target) return merge(scene, drag, target, now)
  const { slot } = cellUnderFinger(pageSlots(layout.blocks, page, rows), geometry, drag.finger)

  if (drag.carried) {
    const { folderId, item } = drag.carried
    const staysInside = distance(drag.start, drag.finger) < TAKE_OUT_TRAVEL || slot?.block?.id === folderId
    if (staysInside || !slot) return { layout, page }
    const place = { page, gridIndex: slot.cell }
    return { layout: takeOutOfFolder(layout, folderId, item, place, rows), page, outcome: 'takenOut' }
  }

  if (!drag.id || !slot || slot.block?.id === drag.id) return { layout, page }
  const blocks = placeBlockAt(drag.before.blocks, drag.id, slot.cell, page, rows)
  return { layout: { ...drag.before, blocks }, page }
}

/** One step of a drag: what the finger did, or that time passed. `now` is in epoch milliseconds. */
export function stepDrag(scene: Scene, event: DragEvent, geometry: Geometry, rows: Rows, now: number): Scene {
  const { layout, page } = scene
  let { drag } = scene
  if (!drag || event.kind === 'cancel') return { layout, page }
  if (event.kind !== 'tick') drag = follow(drag, geometry, event.at, now)
  if (event.kind === 'drop') return drop(scene, drag, geometry, rows, now)

  const turned = turnPage(scene, drag, rows, now)
  if (turned) return turned
  const hasRested = event.kind === 'tick' && now - drag.rest.since >= MERGE_MS
  const target = hasRested ? partner(scene, drag, geometry, rows) : undefined
  if (target) return merge(scene, drag, target, now)
  // Also for a resting finger: its last moves may have been throttled, or the page scrolled
  return now - drag.lookedAt >= LOOK_MS ? look(scene, drag, geometry, rows, now) : { layout, page, drag }
}
