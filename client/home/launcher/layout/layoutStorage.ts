import { type DeviceKey, deviceStorage } from '../../../kit/storage.ts'
import { holdsDefault, markAsDefault } from '../../../kit/storedDefaults.ts'
import { launcherApps } from '../../apps/launcherApps.ts'
import { getLauncherState, LAUNCHER_KEY, setBlocks, setFolders } from '../launcherStore.ts'
import { blocksOf, type LauncherBlock } from '../records.ts'
import { completeFolders, type Layout } from './folders.ts'
import type { Rows } from './grid.ts'
import { defaultLayout, migrateLayout } from './migrations.ts'

const MIRROR = 'rerev_home_block_order_v1'
const SECOND_LAYOUT = 'rerev_page2_b_layout_v2'
const COMPACT_FIRST_PAGE = 'rerev_home_compact_v1'

/** The stored form: members in a fixed order, empty ones left out. */
function recordOf(block: LauncherBlock) {
  const { id, page, type, appKey, gridIndex, widgetKey, w, h, route, label, icon, bg, _quickKey } = block
  const folder = type === 'folder' ? { name: block.name, folderItems: block.folderItems } : {}
  const members = { widgetKey, w, h, route, label, icon, bg, _quickKey }
  const filled = Object.fromEntries(Object.entries(members).filter(([, value]) => value))
  return { id, page, type, appKey: appKey || undefined, gridIndex, ...filled, ...folder } as LauncherBlock
}

/** Saves the blocks, plus a separate copy that is used if the launcher record turns out damaged. */
export function saveLayout(blocks: LauncherBlock[]) {
  const records = blocks.map(recordOf)
  setBlocks(records)
  deviceStorage.setJson(MIRROR, records)
}

export const saveFolders = (folders: Layout['folders']) =>
  setFolders(folders.map(({ id, name, items }) => ({ id, name, items })))

/** True when a one-time step has already run, and marks it as run. Without storage it counts as run. */
const isDone = (flag: DeviceKey) =>
  deviceStorage.text(flag) !== undefined || !deviceStorage.setText(flag, '1')

/** Loads the stored layout and migrates it; any changes are saved at once. */
export function loadLayout(rows: Rows): Layout {
  const isUnarranged = holdsDefault(LAUNCHER_KEY)
  const { blocks, folders: records } = getLauncherState()
  const stored = blocks.length > 0 ? blocks : blocksOf(deviceStorage.json(MIRROR))
  const folders = completeFolders(stored, records)
  const appKeys = launcherApps.map(({ key }) => key)
  if (stored.length === 0) return { blocks: defaultLayout(appKeys), folders }

  const migrated = migrateLayout({
    blocks: stored,
    folders,
    appKeys,
    rows,
    hasSecondLayout: isDone(SECOND_LAYOUT),
    hasCompactFirstPage: isDone(COMPACT_FIRST_PAGE),
  })
  if (JSON.stringify(migrated.map(recordOf)) !== JSON.stringify(stored)) saveLayout(migrated)
  if (isUnarranged) markAsDefault(LAUNCHER_KEY)
  return { blocks: migrated, folders }
}
