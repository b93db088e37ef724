import { onMounted, onScopeDispose, watch } from 'vue'
import { setRootVariable } from '../../kit/rootVariable.ts'
import { callNative } from '../native/nativeBridge.ts'
import { router } from '../router.ts'
import { userStore } from '../stores/userStore.ts'
import { applyTheme, syncDayNight } from '../theme/theme.ts'
import { isNightLook, watchLook } from '../theme/useNightLook.ts'
import { hasTopBar, isChatPage, isDarkPage, routeStatusBarPalette } from './pages.ts'

declare global {
  interface Window {
    __syncTopbarStatusBar: typeof syncStatusBar
  }
}

const root = document.documentElement

function paint(colour: string) {
  window.__statusBarColorOverride = colour
  callNative('setStatusBarColor', colour)
}

/** Gives the phone's status bar the colour of the open page. A chat shows its own background there. */
function syncStatusBar() {
  const { path } = router.currentRoute.value
  // A pending update can fire after the logout, and the login page sets its own colours
  if (isChatPage(path) || !userStore.loggedIn) return
  const colours = routeStatusBarPalette(path)
  const lifeColour =
    path === '/life' ? getComputedStyle(root).getPropertyValue('--life-topbar-status').trim() : ''
  paint(lifeColour || (isNightLook() ? colours.night : colours.day))
}

window.__syncTopbarStatusBar = syncStatusBar

/** Pages that have their own dark look at night, whatever colours the theme gives the bars. */
const darkAtNight = ['/voice-square', '/plaza']

/** By day the paper fades in from the colour of the bars. In the dark, a page with a bar takes that bar's colour. */
function markPage(path: string, hasBar: boolean) {
  root.dataset.page = isChatPage(path) ? 'chat' : isDarkPage(path) ? 'dark' : 'plain'
  const colours = routeStatusBarPalette(path)
  root.style.setProperty('--bar-day', colours.day)
  const hasPageBar = hasBar && !isChatPage(path)
  setRootVariable('--shown-bar', hasPageBar ? 'var(--bar-height)' : undefined)
  setRootVariable('--page-night', hasPageBar ? colours.night : undefined)
}

function enterPage() {
  const { path, query } = router.currentRoute.value
  markPage(path, hasTopBar({ path, query }))
  window.__forceDarkStatusBar = isNightLook() && darkAtNight.includes(path)
  if (!hasTopBar({ path, query }) || isChatPage(path)) window.__statusBarColorOverride = null
  if (window.__forceDarkStatusBar) callNative('setStatusBarColor', '#0B0D0B')
  else syncDayNight()
  if (isChatPage(path)) applyTheme() // Else its bars would keep the colour of the page before it, which can be dark
  setTimeout(syncStatusBar, 80)
}

const isAnyChat = (path: string) => isChatPage(path) || path === '/private-chat'

function clearChatBackground() {
  root.style.removeProperty('--active-page-bg')
  root.style.removeProperty('--chat-bg-image')
}

/** Keeps the status bar in step with page and look while the frame stands. */
export function useStatusBar() {
  watch(() => router.currentRoute.value.path, enterPage, { immediate: true })

  const forget = router.afterEach((to, from, failure) => {
    if (failure) return // The page is still there, and a chat keeps its background
    setTimeout(syncStatusBar, 120)
    if (isAnyChat(from.path)) {
      clearChatBackground()
      setTimeout(() => {
        // A chat that follows another has its own background by now
        if (!isAnyChat(router.currentRoute.value.path)) clearChatBackground()
      }, 150)
    }
    window.__petNotify?.('route', to.path.slice(1) || '首页')
  })
  onScopeDispose(() => {
    forget()
    markPage('/', false)
    window.__statusBarColorOverride = null
    applyTheme()
  })

  watchLook(syncStatusBar)
  onMounted(() => setTimeout(syncStatusBar, 400))
}
