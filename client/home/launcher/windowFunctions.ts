import { setBlocks } from './launcherStore.ts'
import {
  addDesktopWidget,
  addGameIcon,
  type GameEntry,
  restoreDefaultIcons,
  type WidgetWish,
} from './layout/additions.ts'
import { blocksOf, type LauncherBlock } from './records.ts'
import type { Launcher } from './useLauncher.ts'

/** `page` is where the widget went. */
export type Placed = { ok: true; page?: LauncherBlock['page'] } | { ok: false; full?: true }

declare global {
  interface Window {
    /** The phone application passes the blocks arranged on its native home screen, as JSON text. */
    __saveLauncherBlocks?: (text: string) => void
    __addGameIcon?: (game?: GameEntry) => void
    __removeGameIcon?: (gameId: string | number) => void
    __addDesktopWidget?: (wish?: WidgetWish) => Placed
    /** Answers how many icons came back. */
    __restoreDefaultIcons?: () => number
  }
}

/**
 * Window functions by which other screens and the native side change the home layout. They stay installed while another
 * screen is shown.
 */
export function publishLauncherFunctions({ layout, changeBlocks }: Launcher) {
  window.__saveLauncherBlocks = (text) => {
    const blocks = readBlocks(text)
    if (blocks) setBlocks(blocks)
  }
  window.__addGameIcon = (game) => changeBlocks((blocks, rows) => addGameIcon(blocks, game, rows))
  window.__removeGameIcon = (gameId) => {
    const id = `game:${gameId}`
    changeBlocks((blocks) =>
      blocks.some((block) => block.id === id) ? blocks.filter((block) => block.id !== id) : blocks,
    )
  }
  window.__addDesktopWidget = (wish) => {
    if (!wish) return { ok: false }
    let placed: Placed = { ok: false, full: true }
    changeBlocks((blocks, rows) => {
      const added = addDesktopWidget(blocks, wish, rows, Date.now())
      if (added) placed = { ok: true, page: added.at(-1)?.page }
      return added ?? blocks
    })
    return placed
  }
  window.__restoreDefaultIcons = () => {
    let before = 0
    changeBlocks((blocks, rows) => {
      before = blocks.length
      const restored = restoreDefaultIcons(blocks, rows)
      return restored.length > before ? restored : blocks
    })
    return layout.value.blocks.length - before
  }
}

/** Undefined unless it is a list of blocks, so that bad input can't replace the user's layout. */
export function readBlocks(text: string) {
  try {
    const parsed: unknown = JSON.parse(text)
    const blocks = blocksOf(parsed)
    const isWhole =
      Array.isArray(parsed) && parsed.every((entry) => entry?.type) && blocks.length === parsed.length
    return isWhole ? blocks : undefined
  } catch {
    return undefined
  }
}
