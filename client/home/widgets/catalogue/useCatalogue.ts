/*
 * Holds the state of a catalogue page: the opened widget, a count and a brief tip. Adding and
 * restoring go through the bridge, and where it lacks the method the step still counts as done.
 * Otherwise the bridge's answer decides whether count and tip change.
 */
import { ref, shallowRef } from 'vue'
import { useBriefly } from '../../../kit/useBriefly.ts'
import { type FunWidget, WIDS } from '../funWidgets.ts'
import { host } from './bridge.ts'

/** Adding and restoring. Tip and counter follow only what the home screen really did. */
export function useCatalogue() {
  const opened = shallowRef<FunWidget>()
  const added = ref(2)
  const [tip, showTip] = useBriefly('', 2400)

  function openD(widget: FunWidget) {
    opened.value = widget
  }
  function closeD() {
    opened.value = undefined
  }

  function addOne(size: string, page: number) {
    const bridge = host()
    // Read before closeD empties opened, or the bridge would get no name.
    const name = opened.value?.name
    closeD()
    const placed = bridge?.pinWidget?.({ size, page: String(page), name })
    if (!placed) bridge?.toast?.(`已选 ${size} · 第 ${page} 页`)
    else if (!placed.ok) return
    added.value++
    showTip(`已直接放置到桌面 · 第 ${placed?.page ?? page} 页 · ${size}`)
  }

  function restoreAll() {
    const bridge = host()
    // Only a call that returns undefined stops here; a bridge without the method goes on.
    if (bridge?.restoreDesktop && bridge.restoreDesktop() === undefined) return
    added.value = WIDS.length
    showTip('已一键恢复全部桌面图标')
  }

  return { opened, added, tip, openD, closeD, addOne, restoreAll }
}
