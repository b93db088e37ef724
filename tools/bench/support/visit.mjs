// What the benchmarks share: a service of their own with a fresh store, and phone-sized pages on it.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { logIn } from '../../../tests/support/login.mjs'
import { startService } from '../../../tests/support/service.mjs'
import { findChromium } from '../../ready.mjs'

/** @typedef {{ name: string, value: number, limit?: number, unit: string }} Row */
/** @typedef {Awaited<ReturnType<typeof startBrowser>>['openPage']} OpenPage */

/** @template Result @param {(folder: string) => Promise<Result>} use */
export async function withFolder(use) {
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  try {
    return await use(folder)
  } finally {
    await rm(folder, { recursive: true })
  }
}

/** @template Result @param {Record<string, string>} settings @param {(address: string) => Promise<Result>} use @param {string} [build] */
export const withService = (settings, use, build) =>
  withFolder(async (folder) => {
    const { address, stop } = await startService({ DATA_DIR: folder, ...settings }, build)
    try {
      return await use(address)
    } finally {
      await stop()
    }
  })

/** The header that makes a request the first user's. @param {OpenPage} openPage @param {string} address */
export async function loginCookie(openPage, address) {
  const context = (await openPage(address)).context()
  const cookies = await context.cookies()
  await context.close()
  return cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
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
    if (isLoggedIn) await logIn(context, address)
    return context.newPage()
  }

  return { openPage, close: () => browser.close() }
}
