import { isHiddenApp, itemKey, type LauncherBlock, type LauncherFolder } from '../records.ts'
import {
  coveredCells,
  FIRST_GRID_PAGE,
  findFreeCell,
  type Rows,
  rowsOn,
  settleBlocks,
  sizeOf,
} from './grid.ts'

/** Apps added in later versions are placed for every user; the original apps stay deleted once removed. */
const laterApps = new Set([
  'components',
  'wallet',
  'memory',
  'moments',
  'life',
  'diary_letters',
  'diary',
  'gamecenter',
  'badges',
  'chataccess',
  'chatimport',
  'blackjack',
  'flip',
])

/** Where the second version of the first grid page has these apps. */
const secondLayout: Record<string, number> = {
  badges: 12,
  gamecenter: 13,
  chataccess: 14,
  blackjack: 16,
  flip: 17,
  chatimport: 18,
}

export interface Migration {
  blocks: LauncherBlock[]
  folders: LauncherFolder[]
  /** The keys of the built-in apps, in the order of their table. */
  appKeys: string[]
  rows: Rows
  /** What has run before on this device. */
  hasSecondLayout: boolean
  hasCompactFirstPage: boolean
}

export function defaultLayout(appKeys: string[]): LauncherBlock[] {
  return [
    { id: 'fav', type: 'fav', page: 1, gridIndex: 0, w: 4, h: 1 },
    { id: 'agent', type: 'agent', page: 1, gridIndex: 4, w: 4, h: 2 },
    { id: 'rerev', type: 'rerev', page: 1, w: 4, h: 2 },
    ...appKeys.map(
      (appKey, gridIndex): LauncherBlock => ({
        id: `app:${appKey}`,
        type: 'app',
        page: FIRST_GRID_PAGE,
        appKey,
        gridIndex,
      }),
    ),
  ]
}

/** Built-in blocks are taken from the default layout and keep only their stored place. Duplicates are dropped. */
function keepStored(stored: LauncherBlock[], defaults: LauncherBlock[]) {
  const known = new Map(defaults.map((block) => [block.id, block]))
  const unique = new Map(stored.map((block) => [block.id, block]))
  return [...unique.values()]
    .filter((block) => !isHiddenApp(block.appKey))
    .map((block): LauncherBlock => {
      const usual = known.get(block.id)
      if (!usual) return block
      const { page, gridIndex } = block
      if (block.id === 'app:chatimport')
        return {
          ...usual,
          page: FIRST_GRID_PAGE,
          gridIndex: page === FIRST_GRID_PAGE ? gridIndex : undefined,
        }
      return gridIndex === undefined ? usual : { ...usual, page, gridIndex }
    })
}

function addMissing(kept: LauncherBlock[], defaults: LauncherBlock[], folders: LauncherFolder[], rows: Rows) {
  const present = new Set(kept.map((block) => block.id))
  const inFolders = new Set(folders.flatMap((folder) => folder.items.map(itemKey)))
  const blocks = [...kept]
  for (const usual of defaults) {
    if (present.has(usual.id)) continue
    if (usual.id === 'rerev') blocks.push(usual)
    if (!usual.appKey || !laterApps.has(usual.appKey) || inFolders.has(usual.appKey)) continue
    const capacity = 4 * rowsOn(blocks, FIRST_GRID_PAGE, rows)
    const gridIndex = findFreeCell(capacity, sizeOf(usual), coveredCells(blocks, FIRST_GRID_PAGE))
    blocks.push({ ...usual, gridIndex }) // Without a cell on a full page: it then finds one on a later page
  }
  return blocks
}

/** The cells that the second layout gives, by block id. */
function secondCells(blocks: LauncherBlock[]) {
  return new Map(
    blocks.flatMap(({ id, page, appKey = '' }) => {
      const cell = page === FIRST_GRID_PAGE ? secondLayout[appKey] : undefined
      return cell === undefined ? [] : [[id, cell] as const]
    }),
  )
}

/** The fixed first page draws no grid, so nothing that the user put on a page may lie there. */
const moveOffFirstPage = (block: LauncherBlock): LauncherBlock =>
  block.page === 1 && ['app', 'widget', 'folder'].includes(block.type)
    ? { ...block, page: FIRST_GRID_PAGE, gridIndex: undefined }
    : block

/** Stacks the first page's three blocks: all of them the first time, afterwards only one that has no cell. */
function compactFirstPage(blocks: LauncherBlock[], isDone: boolean) {
  const cells = new Map<string, number>()
  let next = 0
  for (const id of ['fav', 'agent', 'rerev']) {
    const block = blocks.find((one) => one.id === id && one.page === 1)
    if (!block) continue
    const { w, h } = sizeOf(block)
    cells.set(id, next)
    next += w * h
  }
  return blocks.map((block) => {
    const cell = cells.get(block.id)
    return cell === undefined || (isDone && block.gridIndex !== undefined)
      ? block
      : { ...block, gridIndex: cell }
  })
}

/** A stored layout as this version draws it: complete, in its newest form, and every block in a place of its own. */
export function migrateLayout(from: Migration): LauncherBlock[] {
  const defaults = defaultLayout(from.appKeys)
  const kept = keepStored(from.blocks, defaults)
  const complete = addMissing(kept, defaults, from.folders, from.rows).map(moveOffFirstPage)
  const given = from.hasSecondLayout ? new Map<string, number>() : secondCells(complete)
  const arranged = complete.map((block) => ({ ...block, gridIndex: given.get(block.id) ?? block.gridIndex }))
  return compactFirstPage(settleBlocks(arranged, from.rows, given), from.hasCompactFirstPage)
}
