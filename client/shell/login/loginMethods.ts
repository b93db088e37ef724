/*
 * Turns the form's entries into account calls: checks them, asks the service, shows a refusal and
 * hands a successful reply to finish. The login and registration methods run inside enter, which
 * turns them away without the user's agreement, lets one run at a time and shows a thrown failure,
 * so there is no catch here. All of them share the page's form, errors and message; an empty
 * message after the checks means the request may go out.
 */
import { logOutOfService } from '../app/serviceLogout.ts'
import { showToast } from '../notices/notices.ts'
import { type AccountReply, askAccount } from './accountCalls.ts'
import { CODE_MISSING, checkEmail, checkPassword, checkPhone, PASSWORDS_DIFFER } from './checks.ts'
import type { LoginPage } from './loginPage.ts'
import { sureReplies } from './sureReplies.ts'

/** Login by code and registration, as their forms submit them. */
export function loginMethods(page: LoginPage) {
  const { form, errors, message, codes, enter, finish } = page
  const sureReply = sureReplies()

  /** Shows a refusal under the form, preferring the service's own text. */
  const isRefused = ({ success, error }: AccountReply, text: string) => {
    if (!success) message.value = error || text
    return !success
  }

  async function sendSmsCode() {
    errors.phone = checkPhone(form.phone)
    message.value = errors.phone
    if (!errors.phone) await codes.sendSms(form.phone)
  }

  async function sendEmailCode(type: 'login' | 'register') {
    errors.email = checkEmail(form.email)
    message.value = errors.email
    if (errors.email) return
    // A failure has already been put into message by codes.send.
    if (await codes.send('send-email-code', { email: form.email, type }))
      showToast('验证码已发送到邮箱', 'success')
  }

  const byCode = () =>
    enter(async () => {
      message.value = checkPhone(form.phone) || (form.code ? '' : CODE_MISSING)
      if (message.value) return
      const { phone, code } = form
      const reply = await askAccount('phone-login', { phone, code })
      if (isRefused(reply, '登录失败')) return
      await finish({ token: reply.token, phone, username: reply.username }, '登录成功')
    })

  const byEmail = (type: 'login' | 'register') =>
    enter(async () => {
      message.value = checkEmail(form.email) || (form.code ? '' : CODE_MISSING)
      if (message.value) return
      const { email, code } = form
      // A registration is remembered whatever isRemembered says; the choice counts for a login
      // alone.
      const remember_me = type === 'register' || form.isRemembered
      const what = type === 'login' ? '登录' : '注册'
      const reply = await askAccount('login-by-email', { email, code, type, remember_me })
      if (isRefused(reply, `${what}失败`)) return
      await finish({ token: reply.token, phone: email, username: reply.username }, `${what}成功`)
    })

  const registerByPhone = () =>
    enter(async () => {
      const { phone, code, password, repeated } = form
      const nickname = form.nickname.trim()
      errors.nickname = nickname ? '' : '请输入昵称'
      errors.phone = checkPhone(phone)
      errors.password = checkPassword(password)
      // An empty repeat passes, so a form without that field can register too.
      errors.repeated = repeated && repeated !== password ? PASSWORDS_DIFFER : ''
      // The first fault in this order is shown. The code has no entry in errors, so its lack shows
      // up here alone.
      message.value =
        errors.nickname || errors.phone || (code ? '' : CODE_MISSING) || errors.password || errors.repeated
      if (message.value) return

      const reply = await sureReply(phone, password, async () => {
        const verified = await askAccount('phone-login', { phone, code })
        // Returns before the try, so a failed check sends no logout.
        if (!verified.success) return { ...verified, error: verified.error || '手机号验证失败' }
        const invite_code = form.inviteCode.trim().toUpperCase()
        const account = { username: phone, password, phone, code, nickname, invite_code }
        // Stays undefined when the request throws, so the finally block logs out after a lost
        // answer as well as after a refusal.
        let registered: AccountReply | undefined
        try {
          registered = await askAccount('register', account)
        } finally {
          // The check of the code has opened a login, which nobody would know of
          if (!registered?.success) await logOutOfService()
        }
        return registered
      })
      if (isRefused(reply, '注册失败')) return
      await finish({ token: reply.token, phone, nickname }, '注册成功')
    })

  return { sendSmsCode, sendEmailCode, byCode, byEmail, registerByPhone }
}
