import type { BrowserContext } from '@playwright/test'
import { expect } from './support.ts'

/** Logs the first user in before any page opens, as a login that an earlier start left behind. */
export async function logIn(context: BrowserContext, service: string) {
  const username = '13800000000'
  const answer = await context.request.post('/api/server/login', {
    data: { username, password: 'paper-and-ink', remember_me: true },
    headers: { origin: new URL(service).origin },
  })
  const { access_token: token } = await answer.json()
  expect(token).toBeTruthy()
  await context.addInitScript(
    (login) => {
      if (localStorage.getItem('zq_token')) return
      for (const [key, data] of Object.entries(login)) {
        localStorage.setItem(key, JSON.stringify({ data, ts: Date.now() }))
      }
    },
    { zq_token: token, zq_username: username },
  )
}
