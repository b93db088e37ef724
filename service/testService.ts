import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createApp } from './app.ts'
import { loginCookie } from './guards/authentication.ts'
import type { Service } from './service.ts'
import { settingsFrom } from './settings.ts'
import { accounts } from './store/accounts/accounts.ts'
import { logins } from './store/accounts/logins.ts'
import { Store } from './store/store.ts'

/** What `/api/developer/login` takes in tests. */
export const developerLogin = { account: 'developer', password: 'open-sesame' }

/**
 * A service of its own for one test, asked without a port. `logIn` makes an account and gives the header that names it.
 * `copied` is a store whose data folder it starts on a copy of.
 */
export function testService(environment: NodeJS.ProcessEnv = {}, copied?: Store) {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  if (copied) {
    copied.db.prepare('vacuum into ?').run(join(folder, 'service.sqlite'))
    cpSync(copied.files, join(folder, 'files'), { recursive: true })
  }
  const settings = settingsFrom({
    REPLY_PACE: '0',
    MUSIC_CATALOGUES: 'off',
    DEVELOPER_PASSWORD: developerLogin.password,
    ...environment,
    DATA_DIR: folder,
  })
  const service: Service = { store: new Store(folder, settings.keyFile), settings, now: () => Date.now() }
  onTestFinished(() => {
    service.store.close()
    rmSync(folder, { recursive: true })
  })
  const app = createApp(service)
  /** A text body counts as JSON unless the test names another type. */
  async function ask(path: string, init?: RequestInit) {
    const headers = new Headers(init?.headers)
    if (typeof init?.body === 'string' && !headers.has('content-type'))
      headers.set('content-type', 'application/json')
    return app.request(`http://127.0.0.1:8080${path}`, { ...init, headers })
  }
  return {
    ...service,
    service,
    ask,
    /**
     * Somebody's browser, perhaps with the login of `logIn`: it keeps its cookies, posts `body` as JSON and gives the
     * status with the answer.
     */
    browser: (login?: { headers: { cookie: string } }) => {
      const cookies = new Map(login && [login.headers.cookie.split('=') as [string, string]])
      return async (path: string, body?: unknown, init: RequestInit = {}) => {
        const headers = new Headers(init.headers)
        headers.set('cookie', [...cookies].map((pair) => pair.join('=')).join('; '))
        if (body !== undefined) headers.set('content-type', 'application/json')
        const method = body === undefined ? 'GET' : 'POST'
        const response = await ask(path, { method, body: JSON.stringify(body), ...init, headers })
        for (const cookie of response.headers.getSetCookie()) {
          const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? []
          if (value) cookies.set(name, value)
          else cookies.delete(name)
        }
        const answer = (await response.json().catch(() => ({}))) as object
        // A refusal has a member `status` of its own, always 'error'
        const refused = response.ok ? {} : { status: response.status }
        return { status: response.status, ...answer, ...refused } as {
          status: number
          [member: string]: unknown
        }
      }
    },
    logIn: (credits = 500) => {
      const { store, now } = service
      const { id } = store.use(accounts).add({}, now())
      store.db.prepare('update account set credits = ? where id = ?').run(credits, id)
      const { cookie } = store.use(logins).add(id, true, now(), Number.MAX_SAFE_INTEGER)
      return { account: id, headers: { cookie: `${loginCookie}=${cookie}` } }
    },
  }
}
