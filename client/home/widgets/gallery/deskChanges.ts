import { recordOf } from '../../../../contract/fields.ts'
import { deviceStorage } from '../../../kit/storage.ts'
import { getLauncherState, LAUNCHER_KEY, resetLauncher, setBlocks } from '../../launcher/launcherStore.ts'
import { FIRST_GRID_PAGE, type Size } from '../../launcher/layout/grid.ts'
import { CLOCK_STYLE_KEY } from '../clockStyle.ts'
import { deskWidgetDefaults } from '../deskWidgets.ts'
import { PHOTO_PREFIX } from '../photoKey.ts'

const SIZES_KEY = 'rerev_widget_sizes'

export const readStoredSizes = () => recordOf(deviceStorage.json(SIZES_KEY))

const cells = (count: unknown) => (typeof count === 'number' && count >= 1 ? Math.floor(count) : 2)

export function usualSize(kind: string, storedSizes: Record<string, unknown>): Size {
  const { w, h } = recordOf(storedSizes[kind] ?? deskWidgetDefaults[kind])
  return { w: cells(w), h: cells(h) }
}

/** The block gets its cell when the home screen next loads the layout. */
export function placeWidget(kind: string, page: number, { w, h }: Size) {
  const id = `widget:${kind}:${Date.now().toString(36)}${Math.random().toString(36).slice(2, 5).padEnd(3, '0')}`
  // The first page draws no grid
  const gridPage = Math.max(FIRST_GRID_PAGE, page)
  setBlocks([...getLauncherState().blocks, { id, type: 'widget', page: gridPage, widgetKey: kind, w, h }])
}

export const deskPhotos = () => deviceStorage.keys().filter((key) => key.startsWith(PHOTO_PREFIX))

/** Notes, counts and dates stay. Photos go, since they belong to blocks. */
export function resetDesk() {
  for (const key of [LAUNCHER_KEY, 'rerev_home_block_order_v1', SIZES_KEY, CLOCK_STYLE_KEY, ...deskPhotos()])
    deviceStorage.remove(key)
  resetLauncher()
}
