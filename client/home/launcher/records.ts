import { textOf } from '../../../contract/fields.ts'

type BlockType = 'fav' | 'agent' | 'rerev' | 'app' | 'widget' | 'folder'

/** An app in a folder; older records hold its bare key. */
export type FolderItem = string | AppItem

export interface AppItem {
  appKey: string
  /** Empty for built-in apps: the table of apps knows where they lead. */
  route: string
  label: string
  /** Inline markup. It can come from outside, so `StoredIcon` alone draws it. */
  icon: string
  bg: string
}

export interface LauncherBlock {
  /** Unique among the blocks. */
  id: string
  type: BlockType
  /** 1 is the fixed first page, 2 and up are grid pages. */
  page: number | 'hotseat'
  /** The top left cell, row × 4 + column; absent while the block has no place yet. */
  gridIndex?: number
  /** In cells; absent means the usual size of its kind. */
  w?: number
  h?: number
  appKey?: string
  widgetKey?: string
  route?: string
  label?: string
  icon?: string
  bg?: string
  /** Carried along for the phone application. */
  _quickKey?: unknown
  name?: string
  /** What the folder was made with; the live list is its folder record. */
  folderItems?: FolderItem[]
}

export interface LauncherFolder {
  id: string
  name: string
  items: FolderItem[]
}

export interface LauncherState {
  blocks: LauncherBlock[]
  hotseat: LauncherBlock[]
  folders: LauncherFolder[]
}

export const FOLDER_NAME = '文件夹'
export const ITEM_BACKGROUND = 'linear-gradient(135deg,#F7A8B8,#E88A9E)'

/** No page is that long; a cell beyond it is a damaged record. */
const LAST_CELL = 99

const types = new Set<unknown>(['fav', 'agent', 'rerev', 'app', 'widget', 'folder'])
const texts = ['appKey', 'widgetKey', 'route', 'label', 'icon', 'bg', 'name'] as const
const hiddenApps = new Set<unknown>(['story', 'pet'])

export const isHiddenApp = (key: unknown) => hiddenApps.has(key)

export const itemKey = (item: FolderItem) => (typeof item === 'string' ? item : item.appKey)

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isWhole = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most

/** The id begins with the block's type, except for games, which are apps. */
const typeOfId = (id: string) => id.split(':')[0]?.replace('game', 'app')

/** A stored block with only its valid fields; undefined when it has no id. */
function blockOf(stored: unknown): LauncherBlock | undefined {
  if (!isRecord(stored) || typeof stored.id !== 'string' || !stored.id) return
  const block = { ...stored }
  if (!types.has(block.type)) block.type = typeOfId(stored.id)
  if (!types.has(block.type)) return
  for (const member of texts) {
    if (member in block && typeof block[member] !== 'string') delete block[member]
  }
  for (const member of ['w', 'h']) {
    if (member in block && !isWhole(block[member], 1, 4)) delete block[member]
  }
  if ('gridIndex' in block && !isWhole(block.gridIndex, 0, LAST_CELL)) delete block.gridIndex
  if ('folderItems' in block) block.folderItems = itemsOf(block.folderItems)
  if (block.page !== 'hotseat' && !isWhole(block.page, 1, 999)) block.page = 2
  return block as unknown as LauncherBlock
}

export const blocksOf = (stored: unknown): LauncherBlock[] =>
  Array.isArray(stored) ? stored.flatMap((entry) => blockOf(entry) ?? []) : []

function itemsOf(stored: unknown): FolderItem[] {
  if (!Array.isArray(stored)) return []
  return stored.flatMap((item: unknown): FolderItem[] => {
    if (typeof item === 'string') return item ? [item] : []
    if (!isRecord(item) || typeof item.appKey !== 'string' || !item.appKey) return []
    const { appKey, route, label, icon, bg } = item
    return [{ appKey, route: textOf(route), label: textOf(label), icon: textOf(icon), bg: textOf(bg) }]
  })
}

export function foldersOf(stored: unknown): LauncherFolder[] {
  if (!Array.isArray(stored)) return []
  return stored.flatMap((folder: unknown) => {
    if (!isRecord(folder) || typeof folder.id !== 'string') return []
    const items = itemsOf(folder.items).filter((item) => !isHiddenApp(itemKey(item)))
    const name = typeof folder.name === 'string' ? folder.name : FOLDER_NAME
    return items.length ? [{ ...folder, id: folder.id, name, items }] : []
  })
}
