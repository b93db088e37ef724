// What the benchmarks share: a service of their own with a fresh store, and phone-sized pages on it.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { logIn } from '../../tests/login.mjs'
import { startService as startBuiltService } from '../../tests/service.mjs'
import { findChromium } from '../ready.mjs'

/** @typedef {{ name: string, value: number, limit?: number, unit: string }} Row */

export async function startService() {
  const folder = await mkdtemp(join(tmpdir(), 'bench-'))
  const { address, stop } = await startBuiltService({
    DATA_DIR: folder,
    SEED_LONG_CHAT: '100000',
    SEED_LONG_PLAZA: '10000',
    SEED_LONG_FEED: '10000',
    SEED_LONG_LEDGER: '100000',
  })
  return {
    address,
    async stop() {
      await stop()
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
    if (isLoggedIn) await logIn(context, address)
    return context.newPage()
  }

  return { openPage, close: () => browser.close() }
}
