/*
 * Turns the carrier's answer into a login in two stages. The token from the phone application goes
 * to the service, and the reply either finishes the login at once or, if the account has no
 * password, leaves it in `pending` and partly stored on the device. Setting the first password
 * later reads that `pending` login and finishes it. Progress and failures reach the user through
 * the page's `message`.
 */
import { deviceStorage } from '../../kit/storage.ts'
import { markLoginPending } from '../app/storedLogin.ts'
import { hasNative } from '../native/nativeBridge.ts'
import { askAccount } from './accountCalls.ts'
import { carrierAnswer } from './carrierAnswer.ts'
import type { NewLogin } from './finishLogin.ts'
import type { LoginPage } from './loginPage.ts'
import type { OneTap } from './oneTap.ts'

declare global {
  interface Window {
    /** The phone application brings the carrier's answer here. */
    __phoneAuthResult?: (result: unknown) => void
  }
}

const SLOW_MS = 30_000

/** An account without a password gets one before it opens. */
export async function logInByOneTap({ message, finish }: LoginPage, oneTap: OneTap) {
  if (!hasNative('requestPhoneAuth')) {
    message.value = '当前环境不支持一键登录，请用验证码登录'
    return
  }
  const answer = await askCarrier(message)
  if (answer.kind === 'noCellular') oneTap.isCellularMissing.value = true
  if (answer.kind === 'failed') message.value = answer.text
  if (answer.kind !== 'token') return

  const reply = await askAccount('phone-auth-login', { token: answer.token })
  // The page may have been left during the request; a late reply then changes neither the message
  // nor what is stored.
  if (oneTap.isGone) return
  message.value = reply.success ? '' : reply.error || '一键登录失败'
  if (!reply.success) return
  const { token, phone, username } = reply
  const login = { token, phone, username }
  if (reply.needsPassword) keepPending(oneTap, login)
  else await finish(login, reply.isNew ? '新用户，已自动创建账号' : '登录成功')
}

/** The first answer counts. A carrier may take minutes, and the other login methods stay available meanwhile. */
async function askCarrier(message: LoginPage['message']) {
  const slow = setTimeout(() => {
    message.value = '运营商确认较慢，请稍候…'
  }, SLOW_MS)
  try {
    return carrierAnswer(
      await new Promise((resolve) => {
        // Set before the request, so that an answer given during the call already finds it.
        window.__phoneAuthResult = (result) => {
          window.__phoneAuthResult = undefined
          resolve(result)
        }
        try {
          window.AndroidBridge?.requestPhoneAuth?.()
        } catch {
          // A call that throws becomes an answer too, so the wait ends and `carrierAnswer` judges
          // it like the others.
          resolve({ code: '-9', msg: '调用一键登录失败' })
        }
      }),
    )
  } finally {
    clearTimeout(slow)
  }
}

function keepPending({ pending }: OneTap, login: NewLogin) {
  pending.value = login
  markLoginPending()
  deviceStorage.remove('zq_refresh')
  deviceStorage.setStamped('zq_server_username', login.phone)
  if (login.token) deviceStorage.setStamped('zq_server_token', login.token)
  deviceStorage.setStamped('zq_token', login.token)
  if (login.username) deviceStorage.setStamped('zq_username', login.username)
}

export const setFirstPassword = (
  { message, attempt, finish }: LoginPage,
  { pending }: OneTap,
  password: string,
) =>
  attempt(async () => {
    const login = pending.value
    if (!login?.phone) {
      pending.value = undefined
      message.value = '登录信息已失效，请重新一键登录'
      return
    }
    const request = { phone: login.phone, new_password: password, access_token: login.token }
    const { success, error } = await askAccount('set-password', request)
    if (success) return finish(login, '密码设置成功，欢迎回来')
    message.value = error || '设置密码失败'
    // An account that already has a password can't get a first one, so the pending login is
    // dropped; after other failures it stays for another try.
    if (error.includes('已设置过')) pending.value = undefined
  })
