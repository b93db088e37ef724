import { ref } from 'vue'
import type { Router } from 'vue-router'
import { deviceStorage } from '../../../kit/storage.ts'

const DONE = 'rerev_mem_tip_done'

/** The tip on longer memory: one for all chats, shown until the user closes or follows it, then never again. */
export const memoryTipVisible = ref(false)
export const memoryTipCount = ref(0)
export const memoryTipAgentName = ref('')

export const isMemoryTipDone = () => deviceStorage.text(DONE) === '1'

/** Counts one message with a character; the one that reaches the threshold brings the tip. */
export function countMemoryTip(key: string, name: string, threshold = 8) {
  if (isMemoryTipDone()) return
  const counter = `rerev_mem_tip_cnt_${key || 'default'}` as const
  const count = (Number(deviceStorage.text(counter)) || 0) + 1
  deviceStorage.setText(counter, String(count))
  memoryTipCount.value = count
  if (count < threshold || memoryTipVisible.value) return
  memoryTipAgentName.value = name || key
  memoryTipVisible.value = true
}

export function dismissMemoryTip() {
  memoryTipVisible.value = false
  deviceStorage.setText(DONE, '1')
}

export async function goToMemorySettings(router: Router) {
  dismissMemoryTip()
  try {
    await router.push({ path: '/settings', query: { anchor: 'memory2' } })
  } catch {
    location.hash = '#/settings?anchor=memory2'
  }
}
