import { onMounted, onScopeDispose, watch } from 'vue'
import { setRootVariable } from '../../kit/rootVariable.ts'
import { watchLook } from '../../shell/theme/useNightLook.ts'
import { tintOf } from './tint.ts'

/** The page's colour may still be changing when it appears, so it is read several times. */
const ATTEMPTS_MS = [0, 120, 400, 1000]
const parts = ['bg', 'ink', 'soft', 'status'] as const

/** Hands the colour of the content area to the shell's top bar and to the phone's status bar. */
export function useTopBarTint(content: () => HTMLElement | null, backgroundKey: () => string) {
  function attempt() {
    const area = content()
    if (!area?.isConnected) return
    const { backgroundImage, backgroundColor } = getComputedStyle(area)
    const tint = tintOf(backgroundImage && backgroundImage !== 'none' ? backgroundImage : backgroundColor)
    for (const part of parts) if (tint[part]) setRootVariable(`--life-topbar-${part}`, tint[part])
    try {
      window.__syncTopbarStatusBar?.()
    } catch {
      // The status bar keeps its colour
    }
  }

  function start() {
    for (const ms of ATTEMPTS_MS) setTimeout(attempt, ms)
  }

  function clear() {
    for (const part of parts) setRootVariable(`--life-topbar-${part}`, undefined)
  }

  watch([backgroundKey, content], start, { immediate: true })
  watchLook(() => {
    clear()
    start()
  })
  onMounted(() => {
    setRootVariable('--active-page-bg', matchMedia('(prefers-color-scheme: dark)').matches ? '#000' : '#fff')
    start()
  })
  onScopeDispose(() => {
    setRootVariable('--active-page-bg', undefined)
    clear()
  })
}
