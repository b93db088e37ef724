// What the benchmarks share: a service of their own with a fresh store, and phone-sized pages on it.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { findChromium } from '../ready.mjs'

const user = { username: '13800000000', password: 'measured-once' }

/** @typedef {{ name: string, value: number, limit?: number, unit: string }} Row */

export async function startService() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  const child = spawn(process.execPath, [`${process.env.DIST ?? 'dist'}/service/main.js`], {
    env: {
      ...process.env,
      PORT: '0',
      DATA_DIR: folder,
      ENV_FILE: '',
      FIRST_USER_PHONE: user.username,
      FIRST_USER_PASSWORD: user.password,
      SEED_LONG_CHAT: '100000',
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  /** @type {string} */
  const address = await new Promise((resolve, reject) => {
    let said = ''
    child.stdout.on('data', (data) => {
      said += data
      const found = /ready (http\S+?)\/?\s/.exec(said)?.[1]
      if (found) resolve(found)
    })
    child.once('exit', () => reject(new Error(`The service did not start: ${said}`)))
  })
  return {
    address,
    async stop() {
      const ended = once(child, 'exit')
      child.kill()
      await ended
      await rm(folder, { recursive: true })
    },
  }
}

export async function startBrowser() {
  const browser = await chromium.launch({ executablePath: findChromium() })

  /** @param {string} address @param {{ isLoggedIn?: boolean }} [options] */
  async function openPage(address, { isLoggedIn = true } = {}) {
    const context = await browser.newContext({
      baseURL: address,
      viewport: { width: 390, height: 844 },
      isMobile: true,
      hasTouch: true,
      locale: 'zh-CN',
    })
    if (isLoggedIn) {
      const response = await context.request.post('/api/server/login', {
        headers: { origin: address },
        data: { ...user, remember_me: true },
      })
      const { access_token: token } = await response.json()
      if (!token) throw new Error(`Nobody could be logged in: ${response.status()}`)
      await context.addInitScript(
        ({ token: data, username }) => {
          const ts = Date.now()
          for (const [key, value] of Object.entries({
            zq_token: data,
            zq_server_token: data,
            zq_username: username,
            zq_server_username: username,
          })) {
            localStorage.setItem(key, JSON.stringify({ data: value, ts }))
          }
        },
        { token, username: user.username },
      )
    }
    return context.newPage()
  }

  return { openPage, close: () => browser.close() }
}
