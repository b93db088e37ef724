import type { Context } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'
import { type Login, logins } from '../store/accounts/logins.ts'
import { DAY_MS } from '../time.ts'
import { readToken, signToken } from './accessToken.ts'
import { cameOverHttps } from './ownPages.ts'

export interface AuthEnv {
  Variables: {
    account: number | undefined
    login: Login | undefined
    /** The token that came along has run out; a refresh brings a new one. */
    tokenExpired: boolean
    /** Whose token came along, also after its login has ended. */
    tokenAccount: number | undefined
  }
}

export const loginCookie = 'rerev_login'

const tokenLife = { remembered: 30 * DAY_MS, short: DAY_MS }
/** The login outlives its token by this much, so that the token can be refreshed. */
const refreshTime = 7 * DAY_MS

const cookieOptions = { httpOnly: true, sameSite: 'Strict', path: '/' } as const

/**
 * Finds the account by the web view's login cookie, else by the request's token; undefined when nobody is logged in.
 */
export function authenticate(service: Service) {
  const { store, now } = service
  const held = store.use(logins)
  return createMiddleware<AuthEnv>(async (c, next) => {
    const cookie = getCookie(c, loginCookie)
    const bearer = /^Bearer (.+)$/i.exec(c.req.header('authorization') ?? '')?.[1]
    const token = bearer ? await readToken(service, bearer) : undefined
    const tokenExpired = token !== undefined && token.exp * 1000 <= now()
    const login =
      (cookie ? held.byCookie(cookie, now()) : undefined) ??
      (token && !tokenExpired ? held.byId(token.login, now()) : undefined)
    c.set('login', login)
    c.set('account', login?.account_id)
    c.set('tokenExpired', tokenExpired)
    c.set('tokenAccount', token?.user_id)
    await next()
  })
}

/** For paths that belong to one account: `c.get('account')` is a number behind it. */
export const loggedIn = createMiddleware<{ Variables: AuthEnv['Variables'] & { account: number } }>(
  async (c, next) => {
    if (c.get('tokenExpired')) return c.json({ success: false, error: 'Token has expired' }, 401)
    if (c.get('account') === undefined) return c.json({ success: false, error: '请先登录' }, 401)
    await next()
  },
)

/** The answer carries a token, so nobody may keep it; the cookie lasts as long as the login. */
function answerWithLogin(
  c: Context,
  service: Service,
  login: Login,
  cookie: string | undefined,
  life: number,
) {
  c.header('cache-control', 'no-store')
  if (cookie) {
    const maxAge = (life + refreshTime) / 1000
    setCookie(c, loginCookie, cookie, { ...cookieOptions, secure: cameOverHttps(c), maxAge })
  }
  const exp = Math.floor((service.now() + life) / 1000)
  return signToken(service, { user_id: login.account_id, login: login.id, exp })
}

/** Holds a new login for this browser and gives the token that the client keeps. */
export function beginLogin(c: Context, service: Service, account: number, remembered: boolean) {
  const life = remembered ? tokenLife.remembered : tokenLife.short
  const now = service.now()
  const held = service.store.use(logins)
  const former = getCookie(c, loginCookie)
  const { cookie, login } = held.add(account, remembered, now, now + life + refreshTime)
  if (former) held.replaceByCookie(former, login)
  return answerWithLogin(c, service, login, cookie, life)
}

/** A new token for the login of this request, which then lasts as long again. */
export function renewLogin(c: Context, service: Service, login: Login) {
  const life = login.remembered ? tokenLife.remembered : tokenLife.short
  service.store.use(logins).extend(login.id, service.now() + life + refreshTime)
  return answerWithLogin(c, service, login, getCookie(c, loginCookie), life)
}

export function endLogin(c: Context, service: Service, login: Login | undefined) {
  if (login) service.store.use(logins).end(login.id)
  deleteCookie(c, loginCookie, cookieOptions)
}
