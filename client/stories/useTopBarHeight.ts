import { nextTick, onMounted, onScopeDispose } from 'vue'
import { setRootVariable } from '../kit/rootVariable.ts'
import { useTimeout } from '../kit/useTimeout.ts'

/** The bar has its final height once the page transition is over. */
const SETTLED_MS = 260

/** Keeps the height of the shell's top bar in a style variable of the document. */
export function useTopBarHeight(variable: string) {
  const measureAgain = useTimeout()

  function syncTopbarHeight() {
    const height = Math.round(document.querySelector('.page-topbar')?.getBoundingClientRect().height ?? 0)
    if (height > 0) setRootVariable(variable, `${height}px`)
  }

  onMounted(() => {
    void nextTick(syncTopbarHeight)
    measureAgain.start(SETTLED_MS, syncTopbarHeight)
    window.addEventListener('resize', syncTopbarHeight)
  })
  onScopeDispose(() => window.removeEventListener('resize', syncTopbarHeight))
}
