import { onScopeDispose, ref, shallowRef } from 'vue'
import { hasNative } from '../native/nativeBridge.ts'
import type { NewLogin } from './finishLogin.ts'
import type { LoginPage } from './loginPage.ts'

const newState = () => ({
  isAsking: ref(false),
  isCellularMissing: ref(false),
  /** Waits for its password. */
  pending: shallowRef<NewLogin>(),
  /** The user has logged in another way. */
  isGone: false,
})

export type OneTap = ReturnType<typeof newState>

/** Login with the phone's own number. Only the phone application offers it, so the first tap loads its steps. */
export function useOneTap(page: LoginPage) {
  const state = newState()
  onScopeDispose(() => {
    state.isGone = true
    window.__phoneAuthResult = undefined
  })
  const start = () =>
    page.enter(async () => {
      const { logInByOneTap } = await import('./oneTapSteps.ts')
      await logInByOneTap(page, state)
    }, state.isAsking)

  return { isAvailable: hasNative('requestPhoneAuth'), state, start }
}
