import { defineConfig } from '@playwright/test'
import { findChromium } from './tools/ready.mjs'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.spec.ts',
  outputDir: 'test-results',
  fullyParallel: true,
  workers: 4,
  reporter: [['list']],
  // Only failing tests wait this long; a busy machine must not fail healthy ones
  timeout: 60_000,
  expect: { timeout: 12_000 },
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    launchOptions: { executablePath: findChromium() },
  },
})
