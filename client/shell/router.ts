import { createRouter, createWebHashHistory, type RouteLocationNormalized } from 'vue-router'
import { recordOf } from '../../contract/fields.ts'
import { failedLoads } from '../kit/failedLoads.ts'
import { deviceStorage, tabStorage } from '../kit/storage.ts'
import { mayLeave } from '../kit/unsaved.ts'
import { blockedRoutes } from './config.ts'
import { showToast } from './notices/notices.ts'
import { routes } from './routes.ts'

export const CREATE_BACK_KEY = 'mi-rel-create-back'

export const router = createRouter({ history: createWebHashHistory(), routes, sensitive: true })

const isBlocked = (path: string) =>
  blockedRoutes.some((blocked) => path === blocked || path.startsWith(`${blocked}/`))

const isCreateScreen = ({ path, query }: RouteLocationNormalized) =>
  path === '/create' || (path === '/agent' && query.tab === 'create')

const account = () => deviceStorage.text('zq_current_uid')

router.beforeEach(async (to, from) => {
  if (isBlocked(to.path)) return '/'
  // Addresses name characters: the Back button opens no screen of who was logged in before
  const opener = recordOf(history.state).account
  if (opener && opener !== account() && to.path !== '/') return { path: '/', replace: true }
  if (to.path !== from.path && !(await mayLeave())) {
    // After the browser's Back button the address has changed already
    return location.hash === `#${to.fullPath}` ? from.fullPath : false
  }
  if (isCreateScreen(to) && !isCreateScreen(from) && from.fullPath !== to.fullPath)
    tabStorage.setText(CREATE_BACK_KEY, from.fullPath)
})

router.afterEach((to, from, failure) => {
  if (!failure) history.replaceState({ ...history.state, account: account() }, '')
  if (!failure && from.matched.length > 0 && to.path !== from.path) failedLoads.clear()
})

// The user stays on the current page and needs to know that the tap failed
router.onError((failure) => {
  console.error(failure)
  showToast('页面加载失败，请稍后重试', 'error')
})

/** Where a create screen leads back to: the path from which the user came into it. */
export function createBackTarget(fallback = '/'): string {
  const stored = tabStorage.text(CREATE_BACK_KEY)
  if (!stored?.startsWith('/') || stored === '/create' || stored.startsWith('/create?')) return fallback
  if (!stored.startsWith('/agent')) return stored
  const tab = new URLSearchParams(stored.split('?')[1]).get('tab')
  if (!tab) return '/agent?tab=list'
  return tab === 'create' ? fallback : stored
}
