import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createApp } from './app.ts'
import { loginCookie } from './guards/whoAsks.ts'
import { openService } from './service.ts'

/** A service of its own for one test, asked without a port. `logIn` makes an account and gives the header that names it. */
export function testService(environment: NodeJS.ProcessEnv = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'service-'))
  const service = openService({ ...environment, DATA_DIR: folder })
  onTestFinished(() => {
    service.store.close()
    rmSync(folder, { recursive: true })
  })
  const app = createApp(service)
  return {
    ...service,
    service,
    ask: (path: string, init?: RequestInit) => app.request(`http://127.0.0.1:8080${path}`, init),
    logIn: (credits = 500) => {
      const { db } = service.store
      const { id } = db
        .prepare('insert into account (credits, created_at) values (?, ?) returning id')
        .get(credits, service.now()) as { id: number }
      db.prepare('insert into login values (?, ?, ?, ?)').run(`test-${id}`, id, 0, Number.MAX_SAFE_INTEGER)
      return { account: id, headers: { cookie: `${loginCookie}=test-${id}` } }
    },
  }
}
