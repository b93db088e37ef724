/*
 * Opens logins by password, by code, by e-mail and by one tap, and also registers, refreshes and
 * logs out. Each way in first proves who is there, finds or opens the account, and then hands over
 * to openLogin, which sets the cookie and makes the reply. Codes move through the states fresh,
 * checked and spent: every call of take names the states it accepts and the one it leaves behind.
 * The guess limit comes from outside, because the password routes must count on the same one.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import type { CarrierLoginReply } from '../../../contract/account/account.ts'
import { type AuthEnv, endLogin, renewLogin } from '../../guards/authentication.ts'
import type { GuessLimit } from '../../guards/limits.ts'
import { hashPassword, isPassword } from '../../guards/passwords.ts'
import { Refusal } from '../../guards/refusal.ts'
import { numberOfThisPhone } from '../../outside/carrier.ts'
import { openAccount } from '../../seeds/newAccount.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { codes } from '../../store/accounts/codes.ts'
import { bindings } from '../channels/bindings.ts'
import { inviterOf, rewardInvitation } from '../credits/invites.ts'
import { Code, Email, Password, Phone, readEntries, Text, TypedPassword } from './entries.ts'
import { openLogin } from './openLogin.ts'

const PasswordLogin = v.object({
  username: Text,
  password: TypedPassword,
  remember_me: v.optional(v.boolean(), false),
})
const CodeLogin = v.object({ phone: Phone, code: Code })
const EmailLogin = v.object({
  email: Email,
  code: Code,
  type: v.optional(v.picklist(['login', 'register']), 'login'),
  remember_me: v.optional(v.boolean(), false),
})
const CarrierLogin = v.object({ token: v.pipe(v.string(), v.nonEmpty()) })
const Registration = v.object({
  phone: Phone,
  password: Password,
  code: Code,
  nickname: v.pipe(v.string(), v.trim(), v.nonEmpty('请输入昵称'), v.maxLength(16, '昵称最多16个字符')),
  invite_code: Text,
})

/**
 * Shared with the password reset, so a wrong, expired or used code reads the same everywhere.
 */
export const wrongCode = { success: false, error: '验证码错误或已过期' }

/** Registration, login and logout. */
export function login(service: Service, guesses: GuessLimit) {
  const { store, now } = service
  const people = store.use(accounts)
  const sentCodes = store.use(codes)

  return new Hono<AuthEnv>()
    .post('/login', async (c) => {
      const { username, password, remember_me } = await readEntries(c, PasswordLogin)
      const account = people.byPhone(username)
      // Runs and counts for the number as typed, even if no account has it, so unknown numbers
      // meet the same limit.
      const isRight = await guesses.attempt(username, () => isPassword(password, account?.password))
      // The same error for every case, so that it doesn't reveal which numbers have an account. The hash is read again,
      // since a reset may have happened during the check
      if (!account || !isRight || people.byId(account.id)?.password !== account.password) {
        return c.json({ success: false, error: '密码错误或手机号错误' }, 401)
      }
      return c.json(await openLogin(c, service, account, remember_me))
    })

    .post('/phone-login', async (c) => {
      const { phone, code } = await readEntries(c, CodeLogin)
      const known = people.byPhone(phone)
      // A registration that got stuck after this step begins again with the same code
      const accepted = known?.password ? (['fresh'] as const) : (['fresh', 'checked'] as const)
      if (!sentCodes.take(phone, code, now(), accepted, 'checked')) return c.json(wrongCode, 400)
      // An unknown number gets its account here, still without password and nickname; /register
      // completes it later.
      return c.json(await openLogin(c, service, known ?? openAccount(service, { phone })))
    })

    .post('/register', async (c) => {
      const { phone, password, code, nickname, invite_code } = await readEntries(c, Registration)
      // Before the verification code is spent, so that a mistyped invitation code can be corrected
      const inviter = inviterOf(service, invite_code, people.byPhone(phone)?.id)
      if (!sentCodes.take(phone, code, now(), ['fresh', 'checked'], 'spent')) return c.json(wrongCode, 400)
      const hashed = await hashPassword(password)
      // Looked up after the hashing, which takes a while: another request may have registered the
      // number in the meantime.
      const known = people.byPhone(phone)
      if (known?.password) return c.json({ success: false, error: '该手机号已注册，请直接登录' }, 409)
      const account = known ?? openAccount(service, { phone })
      // Password, nickname and reward are stored together or not at all. The inviter was found
      // before the hashing and is looked up again, as that account may have been deleted since.
      store.transaction(() => {
        people.register(account.id, { password: hashed, nickname, invitedWith: invite_code })
        if (inviter && people.byId(inviter)) rewardInvitation(service, inviter, account.id, phone)
      })
      // The account was read before the registration, so the new nickname is put in by hand for
      // the reply.
      return c.json(await openLogin(c, service, { ...account, nickname }))
    })

    .post('/login-by-email', async (c) => {
      const { email, code, type, remember_me } = await readEntries(c, EmailLogin)
      const known = people.byEmail(email)
      // True for registering with a known address and for logging in with an unknown one.
      const isWrongDoor = (type === 'register') === Boolean(known)
      // Who came by the wrong door needs the code again at the other one
      if (!sentCodes.take(email, code, now(), ['fresh'], isWrongDoor ? 'fresh' : 'spent'))
        return c.json(wrongCode, 400)
      if (isWrongDoor) {
        return known
          ? c.json({ success: false, error: '该邮箱已注册，请直接登录' }, 409)
          : c.json({ success: false, error: '该邮箱尚未注册' }, 404)
      }
      return c.json(await openLogin(c, service, known ?? openAccount(service, { email }), remember_me))
    })

    .post('/phone-auth-login', async (c) => {
      if (!service.settings.oneTapLogin) throw new Refusal(403, '一键登录未开启，请用验证码登录')
      await readEntries(c, CarrierLogin)
      const phone = numberOfThisPhone(c, service)
      const known = people.byPhone(phone)
      const account = known ?? openAccount(service, { phone })
      const opened = await openLogin(c, service, account)
      // is_new holds only for the call that opened the account, while need_password stays true
      // until a password is set.
      const reply: CarrierLoginReply = { ...opened, is_new: !known, need_password: !account.password }
      return c.json(reply)
    })

    .post('/refresh', async (c) => {
      const held = c.get('login')
      if (!held) return c.json({ success: false, error: '请先登录' }, 401)
      return c.json({ success: true, token: await renewLogin(c, service, held) })
    })

    .post('/logout', (c) => {
      const ended = c.get('login')
      // Messengers bound by this login go with it; those bound by the account's other logins stay.
      // Without a login the logout still succeeds.
      if (ended) bindings(service).endWithLogins(ended.account_id, (login) => login === ended.id)
      endLogin(c, service, ended)
      return c.json({ success: true })
    })
}
