import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { errorsOf, expect, test } from '../support/support.ts'

const offer = {
  has_update: true,
  version: '9.0.0',
  download_url: 'https://updates.example/app.apk',
  force: true,
}

test('a forced update stays on top of a later offer, and goes on to the installation', async ({
  page,
  newUser,
}) => {
  const errors = errorsOf(page)
  await newUser(page)
  // Must be registered before the goto below, because init scripts run ahead of the page's own
  // code on a load.
  await page.addInitScript(() => {
    const AndroidBridge = {
      startApkDownload: (address: string) => sessionStorage.setItem('download', address),
      getDownloadProgress: () => '{"status":"completed"}',
      installDownloadedApk: () =>
        sessionStorage.setItem('installed', sessionStorage.getItem('download') ?? ''),
    }
    Object.assign(window, { AndroidBridge })
  })
  const prompt = page.getByRole('dialog', { name: '重要更新，请立即更新' })
  // With sixty lines of changelog, the viewport checks below show that a long text does not push
  // the warning or the progress off the screen.
  await page.route('**/api/app/check-update', (route) =>
    route.fulfill({ json: { ...offer, changelog: '修复若干问题\n'.repeat(60) } }),
  )
  await page.route('**/api/frontend/version', (route) =>
    route.fulfill({ json: { version: '1', update_url: '/manifest' } }),
  )
  // The answer is held until the prompt is up, which makes the frontend offer the later of the
  // two.
  await page.route('**/manifest', async (route) => {
    await prompt.waitFor()
    await route.fulfill({ json: { version: '2' } })
  })
  await page.goto('/')
  // Only attached for now, since the prompt lies on top. Visibility is checked once the prompt is
  // gone.
  await expect(page.getByText('前端更新可用')).toBeAttached()
  await expect(prompt.getByText('不更新将无法继续使用')).toBeInViewport()

  // Escape must not close a forced prompt, or the next click would find no button.
  await page.keyboard.press('Escape')
  await prompt.getByRole('button', { name: '立即更新' }).click()
  await expect(prompt.getByText('下载完成，正在安装...')).toBeInViewport()
  await expect(prompt).toBeHidden()
  expect(await page.evaluate(() => sessionStorage.getItem('installed'))).toBe(offer.download_url)
  await expect(page.getByText('前端更新可用')).toBeVisible()
  expect(errors).toEqual([])
})

test('an announcement comes after a minute and a half, and is remembered once closed', async ({
  page,
  newUser,
  dataFolder,
}) => {
  const file = join(dataFolder, 'announcement.json')
  await newUser(page)
  // Has to come before the goto, so that the page sets its timers on the clock the test controls.
  await page.clock.install()
  await page.goto('/#/settings-hub')
  await page.getByRole('button', { name: '退出登录' }).waitFor()
  await writeFile(file, JSON.stringify({ id: 7, content: '新增朋友圈' }))
  try {
    await page.clock.fastForward(90_000)
    await expect(page.getByRole('dialog', { name: '更新公告' })).toContainText('新增朋友圈')
    await page.getByRole('button', { name: '我知道了' }).click()
    expect(await page.evaluate(() => localStorage.getItem('rerev-announce-seen'))).toBe('7')

    await page.reload()
    await page.getByRole('button', { name: '退出登录' }).waitFor()
    const asked = page.waitForResponse('**/announce-latest')
    await page.clock.fastForward(90_000)
    await asked
    await page.waitForTimeout(500) // It would open a moment after the answer
    await expect(page.getByRole('dialog')).toHaveCount(0)
  } finally {
    await writeFile(file, 'null') // The other flows of this worker share the service
  }
})
