import { onScopeDispose } from 'vue'
import { closeTopLayer } from '../../kit/ui/layers/layers.ts'
import type { Launcher } from './useLauncher.ts'

declare global {
  interface Window {
    __switchHomePage?: (index: number) => void
  }
}

/** Lets the host page turn the home pages, and the back key leave them one by one. */
export function usePageFunctions({ pageIndex, turnTo }: Launcher) {
  window.__switchHomePage = turnTo
  window.__homeBackOne = () => {
    if (closeTopLayer()) return true
    const isFront = pageIndex.value === 0
    turnTo(0)
    return !isFront
  }
  onScopeDispose(() => {
    delete window.__homeBackOne
  })
}
