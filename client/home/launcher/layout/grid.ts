import { clamp } from '../../../kit/numbers.ts'
import { deskWidgetDefaults } from '../../widgets/deskWidgets.ts'
import type { LauncherBlock } from '../records.ts'

export const COLUMNS = 4
export const FIRST_GRID_PAGE = 2

/** How many rows a page has room for: the first grid page has a title above its grid, later ones don't. */
export interface Rows {
  rowsFirst: number
  rowsLater: number
}

export interface Size {
  w: number
  h: number
}

export interface Place {
  page: number
  gridIndex: number
}

export type PlacedBlock = LauncherBlock & Place

export const columnOf = (cell: number) => cell % COLUMNS
export const rowOf = (cell: number) => Math.floor(cell / COLUMNS)

export function sizeOf({ type, widgetKey = '', w, h }: LauncherBlock): Size {
  if (type === 'fav') return { w: COLUMNS, h: 1 }
  if (type === 'agent' || type === 'rerev') return { w: COLUMNS, h: h ?? 2 }
  if (type !== 'widget') return { w: 1, h: 1 }
  const usual = deskWidgetDefaults[widgetKey]
  return { w: w ?? usual?.w ?? 1, h: h ?? usual?.h ?? 1 }
}

export function cellsAt(cell: number, { w, h }: Size): number[] {
  return Array.from({ length: w * h }, (_, i) => cell + Math.floor(i / w) * COLUMNS + (i % w))
}

/** The blocks that lie on a page, in list order. */
export const blocksOn = (blocks: LauncherBlock[], page: number) =>
  blocks.filter((block): block is PlacedBlock => block.page === page && block.gridIndex !== undefined)

const isCovering = (block: PlacedBlock, cell: number) =>
  cellsAt(block.gridIndex, sizeOf(block)).includes(cell)

export const blockAtCell = (blocks: LauncherBlock[], page: number, cell: number) =>
  blocksOn(blocks, page).find((block) => isCovering(block, cell))

export const coveredCells = (blocks: LauncherBlock[], page: number) =>
  new Set(blocksOn(blocks, page).flatMap((block) => cellsAt(block.gridIndex, sizeOf(block))))

/**
 * A page's row count: as many as fit, or more if its blocks reach further. On a short screen the page then scrolls, and
 * the layout is unchanged.
 */
export function rowsOn(blocks: LauncherBlock[], page: number, rows: Rows): number {
  const ends = blocksOn(blocks, page).map((block) => rowOf(block.gridIndex) + sizeOf(block).h)
  return Math.max(page > FIRST_GRID_PAGE ? rows.rowsLater : rows.rowsFirst, ...ends)
}

/** The first position at or after `from` where nothing is taken. */
export function findFreeCell(capacity: number, { w, h }: Size, taken: Set<number>, from = 0) {
  for (let cell = from; cell < capacity; cell++) {
    if (columnOf(cell) + w > COLUMNS) continue
    if (cellsAt(cell, { w, h }).every((covered) => covered < capacity && !taken.has(covered))) return cell
  }
  return undefined
}

export const findFreeRun = (blocks: LauncherBlock[], page: number, size: Size, from: number, rows: Rows) =>
  findFreeCell(COLUMNS * rowsOn(blocks, page, rows), size, coveredCells(blocks, page), from)

/**
 * The first free position from a cell on, on this page or a later one. A block taller than any page gets a page to
 * itself.
 */
export function placeBlockFrom(
  blocks: LauncherBlock[],
  size: Size,
  page: number,
  cell: number,
  rows: Rows,
): Place {
  const from = size.w > 1 ? cell - columnOf(cell) : cell
  const gridIndex = findFreeRun(blocks, page, size, from, rows)
  if (gridIndex !== undefined) return { page, gridIndex }
  if (from === 0 && blocksOn(blocks, page).length === 0) return { page, gridIndex: 0 }
  return placeBlockFrom(blocks, size, page + 1, 0, rows)
}

/** As `placeBlockFrom`, but looks at the whole page before it goes on to the next. */
function placeBlockNear(blocks: LauncherBlock[], size: Size, { page, gridIndex }: Place, rows: Rows): Place {
  const cell = findFreeRun(blocks, page, size, gridIndex, rows)
  return cell === undefined ? placeBlockFrom(blocks, size, page, 0, rows) : { page, gridIndex: cell }
}

const withPlaces = (blocks: LauncherBlock[], places: Map<string, Place>) =>
  blocks.map((block) => {
    const place = places.get(block.id)
    const stays = !place || (place.page === block.page && place.gridIndex === block.gridIndex)
    return stays ? block : { ...block, ...place }
  })

/** Snaps a wide block to the left or right side, and keeps every block above the lower edge. */
function snap(cell: number, { w, h }: Size, room: number): number {
  const right = COLUMNS - w
  const column = w === 1 ? columnOf(cell) : Math.abs(columnOf(cell) - right) < columnOf(cell) ? right : 0
  return Math.max(0, Math.min(rowOf(cell), room - h)) * COLUMNS + column
}

/**
 * Puts a block on a cell and shifts the following blocks by its width. Blocks that would then overlap or overflow a row
 * take the next free place, on a later page if necessary.
 */
export function placeBlockAt(
  blocks: LauncherBlock[],
  id: string,
  cell: number,
  page: number,
  rows: Rows,
): LauncherBlock[] {
  const held = blocks.find((block) => block.id === id)
  if (!held || cell < 0) return blocks
  const size = sizeOf(held)
  const room = rowsOn(blocks, page, rows)
  const capacity = room * COLUMNS
  let target = snap(cell, size, room)

  const there = blockAtCell(blocks, page, target)
  if (size.w === 1 && there && there !== held && sizeOf(there).w > 1) {
    const free = findFreeRun(blocks, page, size, 0, rows)
    if (free === undefined && held.page === page) return blocks
    target = free ?? target
  }

  const places = new Map<string, Place>([[id, { page, gridIndex: target }]])
  const others = blocksOn(blocks, page).filter((block) => block !== held)
  const wanted = new Set(cellsAt(target, size))
  const isInTheWay = (block: PlacedBlock) =>
    cellsAt(block.gridIndex, sizeOf(block)).some((one) => wanted.has(one))
  if (!others.some(isInTheWay)) return withPlaces(blocks, places)

  const settled: LauncherBlock[] = [{ ...held, page, gridIndex: target }]
  const moving: PlacedBlock[] = []
  for (const block of others) {
    if (block.gridIndex >= target) moving.push({ ...block, gridIndex: block.gridIndex + size.w })
    else (isInTheWay(block) ? moving : settled).push(block)
  }
  moving.sort((a, b) => a.gridIndex - b.gridIndex)
  const leaving: { size: Size; id: string; from: number }[] = []
  for (const block of moving) {
    const free = findFreeCell(capacity, sizeOf(block), coveredCells(settled, page), block.gridIndex)
    if (free === undefined) {
      leaving.push({ size: sizeOf(block), id: block.id, from: Math.max(0, block.gridIndex - capacity) })
    } else {
      settled.push({ ...block, gridIndex: free })
      places.set(block.id, { page, gridIndex: free })
    }
  }
  let result = withPlaces(blocks, places)
  for (const { id: gone, size: its, from } of leaving.reverse()) {
    const place = placeBlockFrom(result, its, page + 1, from, rows)
    result = withPlaces(result, new Map([[gone, place]]))
  }
  return result
}

/** Moves a block to the first free place of another page, or of the next page with room. */
export function moveBlockToPage(blocks: LauncherBlock[], id: string, page: number, rows: Rows) {
  const held = blocks.find((block) => block.id === id)
  if (!held || held.page === page) return blocks
  const others = blocks.filter((block) => block !== held)
  return [...others, { ...held, ...placeBlockFrom(others, sizeOf(held), page, 0, rows) }]
}

/**
 * Gives a free place to every grid block that needs one: new blocks, and those that overlap or overflow a row in a
 * damaged or imported layout. The `firm` blocks get to keep their places first.
 */
export function settleBlocks(
  blocks: LauncherBlock[],
  rows: Rows,
  firm: { has: (id: string) => boolean } = new Set<string>(),
): LauncherBlock[] {
  const onGrid = blocks.filter((block) => typeof block.page === 'number' && block.page >= FIRST_GRID_PAGE)
  const settled: LauncherBlock[] = []
  const homeless: LauncherBlock[] = []
  const places = new Map<string, Place>()
  const inOrder = onGrid
    .map((block, at) => ({ block, at, cell: block.gridIndex ?? Infinity, rank: firm.has(block.id) ? 0 : 1 }))
    .sort((a, b) => a.rank - b.rank || a.cell - b.cell || b.at - a.at)
  for (const { block } of inOrder) {
    const { page, gridIndex } = block
    const size = sizeOf(block)
    const taken = coveredCells(settled, Number(page))
    const isSound =
      gridIndex !== undefined &&
      columnOf(gridIndex) + size.w <= COLUMNS &&
      !cellsAt(gridIndex, size).some((cell) => taken.has(cell))
    ;(isSound ? settled : homeless).push(block)
  }
  for (const block of onGrid.filter((one) => homeless.includes(one))) {
    const near = { page: Number(block.page), gridIndex: block.gridIndex ?? 0 }
    const place = placeBlockNear(settled, sizeOf(block), near, rows)
    places.set(block.id, place)
    settled.push({ ...block, ...place })
  }
  return withPlaces(blocks, places)
}

/** The fixed first page, the first grid page and every page that a block stands on. */
export function pagesInUse(blocks: LauncherBlock[]): number[] {
  const pages = blocks.flatMap(({ page }) => (typeof page === 'number' && page >= 1 ? page : []))
  return [...new Set([1, FIRST_GRID_PAGE, ...pages])].sort((a, b) => a - b)
}

export interface Slot extends Size {
  cell: number
  /** None: an empty cell. */
  block?: PlacedBlock
}

/** What the screen draws on a grid page, cell by cell. */
export function pageSlots(blocks: LauncherBlock[], page: number, rows: Rows): Slot[] {
  const starts = new Map(blocksOn(blocks, page).map((block) => [block.gridIndex, block]))
  const covered = coveredCells([...starts.values()], page)
  return Array.from({ length: COLUMNS * rowsOn(blocks, page, rows) }, (_, cell) => cell).flatMap(
    (cell): Slot[] => {
      const block = starts.get(cell)
      if (block) return [{ cell, ...sizeOf(block), block }]
      return covered.has(cell) ? [] : [{ cell, w: 1, h: 1 }]
    },
  )
}

interface GridMeasure {
  rows: Rows
  cell: number
  scale: number
}

export const GAP = 8
/** The title above the grid of the first grid page. */
const TITLE_HEIGHT = 158

/** Cell size and rows for the inner size of the first grid page; undefined while it has none. */
export function measureGrid(width: number, height: number): GridMeasure | undefined {
  const room = height - 20
  if (width <= 0 || height <= 0) return undefined
  const cell = Math.max(48, Math.floor((width - GAP * (COLUMNS - 1)) / COLUMNS))
  const rowsFirst = Math.max(3, Math.floor((room + GAP) / (cell + GAP)))
  const rowsLater = Math.max(rowsFirst, Math.floor((room + TITLE_HEIGHT + GAP) / (cell + GAP)))
  return { rows: { rowsFirst, rowsLater }, cell, scale: clamp(cell / 88, 0.55, 1.2) }
}
