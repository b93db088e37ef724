import { textOf } from '../../../../contract/fields.ts'
import { escapeMarkup } from '../../../kit/addresses.ts'
import { launcherApps } from '../../apps/launcherApps.ts'
import { widgetKindOf } from '../../widgets/wallWidgets.ts'
import { isPlainBackground } from '../looks.ts'
import type { LauncherBlock } from '../records.ts'
import { FIRST_GRID_PAGE, findFreeRun, placeBlockFrom, type Rows, type Size } from './grid.ts'

const SINGLE: Size = { w: 1, h: 1 }
const GAME_BACKGROUND = 'linear-gradient(135deg, #C9A8F5, #8E5FD9)'

/** A game as the game centre knows it; its texts come from a list outside. */
export type GameEntry = Partial<Record<'id' | 'name' | 'emoji' | 'bg', unknown>>

export function addGameIcon(
  blocks: LauncherBlock[],
  game: GameEntry | undefined,
  rows: Rows,
): LauncherBlock[] {
  const gameId = textOf(game?.id) || (typeof game?.id === 'number' ? String(game.id) : '')
  const id = `game:${gameId}`
  if (!game || !gameId || blocks.some((block) => block.id === id)) return blocks
  const glyph = escapeMarkup(textOf(game.emoji) || '🎮')
  return [
    ...blocks,
    {
      id,
      type: 'app',
      appKey: id,
      route: `/game/${encodeURIComponent(gameId)}`,
      label: textOf(game.name) || '游戏',
      icon: `<span style="display:block;text-align:center;font-size:24px;line-height:1">${glyph}</span>`,
      bg: isPlainBackground(game.bg) ? game.bg : GAME_BACKGROUND,
      ...placeBlockFrom(blocks, SINGLE, FIRST_GRID_PAGE, 0, rows),
    },
  ]
}

const sizes: Record<string, Size> = {
  '2×2': { w: 2, h: 2 },
  '2×3': { w: 2, h: 3 },
  '2×4': { w: 2, h: 4 },
  '3×3': { w: 3, h: 3 },
  '4×2': { w: 4, h: 2 },
  '4×3': { w: 4, h: 3 },
}

export interface WidgetWish {
  /** Columns × rows, such as "2×3". */
  size?: unknown
  page?: unknown
  /** As the catalogue shows it. */
  name?: unknown
}

/** Undefined when the wished page has no room. The first page has no grid: a widget meant for it goes where room is. */
export function addDesktopWidget(
  blocks: LauncherBlock[],
  wish: WidgetWish,
  rows: Rows,
  now: number,
): LauncherBlock[] | undefined {
  const size = sizes[textOf(wish.size)] ?? { w: 2, h: 2 }
  const page = Number.parseInt(String(wish.page), 10) || 0
  const name = textOf(wish.name)
  const kind = widgetKindOf(name)
  const place =
    page < FIRST_GRID_PAGE
      ? placeBlockFrom(blocks, size, FIRST_GRID_PAGE, 0, rows)
      : { page, gridIndex: findFreeRun(blocks, page, size, 0, rows) }
  if (place.gridIndex === undefined) return undefined
  const id = `widget:${kind}_${now}`
  return [...blocks, { id, type: 'widget', widgetKey: kind, label: name || kind, ...size, ...place }]
}

/** Restores the built-in apps that have no icon on the pages, including those that are only inside a folder. */
export function restoreDefaultIcons(blocks: LauncherBlock[], rows: Rows): LauncherBlock[] {
  let restored = blocks
  for (const { key } of launcherApps) {
    const id = `app:${key}`
    if (blocks.some((block) => block.id === id)) continue
    const place = placeBlockFrom(restored, SINGLE, FIRST_GRID_PAGE, 0, rows)
    restored = [...restored, { id, type: 'app', appKey: key, ...SINGLE, ...place }]
  }
  return restored
}
