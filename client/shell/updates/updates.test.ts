/*
 * Tests the update prompts through the mounted layers, with a faked service and, for the package,
 * a stubbed native bridge. The update state is one object for all tests, so the offers are cleared
 * after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { encodedAddress } from './appPackage.ts'
import { checkAppUpdate } from './appUpdate.ts'
import { checkFrontendUpdate } from './frontendUpdate.ts'
import UpdateLayers from './UpdateLayers.vue'
import { updateState } from './updateState.ts'

afterEach(() => Object.assign(updateState, { updateInfo: undefined, frontend: undefined }))

test('an address is encoded once', () => {
  // The escape `%2B` stays as it is, while the lone `%` at the end becomes `%25`.
  expect(encodedAddress('https://a.cn/新 版.apk?sign=a%2Bb&n=5%')).toBe(
    'https://a.cn/%E6%96%B0%20%E7%89%88.apk?sign=a%2Bb&n=5%25',
  )
})

/**
 * Goes as far as the tap that starts the download. `progress` then answers each poll with the JSON
 * text that the phone application would give.
 */
async function startForcedUpdate(progress: () => string) {
  const installDownloadedApk = vi.fn<() => void>()
  vi.stubGlobal('AndroidBridge', {
    startApkDownload: () => {},
    getDownloadProgress: progress,
    installDownloadedApk,
  })
  fakeService({
    'GET /api/app/version': { version: '1.0' },
    'POST /api/app/check-update': {
      has_update: true,
      version: '2.0',
      force: true,
      download_url: 'https://a.cn/a.apk',
    },
  })
  await checkAppUpdate()
  const mounted = await mountScreen(UpdateLayers)
  expect(mounted.page.text()).toContain('暂无更新说明')
  expect(mounted.page.text()).not.toContain('稍后再说')
  await mounted.tap('立即更新')
  return { ...mounted, installDownloadedApk }
}

test('a finished download is installed once, and the prompt closes after it', async () => {
  const answers = ['{"status":"downloading","percent":40}']
  // The first poll reports 40 percent, the later ones a finished download.
  const { page, wait, installDownloadedApk } = await startForcedUpdate(
    () => answers.shift() ?? '{"status":"completed"}',
  )
  await wait(800)
  expect(page.text()).toContain('下载中 40%')
  // 800 ms lead to the second poll and 500 ms to the installation; the prompt stays for another
  // 1500 ms after that.
  await wait(800 + 500)
  expect(page.text()).toContain('下载完成，正在安装...')
  await wait(1500)
  expect(installDownloadedApk).toHaveBeenCalledOnce()
  expect(updateState.updateInfo).toBeUndefined()
})

test('a forced prompt can be closed when the download never reports', async () => {
  const { wait, toasts } = await startForcedUpdate(() => '')
  // 225 silent polls of 800 ms take 180 seconds, so the failure has shown one second later.
  await wait(181_000)
  expect([updateState.updateInfo, toasts()]).toEqual([undefined, ['下载失败，请重试']])
})

test('any other client version is offered, once a day, and a refused install stays open with its reason', async () => {
  const service = fakeService({
    'GET /api/frontend/version': { version: '2.0', update_url: '/manifest.json' },
    'GET /manifest.json': { version: '1.0', download_url: 'https://a.cn/a.zip' },
    'POST /api/frontend/update': refused(409, { error: '更新包校验失败' }),
  })
  const { page, tap, wait } = await mountScreen(UpdateLayers)
  await checkFrontendUpdate()
  // The first call has stored its time, so this one returns before it asks for anything.
  await checkFrontendUpdate()
  await wait(0)
  await tap('立即更新')
  expect(service.sent('GET /manifest.json')).toHaveLength(1)
  expect(service.bodies('POST */update')).toEqual([{ download_url: 'https://a.cn/a.zip', checksum: '' }])
  expect(page.text()).toContain('更新包校验失败')
})
