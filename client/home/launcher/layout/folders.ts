import { launcherApp } from '../../apps/launcherApps.ts'
import {
  type AppItem,
  FOLDER_NAME,
  type FolderItem,
  ITEM_BACKGROUND,
  isHiddenApp,
  itemKey,
  type LauncherBlock,
  type LauncherFolder,
} from '../records.ts'
import {
  blockAtCell,
  COLUMNS,
  FIRST_GRID_PAGE,
  type Place,
  placeBlockAt,
  placeBlockFrom,
  type Rows,
  rowsOn,
} from './grid.ts'

/** The user's arrangement: the blocks on the pages, and the contents of the folders. */
export interface Layout {
  blocks: LauncherBlock[]
  folders: LauncherFolder[]
}

const SINGLE = { w: 1, h: 1 }

export const isGame = (key = '') => key.startsWith('game:')

/** Resolves a folder item to its tile data; a bare key is looked up in the table of apps. */
export function resolveItem(item: FolderItem): AppItem {
  if (typeof item !== 'string') return item
  const app = launcherApp(item)
  return { appKey: item, route: '', label: app?.label ?? item, icon: '', bg: app?.bg ?? ITEM_BACKGROUND }
}

function itemOfBlock({ appKey = '', route, label, icon, bg }: LauncherBlock): AppItem {
  const app = launcherApp(appKey)
  return {
    appKey,
    route: route || '',
    label: label || app?.label || appKey,
    icon: icon || '',
    bg: bg || app?.bg || ITEM_BACKGROUND,
  }
}

function blockOfItem(item: FolderItem, place: Place): LauncherBlock {
  const { appKey, route, label, icon, bg } = resolveItem(item)
  const own = route ? { route, label, icon, bg } : {}
  return { id: isGame(appKey) ? appKey : `app:${appKey}`, type: 'app', appKey, ...place, ...own }
}

/** Puts an app back on the grid. A restored icon of the same app moves there instead of standing twice. */
function putBack(blocks: LauncherBlock[], item: FolderItem, place: Place): LauncherBlock[] {
  const block = blockOfItem(item, place)
  return [...blocks.filter((one) => one.id !== block.id), block]
}

const folderRecord = (layout: Layout, id: string) => layout.folders.find((folder) => folder.id === id)

const shownItems = (items: FolderItem[]) => items.filter((item) => !isHiddenApp(itemKey(item)))

/** Creates the missing record for folders that have none, such as those made by the native home screen. */
export function completeFolders(blocks: LauncherBlock[], folders: LauncherFolder[]): LauncherFolder[] {
  const made = blocks
    .filter(({ id, type }) => type === 'folder' && !folders.some((folder) => folder.id === id))
    .map(({ id, name, folderItems = [] }) => ({
      id,
      name: name || FOLDER_NAME,
      items: shownItems(folderItems),
    }))
  return made.length ? [...folders, ...made] : folders
}

export const itemsIn = (folders: LauncherFolder[], { id }: LauncherBlock) =>
  shownItems(folders.find((folder) => folder.id === id)?.items ?? [])

export const folderName = (folders: LauncherFolder[], { id, name }: LauncherBlock) =>
  folders.find((folder) => folder.id === id)?.name || name || FOLDER_NAME

export const canMerge = (dragged?: LauncherBlock, target?: LauncherBlock) =>
  dragged?.type === 'app' && (target?.type === 'app' || target?.type === 'folder') && dragged !== target

/** Puts an app into a folder, or makes one of two apps. */
export function mergeIntoFolder(layout: Layout, draggedId: string, targetId: string, now: number): Layout {
  const dragged = layout.blocks.find((block) => block.id === draggedId)
  const target = layout.blocks.find((block) => block.id === targetId)
  if (!dragged || !target || !canMerge(dragged, target)) return layout
  const added = itemOfBlock(dragged)

  if (target.type === 'folder') {
    if (!folderRecord(layout, targetId)) return layout
    return {
      blocks: layout.blocks.filter((block) => block !== dragged),
      folders: layout.folders.map((folder) => {
        if (folder.id !== targetId) return folder
        const others = folder.items.filter((item) => itemKey(item) !== added.appKey)
        return { ...folder, items: [...others, added] }
      }),
    }
  }

  const id = `folder:${now}`
  const items = [added, itemOfBlock(target)]
  const folder: LauncherBlock = {
    id,
    type: 'folder',
    page: target.page,
    gridIndex: target.gridIndex,
    name: FOLDER_NAME,
    folderItems: items,
  }
  const blocks = layout.blocks.filter((block) => block !== dragged && block !== target)
  blocks.splice(layout.blocks.indexOf(target), 0, folder)
  return {
    blocks,
    folders: [...layout.folders, { id, name: FOLDER_NAME, items: [...items] }],
  }
}

export function renameFolder(layout: Layout, id: string, typed: string): Layout {
  const name = typed.trim() || FOLDER_NAME
  return {
    ...layout,
    folders: layout.folders.map((folder) => (folder.id === id ? { ...folder, name } : folder)),
  }
}

/** Puts everything in a folder back on the grid, from the folder's own cell on, and removes it. */
export function dissolveFolder(layout: Layout, id: string, rows: Rows): Layout {
  const block = layout.blocks.find((one) => one.id === id)
  const record = folderRecord(layout, id)
  if (!block || !record) return layout
  let blocks = layout.blocks.filter((one) => one !== block)
  const start = block.page === 1 ? FIRST_GRID_PAGE : Number(block.page)
  for (const [at, item] of record.items.entries()) {
    let page = start
    let cell = (block.gridIndex ?? 0) + at
    const capacity = () => COLUMNS * rowsOn(blocks, page, rows)
    while (cell >= capacity()) {
      cell -= capacity()
      page++
    }
    while (blockAtCell(blocks, page, cell)) {
      cell++
      if (cell < capacity()) continue
      cell = 0
      page++
    }
    blocks = putBack(blocks, item, { page, gridIndex: cell })
  }
  return { blocks, folders: layout.folders.filter((folder) => folder !== record) }
}

/**
 * Moves an app from a folder to a cell, displacing what is there. A folder with one app left is replaced by that app;
 * an empty one is removed.
 */
export function takeOutOfFolder(
  layout: Layout,
  id: string,
  item: FolderItem,
  place: Place,
  rows: Rows,
): Layout {
  const key = itemKey(item)
  const { id: blockId } = blockOfItem(item, place)
  const unplaced = putBack(layout.blocks, item, { ...place, page: 0 })
  let blocks = placeBlockAt(unplaced, blockId, place.gridIndex, place.page, rows)
  const record = folderRecord(layout, id)
  if (!record) return { ...layout, blocks }

  const items = record.items.filter((one) => itemKey(one) !== key)
  const [last] = items
  if (items.length > 1) {
    return { blocks, folders: layout.folders.map((one) => (one === record ? { ...record, items } : one)) }
  }
  const folder = blocks.find((block) => block.id === id)
  const folders = layout.folders.filter((one) => one !== record)
  if (last !== undefined) {
    const page = folder ? Number(folder.page) : place.page
    blocks = putBack(blocks, last, freePlaceFor(blocks, folder, page, rows))
  }
  return { blocks: blocks.filter((block) => block !== folder), folders }
}

/** The page's first free cell, else the one that the folder leaves. */
function freePlaceFor(blocks: LauncherBlock[], folder: LauncherBlock | undefined, page: number, rows: Rows) {
  const place = placeBlockFrom(blocks, SINGLE, page, 0, rows)
  if (place.page === page || folder?.gridIndex === undefined) return place
  return { page, gridIndex: folder.gridIndex }
}
