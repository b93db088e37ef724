import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, type Page } from '@playwright/test'

export interface TestUser {
  phone: string
  password: string
  nickname: string
}

interface ForTests {
  /** The code that was last sent to a phone number or an e-mail address. */
  sentCode: (to: string) => Promise<string>
  /** Registers a user of the test's own. The next `page.goto` finds the login; of several users, the last one's. */
  newUser: (page: Page) => Promise<TestUser>
}

let usersMade = 0

/** One service with a store of its own for each worker; a new browser context for each test. */
export const test = base.extend<ForTests, { dataFolder: string; service: string }>({
  dataFolder: [
    async ({}, use) => {
      const folder = await mkdtemp(join(tmpdir(), 'client-'))
      await use(folder)
      await rm(folder, { recursive: true })
    },
    { scope: 'worker' },
  ],
  service: [
    async ({ dataFolder }, use) => {
      const child = spawn(process.execPath, [`${process.env.DIST ?? 'dist'}/service/main.js`], {
        env: {
          ...process.env,
          PORT: '0',
          TZ: 'Asia/Shanghai', // Like the browser: both are on one phone
          DATA_DIR: dataFolder,
          ENV_FILE: '', // No test may call the developer's own model
          MODEL_BASE_URL: '',
          SPEECH_BASE_URL: '',
          FIRST_USER_PHONE: '13800000000',
          FIRST_USER_PASSWORD: 'paper-and-ink',
          CODES_PER_HOUR: '10000', // Every test registers a user of its own
          REPLY_PACE: '0.1',
        },
        stdio: ['ignore', 'pipe', 'inherit'],
      })
      const [line] = await Promise.race([once(child.stdout, 'data'), once(child, 'exit')])
      const [, address] = /ready (\S+)/.exec(String(line)) ?? []
      if (!address) throw new Error(`The service did not start: ${line}`)
      await use(address)
      child.kill()
      await once(child, 'exit')
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ service }, use) => use(service),

  sentCode: async ({ dataFolder }, use) =>
    use(async (to) => {
      const outbox = await readFile(join(dataFolder, 'outbox.log'), 'utf8')
      const code = outbox
        .split('\n')
        .findLast((line) => line.includes(` ${to} `))
        ?.match(/验证码 (\d+)/)?.[1]
      if (!code) throw new Error(`No code was sent to ${to}`)
      return code
    }),

  newUser: async ({ service, sentCode }, use) =>
    use(async (page) => {
      const user = {
        phone: String(13900000000 + ++usersMade),
        password: 'paper1',
        nickname: `纸鸢${usersMade}`,
      }
      const post = async (path: string, data: object) => {
        const headers = { origin: new URL(service).origin }
        return (await page.context().request.post(`/api/server/${path}`, { data, headers })).json()
      }
      await post('send-code', { phone: user.phone })
      const code = await sentCode(user.phone)
      const { access_token: token, error } = await post('register', { ...user, username: user.phone, code })
      if (!token) throw new Error(`The registration failed: ${error}`)

      const login = { zq_token: token, zq_username: user.nickname, zq_server_username: user.phone }
      await page.context().addInitScript((records) => {
        const mark = `test_login_${records.zq_server_username}`
        if (localStorage.getItem(mark)) return // Else a logout wouldn't outlive the next page
        localStorage.setItem(mark, '1')
        for (const [key, data] of Object.entries(records)) {
          localStorage.setItem(key, JSON.stringify({ data, ts: Date.now() }))
        }
      }, login)
      return user
    }),
})

export { expect } from '@playwright/test'
