import { computed, type InjectionKey, ref, shallowRef } from 'vue'
import { injected } from '../../kit/injected.ts'
import { clamp } from '../../kit/numbers.ts'
import type { Drag, Scene } from './drag/drag.ts'
import type { Layout } from './layout/folders.ts'
import { measureGrid, pagesInUse, type Rows } from './layout/grid.ts'
import { loadLayout, saveFolders, saveLayout } from './layout/layoutStorage.ts'
import type { LauncherBlock } from './records.ts'

/** The home pages as the user arranged them, and the one that is shown. Every change is stored at once. */
export function useLauncher() {
  const rows = shallowRef<Rows>({ rowsFirst: 5, rowsLater: 6 })
  const layout = shallowRef<Layout>(loadLayout(rows.value))
  /** Side of a cell in pixels, 0 until it is measured. */
  const cell = ref(0)
  const page = ref(1)
  const drag = shallowRef<Drag>()
  const openFolder = ref('')

  // A page emptied by the lifted block stays until the drop, so that the user can turn back to it
  const pagesAtLift = computed(() => drag.value?.pages)
  const pages = computed(() =>
    [...new Set([...pagesInUse(layout.value.blocks), ...(pagesAtLift.value ?? [])])].sort((a, b) => a - b),
  )
  /** The parts of the drag that the screen renders. They change rarely, while the drag changes on every move. */
  const held = {
    isDragging: computed(() => drag.value !== undefined),
    id: computed(() => drag.value?.id),
    isOverDelete: computed(() => drag.value?.isOverDelete ?? false),
    emptyCell: computed(() => drag.value?.emptyCell),
  }
  const pageIndex = computed(() =>
    Math.max(
      0,
      pages.value.findLastIndex((one) => one <= page.value),
    ),
  )

  function change(next: Layout) {
    const { blocks, folders } = layout.value
    if (next.folders !== folders) saveFolders(next.folders)
    if (next.blocks !== blocks) saveLayout(next.blocks)
    layout.value = next
  }

  const reload = () => {
    layout.value = loadLayout(rows.value)
  }

  /** For other screens. The layout is read anew first, since they may have written it themselves. */
  function changeBlocks(edit: (blocks: LauncherBlock[], rows: Rows) => LauncherBlock[]) {
    reload()
    change({ ...layout.value, blocks: edit(layout.value.blocks, rows.value) })
    if (!drag.value) return
    // Each step of the drag begins with the layout at its lift
    const { before } = drag.value
    drag.value = { ...drag.value, before: { ...before, blocks: edit(before.blocks, rows.value) } }
  }

  const scene = (): Scene => ({
    layout: layout.value,
    page: pages.value[pageIndex.value] ?? 1,
    drag: drag.value,
  })
  const show = (next: Scene) => {
    change(next.layout)
    page.value = next.page
    drag.value = next.drag
  }
  const turnTo = (index: number) => {
    if (drag.value) return // During a drag only the drag itself may turn the page
    page.value = pages.value[clamp(index, 0, pages.value.length - 1)] ?? 1
  }

  /** Takes the inner size of the first grid page. */
  function takeSize(width: number, height: number) {
    const measure = measureGrid(width, height)
    if (!measure) return undefined
    cell.value = measure.cell
    const { rowsFirst, rowsLater } = measure.rows
    if (rowsFirst !== rows.value.rowsFirst || rowsLater !== rows.value.rowsLater) rows.value = measure.rows
    return measure
  }

  return {
    rows,
    cell,
    layout,
    drag,
    held,
    openFolder,
    pages,
    pageIndex,
    change,
    changeBlocks,
    reload,
    scene,
    show,
    turnTo,
    takeSize,
  }
}

export type Launcher = ReturnType<typeof useLauncher>

export const launcherKey: InjectionKey<Launcher> = Symbol('launcher')

export const injectLauncher = (): Launcher => injected(launcherKey)
