/*
 * Logs in with phone number and password: the form is checked first, then the service is asked,
 * and its reply either finishes the login or becomes the message.
 */
import { askAccount } from './accountCalls.ts'
import { checkPhone } from './checks.ts'
import type { LoginPage } from './loginPage.ts'

/** Separate from the other login methods, which are loaded with their forms. */
export const logInByPassword = ({ form, message, enter, finish }: LoginPage) =>
  enter(async () => {
    // A complaint about the phone number wins over a missing password.
    message.value = checkPhone(form.phone) || (form.password ? '' : '请输入密码')
    if (message.value) return
    const { phone, password, isRemembered } = form
    const reply = await askAccount('login', { username: phone, password, remember_me: isRemembered })
    if (reply.success) await finish({ token: reply.token, phone, username: reply.username }, '登录成功')
    else message.value = reply.error || '密码错误或手机号错误'
  })
