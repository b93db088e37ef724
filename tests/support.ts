import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base } from '@playwright/test'

/** One service with a store of its own for each worker; a new browser context for each test. */
export const test = base.extend<object, { service: string }>({
  service: [
    async ({}, use) => {
      const folder = await mkdtemp(join(tmpdir(), 'client-'))
      const child = spawn(process.execPath, [`${process.env.DIST ?? 'dist'}/service/main.js`], {
        env: {
          ...process.env,
          PORT: '0',
          DATA_DIR: folder,
          FIRST_USER_PHONE: '13800000000',
          FIRST_USER_PASSWORD: 'paper-and-ink',
        },
        stdio: ['ignore', 'pipe', 'inherit'],
      })
      const [line] = await Promise.race([once(child.stdout, 'data'), once(child, 'exit')])
      const [, address] = /ready (\S+)/.exec(String(line)) ?? []
      if (!address) throw new Error(`The service did not start: ${line}`)
      await use(address)
      child.kill()
      await once(child, 'exit')
      await rm(folder, { recursive: true })
    },
    { scope: 'worker' },
  ],
  baseURL: async ({ service }, use) => use(service),
})

export { expect } from '@playwright/test'
