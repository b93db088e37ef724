import { onScopeDispose } from 'vue'
import { useRouter } from 'vue-router'
import { showToast } from '../shell/notices/notices.ts'
import type { Plaza } from './usePlaza.ts'

const SECOND_PRESS_MS = 1800

/** Takes the phone's back key while the page is open, and gives the step of the page's own back button. */
export function usePlazaBack({ layers, view }: Plaza) {
  const router = useRouter()
  let warnedAt = Number.NEGATIVE_INFINITY

  function stepBackInside(): boolean {
    if (layers.closeOne()) return true
    if (!view.isSingle.value) return false
    view.showGrid()
    return true
  }

  function closeOne(): boolean {
    if (stepBackInside()) return true
    if (Date.now() - warnedAt < SECOND_PRESS_MS) return false
    warnedAt = Date.now()
    showToast('再按一次返回退出vu', 'info')
    return true
  }

  window.__plazaCloseOne = closeOne
  onScopeDispose(() => {
    if (window.__plazaCloseOne === closeOne) delete window.__plazaCloseOne
  })

  return () => {
    if (stepBackInside()) return
    // The history's length also counts pages from before the application
    if (router.options.history.state.back) router.back()
    else void router.push('/')
  }
}
