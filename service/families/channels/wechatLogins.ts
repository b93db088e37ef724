import type { WechatLoginState } from '../../../contract/channels.ts'
import type { MessengerLogin } from '../../outside/messenger/messenger.ts'
import type { Service } from '../../service.ts'
import { bindings } from './bindings.ts'

const CODE_MS = 120_000
const MOST_CODES = 5

interface Attempt {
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

  function start(account: number, origin: string, codes = 1) {
    cancel(account)
    const expiresAt = now() + CODE_MS
    const login = bound.beginLogin(account, 'wechat', origin, expiresAt)
    attempts.set(account, { login, origin, expiresAt, codes })
  }

  function stateOf(account: number): WechatLoginState {
    const attempt = attempts.get(account)
    if (!attempt) return withoutCode('idle')
    const { login, origin, expiresAt, codes } = attempt
    const { phase } = login
    if (phase === 'confirmed') return withoutCode(phase)
    if (phase === 'error') return withoutCode(phase, '验证没有通过，请重新绑定')
    if (now() < expiresAt) {
      const remaining = Math.ceil((expiresAt - now()) / 1000)
      const need_verifycode = phase === 'need_verifycode'
      return { phase, qrcode_img_content: login.code, need_verifycode, error: '', remaining }
    }
    if (phase !== 'wait' || codes >= MOST_CODES) return withoutCode('error', '二维码已过期，请重新绑定')
    start(account, origin, codes + 1)
    return stateOf(account)
  }

  return {
    start,
    cancel,
    stateOf,
    verify: (account: number, number: string) => attempts.get(account)?.login.verify(number) ?? false,
  }
}
