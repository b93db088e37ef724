/*
 * Keeps one WeChat login per account in memory and reports how far it has got. No timer runs here:
 * an expired code is noticed, and replaced through start, only when stateOf is called. Each
 * attempt therefore carries its binder and origin, so that a new code needs no new request to
 * bind. Confirmed and failed attempts stay until cancel or a new start removes them.
 */
import type { WechatLoginState } from '../../../contract/account/channels.ts'
import type { MessengerLogin } from '../../outside/messenger/messenger.ts'
import type { Service } from '../../service.ts'
import type { Login } from '../../store/accounts/logins.ts'
import { bindings } from './bindings.ts'

const CODE_MS = 120_000
const MOST_CODES = 5

interface Attempt {
  binder: Login
  login: MessengerLogin
  origin: string
  expiresAt: number
  codes: number
}

const withoutCode = (phase: string, error = ''): WechatLoginState => ({
  phase,
  qrcode_img_content: '',
  need_verifycode: false,
  error,
})

/** The login under way for each account. A code that nobody has scanned is replaced when it expires. */
export function wechatLogins(service: Service) {
  const { now } = service
  const bound = bindings(service)
  const attempts = new Map<number, Attempt>()

  function cancel(account: number) {
    attempts.get(account)?.login.cancel()
    attempts.delete(account)
  }

  // Callers that leave codes out begin the count anew at 1.
  function start(binder: Login, origin: string, codes = 1) {
    const account = binder.account_id
    cancel(account)
    const expiresAt = now() + CODE_MS
    const login = bound.beginLogin(binder, 'wechat', origin, expiresAt)
    attempts.set(account, { binder, login, origin, expiresAt, codes })
  }

  function stateOf(account: number): WechatLoginState {
    const attempt = attempts.get(account)
    if (!attempt) return withoutCode('idle')
    const { binder, login, origin, expiresAt, codes } = attempt
    const { phase } = login
    if (phase === 'confirmed') return withoutCode(phase)
    if (phase === 'error') return withoutCode(phase, '验证没有通过，请重新绑定')
    if (now() < expiresAt) {
      // Rounded up, so that a code still valid never shows 0: with 1 ms left it gives 1.
      const remaining = Math.ceil((expiresAt - now()) / 1000)
      const need_verifycode = phase === 'need_verifycode'
      return { phase, qrcode_img_content: login.code, need_verifycode, error: '', remaining }
    }
    // A login past the wait phase isn't replaced. The fourth code is still followed by a fifth,
    // and the fifth by the error: 5 × 120 s, about ten minutes under steady polling.
    if (phase !== 'wait' || codes >= MOST_CODES) return withoutCode('error', '二维码已过期，请重新绑定')
    start(binder, origin, codes + 1)
    return stateOf(account)
  }

  return {
    start,
    cancel,
    stateOf,
    // Without a login under way the answer is false, which the route reports as a wrong code.
    verify: (account: number, number: string) => attempts.get(account)?.login.verify(number) ?? false,
  }
}
