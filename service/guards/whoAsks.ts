import { getCookie } from 'hono/cookie'
import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'

export interface Asked {
  Variables: { account: number | undefined }
}

export const loginCookie = 'rerev_login'

/** Finds the account by the login that this service holds for the web view; undefined when nobody is logged in. */
export function whoAsks({ store, now }: Service) {
  const find = store.db.prepare('select account_id from login where id = ? and expires_at > ?')
  return createMiddleware<Asked>(async (c, next) => {
    const id = getCookie(c, loginCookie)
    const row = id ? (find.get(id, now()) as { account_id: number } | undefined) : undefined
    c.set('account', row?.account_id)
    await next()
  })
}

/** For paths that belong to one account: `c.get('account')` is a number behind it. */
export const loggedIn = createMiddleware<{ Variables: { account: number } }>(async (c, next) => {
  if (c.get('account') === undefined) return c.json({ success: false, error: '请先登录' }, 401)
  await next()
})
