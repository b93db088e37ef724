import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, type Page } from '@playwright/test'
import { FIRST_USER, type LoginOptions, logIn } from './login.mjs'
import { openRoutesBuild, startService } from './service.mjs'

interface TestUser {
  phone: string
  password: string
  nickname: string
}

interface ForTests {
  /** The code that was last sent to a phone number or an e-mail address. */
  sentCode: (to: string) => Promise<string>
  /** Registers a user of the test's own. The next `page.goto` finds the login; of several users, the last one's. */
  newUser: (page: Page, options?: LoginOptions) => Promise<TestUser>
  /** Logs in as the user that the service starts with, whom the tests of one worker share. */
  firstUser: (page: Page, options?: LoginOptions) => Promise<void>
}

interface ForWorkers {
  /** `test.use({ openRoutes: true })` at the top of a file runs it against a build whose closed routes are open. */
  openRoutes: boolean
  dataFolder: string
  service: string
}

/** The code that the service with this data folder last sent to a phone number or an e-mail address. */
export async function lastCode(dataFolder: string, to: string) {
  const outbox = await readFile(join(dataFolder, 'outbox.log'), 'utf8')
  const code = outbox
    .split('\n')
    .findLast((line) => line.includes(` ${to} `))
    ?.match(/验证码 (\d+)/)?.[1]
  if (!code) throw new Error(`No code was sent to ${to}`)
  return code
}

let usersMade = 0

/** One service with a store of its own for each worker; a new browser context for each test. */
export const test = base.extend<ForTests, ForWorkers>({
  openRoutes: [false, { scope: 'worker', option: true }],
  dataFolder: [
    async ({}, use) => {
      const folder = await mkdtemp(join(tmpdir(), 'client-'))
      await use(folder)
      await rm(folder, { recursive: true })
    },
    { scope: 'worker' },
  ],
  service: [
    async ({ dataFolder, openRoutes }, use) => {
      const settings = {
        TZ: 'Asia/Shanghai', // The same as the browser's, as on a real phone
        DATA_DIR: dataFolder,
        REPLY_PACE: '0.1',
      }
      const { address, stop } = await startService(settings, openRoutes ? openRoutesBuild() : undefined)
      await use(address)
      await stop()
    },
    { scope: 'worker', timeout: 120_000 }, // It may have to build first
  ],
  baseURL: async ({ service }, use) => use(service),

  sentCode: async ({ dataFolder }, use) => use((to) => lastCode(dataFolder, to)),

  newUser: async ({ service, sentCode }, use) =>
    use(async (page, options) => {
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
      await logIn(page.context(), service, user, options)
      return user
    }),

  firstUser: async ({ service }, use) =>
    use((page, options) => logIn(page.context(), service, FIRST_USER, options)),
})

/** Fills with what goes wrong in the page: uncaught errors, logged ones, and breaches of the content policy. */
export function errorsOf(page: Page) {
  const errors: string[] = []
  page.on('pageerror', ({ message }) => errors.push(message))
  page.on('console', (line) => {
    const isRefusedRequest = line.text().startsWith('Failed to load resource') // Some requests are expected to be refused
    if (line.type() === 'error' && !isRefusedRequest) errors.push(line.text())
  })
  return errors
}

export { expect } from '@playwright/test'
