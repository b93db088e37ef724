/*
 * Sets, resets and changes passwords. A first password needs the access token of a login that
 * still stands, a reset needs a code, and a change needs the old password. Reset and change then
 * end the other logins and their messenger bindings through endLogins, which also drops bindings
 * that belong to no login.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { readToken } from '../../guards/accessToken.ts'
import { loggedIn } from '../../guards/authentication.ts'
import type { GuessLimit } from '../../guards/limits.ts'
import { hashPassword, isPassword } from '../../guards/passwords.ts'
import type { Service } from '../../service.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { codes } from '../../store/accounts/codes.ts'
import { logins } from '../../store/accounts/logins.ts'
import { bindings } from '../channels/bindings.ts'
import { Code, FirstPassword, Password, Phone, readEntries, TypedPassword } from './entries.ts'
import { wrongCode } from './login.ts'
import { openLogin } from './openLogin.ts'

const First = v.object({ phone: Phone, new_password: FirstPassword, access_token: v.string() })
const Reset = v.object({ phone: Phone, code: Code, new_password: Password })
const Change = v.object({ old_password: TypedPassword, new_password: Password })

export function passwords(service: Service, guesses: GuessLimit) {
  const { store, now } = service
  const people = store.use(accounts)
  const held = store.use(logins)

  /** Nobody stays in by the old password, nor through a messenger that they bound. */
  function endLogins(account: number, except?: string) {
    bindings(service).endWithLogins(account, (login) => login === null || login !== except)
    held.endAll(account, except)
  }

  return new Hono<{ Variables: { account: number; login: { id: string } } }>()
    .post('/set-password', async (c) => {
      const { phone, new_password, access_token } = await readEntries(c, First)
      const token = await readToken(service, access_token)
      // exp is in seconds and now() in milliseconds. The login is looked up too, since a token can
      // outlive it after a logout.
      const isHeld = token && token.exp * 1000 > now() && held.byId(token.login, now())
      const account = isHeld ? people.byId(token.user_id) : undefined
      // Also catches a missing account, whose phone is undefined and so never equals the one
      // entered.
      if (account?.phone !== phone) {
        return c.json({ success: false, error: '登录信息已失效，请重新一键登录' }, 400)
      }
      const hashed = await hashPassword(new_password)
      // Replaces only if the stored password is still null, so of two requests at once just one
      // succeeds.
      if (!people.replacePassword(account.id, null, hashed)) {
        return c.json({ success: false, error: '已设置过登录密码，请直接登录' }, 409)
      }
      return c.json({ success: true })
    })

    .post('/reset-password', async (c) => {
      const { phone, code, new_password } = await readEntries(c, Reset)
      if (!store.use(codes).take(phone, code, now(), ['fresh'], 'spent')) return c.json(wrongCode, 400)
      const account = people.byPhone(phone)
      if (!account) return c.json({ success: false, error: '该手机号尚未注册' }, 404)
      people.setPassword(account.id, await hashPassword(new_password))
      // Ends the logins made with the old password
      endLogins(account.id)
      guesses.clear(phone)
      // Must come after endLogins, which would otherwise end this new login as well. Clearing the
      // guesses lets a locked number log in again at once.
      return c.json(await openLogin(c, service, account))
    })

    .put('/password', loggedIn, async (c) => {
      const { old_password, new_password } = await readEntries(c, Change)
      const account = people.byId(c.get('account'))
      // Uses the phone number as the key, the same as the login does, so both add to one count.
      // Accounts without a number count by their id.
      const isRight =
        account &&
        (await guesses.attempt(account.phone ?? `account ${account.id}`, () =>
          isPassword(old_password, account.password),
        ))
      // Compares with the hash that was checked, so a reset that came in between isn't
      // overwritten.
      if (
        !isRight ||
        !people.replacePassword(account.id, account.password, await hashPassword(new_password))
      ) {
        return c.json({ success: false, error: '原密码错误' }, 400)
      }
      endLogins(account.id, c.get('login').id)
      return c.json({ success: true })
    })
}
