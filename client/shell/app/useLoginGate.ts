import { getCurrentInstance, onScopeDispose, ref, shallowRef } from 'vue'
import { failedLoads } from '../../kit/failedLoads.ts'
import { tabStorage } from '../../kit/storage.ts'
import { sleep } from '../../kit/time.ts'
import { holdsTypedText } from '../../kit/ui/layers/layers.ts'
import { holdsUnsaved } from '../../kit/unsaved.ts'
import type { LoggedIn } from '../login/finishLogin.ts'
import { closeNotices, showToast } from '../notices/notices.ts'
import { clearAuthKeys, tokenUserId } from '../requests/loginTokens.ts'
import { ask } from '../requests/send.ts'
import type { Session } from '../steps.ts'
import {
  isPhoneNumber,
  loadStartupData,
  refreshCredits,
  reloadCredits,
  restoreBalance,
  setLoginState,
  userStore,
} from '../stores/userStore.ts'
import { closePage } from './liveTab.ts'
import { markOwner, NEW_LOGIN, ownsRecords } from './recordOwner.ts'
import { findStoredLogin } from './storedLogin.ts'

const REASON_KEY = 'rerev_login_reason'
const LONGEST_LOADING_MS = 3000
const RETRY_LOADING_MS = 3000

/** Decides between loading screen, login page and application. */
export function useLoginGate() {
  const isLoading = ref(true)
  /** Why the login page is shown; outlives a reload of the page. */
  const reason = ref(tabStorage.text(REASON_KEY) ?? '')
  /** The part of the client that needs a login, once it is loaded. */
  const signedIn = shallowRef<typeof import('./signedIn.ts')>()
  /** The login ended over text that the user had typed: its screen sleeps until the user is back. */
  const isTextWaiting = ref(false)
  /** The failed loads of that screen. */
  let lacking: string[] = []
  const app = getCurrentInstance()?.appContext.app

  /** Retries until it succeeds, since the loading screen has no retry button. */
  async function loadSignedIn() {
    while (!signedIn.value) {
      try {
        const loaded = await import('./signedIn.ts')
        if (app && !signedIn.value) loaded.attachRouter(app)
        signedIn.value = loaded
      } catch (failure) {
        console.error(failure)
        showToast('页面加载失败，请稍后重试', 'error')
        await sleep(RETRY_LOADING_MS)
      }
    }
  }

  function askForLogin(why: string) {
    clearAuthKeys()
    reason.value = why
    tabStorage.setText(REASON_KEY, why)
    isLoading.value = false
  }

  async function start(session: Session) {
    const runSteps = (moment: 'entered' | 'ready') => {
      const isStillIn = userStore.loggedIn && userStore.token === session.token
      if (isStillIn) signedIn.value?.runSessionSteps(moment, session)
    }
    const entered = loadSignedIn().then(() => runSteps('entered'))
    await loadStartupData()
    if (!userStore.username) await takeProfileName()
    await refreshCredits()
    isLoading.value = false
    await entered
    runSteps('ready')
  }

  /** Before anything of the new account is shown, since it would be mixed with the former one's records. */
  async function changeAccount(id: string) {
    closePage()
    try {
      const { changeOwner } = await import('./changeOwner.ts')
      await changeOwner(id)
      location.reload()
    } catch (failure) {
      console.error(failure)
      closePage(false)
      tabStorage.remove(NEW_LOGIN)
      askForLogin('')
      showToast('没能换到这个账号，请检查存储空间后重新登录', 'error')
    }
  }

  function restoreLogin() {
    markOwner() // Reading the stored login overwrites who was logged in before
    const found = findStoredLogin()
    if (found === 'expired') return askForLogin('expired')
    if (!found) {
      isLoading.value = false
      return
    }
    const { token, name, avatarUrl } = found
    const account = tokenUserId(token)
    if (!ownsRecords(account)) return void changeAccount(account)
    const fresh = tabStorage.text(NEW_LOGIN)
    tabStorage.remove(NEW_LOGIN)
    const [phone, username] = isPhoneNumber(name) ? [name, ''] : ['', name]
    Object.assign(userStore, { token, phone, username, avatarUrl, loggedIn: true })
    restoreBalance()
    void start({ token, phone: fresh ?? phone, username, isRestored: fresh === undefined })
    // A slow service doesn't block the start: each screen shows its own loading state
    setTimeout(() => {
      isLoading.value = false
    }, LONGEST_LOADING_MS)
  }

  /** The login page is done. */
  function takeLogin({ username, phone, token }: LoggedIn) {
    reason.value = ''
    tabStorage.remove(REASON_KEY)
    // No screen lacks what failed behind the login page
    failedLoads.clear()
    for (const path of lacking) failedLoads.add(path)
    userStore.token = token
    setLoginState(true, phone)
    if (!isPhoneNumber(username)) userStore.username = username
    void start({ token, phone, username, isRestored: false })
    void reloadCredits()
  }

  function endLogin(event: Event) {
    const { reason: why } = ((event as CustomEvent).detail ?? {}) as { reason?: string }
    isTextWaiting.value = holdsUnsaved() || holdsTypedText()
    lacking = isTextWaiting.value ? [...failedLoads] : []
    Object.assign(userStore, { loggedIn: false, token: '', username: '', avatarUrl: '', credits: 0 })
    closeNotices()
    askForLogin(why || 'expired')
    showToast('登录已过期，请重新登录', 'error')
  }
  window.addEventListener('rerev:auth-expired', endLogin)
  onScopeDispose(() => window.removeEventListener('rerev:auth-expired', endLogin))

  return { isLoading, reason, signedIn, isTextWaiting, restoreLogin, takeLogin }
}

/** The name set on this device, for accounts that have none. */
async function takeProfileName() {
  try {
    const { name } = (await ask<{ name?: unknown } | null>(['GET', '/api/user/profile'])) ?? {}
    if (typeof name === 'string' && name.trim() && !isPhoneNumber(name)) userStore.username = name.trim()
  } catch {
    // Screens show the phone number then
  }
}
