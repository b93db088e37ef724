// Follows lives that the service is still generating. The polls outlive the page, so they are kept here.
import { onScopeDispose, shallowReactive } from 'vue'
import { deviceStorage } from '../../kit/storage.ts'
import { sleep } from '../../kit/time.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { userStore } from '../../shell/stores/userStore.ts'
import { lifeClient } from '../lifeClient.ts'

const POLL_MS = 5000

const polled = shallowReactive(new Set<string>())
const listeners = new Set<(id: string) => void>()
const flagOf = (id: string) => `life_generating_${id}` as const

export const isGenerating = (id: string) => polled.has(id)
export const wasGenerating = (id: string) => deviceStorage.text(flagOf(id)) === '1'
export const forgetGeneration = (id: string) => deviceStorage.remove(flagOf(id))

export function onGenerationEnd(listener: (id: string) => void) {
  listeners.add(listener)
  onScopeDispose(() => listeners.delete(listener))
}

/** Polls until the generation has ended, or until the user who started it has logged out. */
export async function followGeneration(id: string) {
  if (polled.has(id)) return
  polled.add(id)
  deviceStorage.setText(flagOf(id), '1')
  const { username } = userStore
  while (username === userStore.username) {
    const state = await lifeClient.life(id).catch(() => undefined)
    if (state?.kind === 'life' || state?.kind === 'none') {
      forgetGeneration(id)
      for (const listener of listeners) listener(id)
      if (state.kind === 'life') showToast('生活已生成完成', 'success')
      break
    }
    await sleep(POLL_MS)
  }
  polled.delete(id)
}
