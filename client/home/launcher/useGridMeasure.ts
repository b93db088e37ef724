import { onMounted, onScopeDispose, ref } from 'vue'
import { FIRST_GRID_PAGE } from './layout/grid.ts'
import type { Launcher } from './useLauncher.ts'

const RESIZE_MS = 150
const SHOWN_MS = 60

/** Fits the cells and rows of the grid to the screen, and again when that changes. */
export function useGridMeasure({ takeSize }: Launcher, screen: () => HTMLElement | null) {
  /** The cell size relative to the size that the icons are designed for. */
  const scale = ref('1')
  let timer: ReturnType<typeof setTimeout>

  function measure() {
    const grid = screen()?.querySelector<HTMLElement>(`[data-grid="${FIRST_GRID_PAGE}"]`)
    const container = grid?.parentElement
    if (!grid || !container) return
    const size = takeSize(grid.clientWidth, container.clientHeight)
    if (size) scale.value = size.scale.toFixed(3)
  }
  const measureSoon = (ms = SHOWN_MS) => {
    clearTimeout(timer)
    timer = setTimeout(measure, ms)
  }
  const onResize = () => measureSoon(RESIZE_MS)

  window.addEventListener('resize', onResize)
  onMounted(measure)
  onScopeDispose(() => {
    clearTimeout(timer)
    window.removeEventListener('resize', onResize)
  })
  return { scale, measureSoon }
}
