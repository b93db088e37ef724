/*
 * Checks what lies on top, what the policy pages let through and which colours are shown. Pages
 * are opened by their hash route, and the client's globals are called as strings evaluated in the
 * page. The tests about colours stop the clock at one moment, so that day and night don't depend
 * on when they run. `weakestContrast` is handed to the page and measures there, while the test
 * switches themes around it through localStorage.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './support/support.ts'

const route = (page: Page) => page.evaluate(() => location.hash)
/**
 * Tells whether the key found something to do: true when it closed a layer, false on the home
 * screen with nothing left to close.
 */
const pressBack = (page: Page) => page.evaluate('__rerevGoBack()')

test.beforeEach(({ page, newUser }) => newUser(page))

test('the back key closes one layer at a time, then leads to the page above', async ({ page }) => {
  await page.goto('/#/wechat')
  await expect(page.locator('.page-topbar')).toContainText('微信接入')
  // Not awaited, because the promise settles only when the question is answered; waiting here
  // would block the test. The back key answers it with false further down.
  const answer = page.evaluate('__rerevConfirm("解除绑定？")')
  await expect(page.getByRole('dialog')).toContainText('解除绑定？')
  await page.evaluate('openImagePreview("/sea.png")')
  await expect(page.getByLabel('图片预览')).toBeVisible()
  await page.evaluate('showChatcardAlert({})')
  await expect(page.getByText('畅聊卡已用完')).toBeVisible()

  expect(await pressBack(page)).toBe(true)
  await expect(page.getByText('畅聊卡已用完')).toBeHidden()
  // A question lies above a picture, whichever came first
  expect(await pressBack(page)).toBe(true)
  expect(await answer).toBe(false)
  await expect(page.getByLabel('图片预览')).toBeVisible()
  expect(await pressBack(page)).toBe(true)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // Three presses closed three layers, and the route is still the one from the start.
  expect(await route(page)).toBe('#/wechat')

  await page.getByRole('button', { name: '返回' }).first().click()
  // Polled, since the route changes some time after the click returns.
  await expect.poll(() => route(page)).toBe('#/chat-access')
  await pressBack(page)
  await expect.poll(() => route(page)).toBe('#/')
  await expect.poll(() => pressBack(page)).toBe(false)
})

test('a question opened from a sheet lies above it, and a text is taken as typed', async ({ page }) => {
  await page.goto('/#/chat/nobody')
  await page.getByRole('button', { name: '更多', exact: true }).first().click()
  await expect(page.getByRole('dialog', { name: '聊天设置' })).toBeVisible()
  // Left pending like the question above: Enter in the field settles it, and the text keeps the
  // spaces at both ends.
  const answer = page.evaluate('__rerevPrompt("新的名字", { title: "改名" })')
  const field = page.getByRole('textbox', { name: '改名' })
  await field.click()
  await field.fill(' 苏晚 ')
  await field.press('Enter')
  expect(await answer).toBe(' 苏晚 ')

  // Can be clicked only while the sheet is still open, so this also shows that the answer closed
  // the question alone.
  await page.getByText('收藏到首页').click()
  await expect(page.getByText('已收藏「')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('policy pages show our texts and nothing else that an address or a page may carry', async ({ page }) => {
  // Plain objects inherit a member called `constructor`, so a careless lookup by name would find
  // something. Here it has to end as not found, and under /account/policy as the user agreement.
  await page.goto('/#/policy/constructor')
  await expect(page.getByText('没有找到这份协议。')).toBeVisible()
  await page.goto('/#/policy/disclaimer')
  await expect(page.getByRole('article')).toContainText('AI 会出错')
  await page.goto('/#/account/policy/constructor')
  await expect(page.getByRole('heading', { name: '用户服务协议' })).toBeVisible()
  await expect(page.getByRole('article')).toContainText('这份协议管什么')

  // Answers in place of the policy page with things that must not get through: a style that would
  // hide everything, event handlers, a script link, a frame and a form. The plain paragraph and
  // the ordinary link have to survive.
  await page.route('**/privacy-policy.html', (request) =>
    request.fulfill({
      contentType: 'text/html',
      body: `<h1>隐私政策</h1><style>* { display: none }</style><p onclick="steal()">正文</p>
        <a href="javascript:steal()">一</a><a href="https://a.cn">二</a>
        <iframe src="/"></iframe><img src="x" onerror="steal()"><form action="/">三</form>`,
    }),
  )
  await page.goto('/#/account/policy/privacy-policy')
  const text = page.getByRole('article')
  await expect(text).toContainText('正文')
  // Asked after the text has appeared, since a count of 0 would hold for an empty article as well.
  await expect(text.locator('style, iframe, form, h1, [onclick], [onerror], [href^=javascript]')).toHaveCount(
    0,
  )
  await expect(text.getByRole('link', { name: '二' })).toHaveAttribute('rel', 'noopener')
})

test('the status bar has the colour of each page, and a chat has none of the dark page before it', async ({
  page,
}) => {
  // Only the date stands still; timers go on, so the page can still load and move.
  await page.clock.setFixedTime(new Date('2026-07-15T12:00:00+08:00'))
  // Has to be there before the page's own scripts run. The assignment to the undeclared `bar`
  // makes a global, which evaluate reads below.
  await page.addInitScript('AndroidBridge = { setStatusBarColor(colour) { bar = colour } }')
  for (const [path, colour] of [
    ['/settings', '#F4EFE3'],
    ['/', '#FFFFFF'],
    ['/me', '#F4EFE3'],
    ['/intro/nobody', '#0B0E14'],
    ['/chat/nobody', '#ffffff'],
  ]) {
    // Going to another hash keeps the document, so a colour left by one page is still there for
    // the next. That is why the chat directly follows the dark intro page.
    await page.goto(`/#${path}`)
    await expect.poll(() => page.evaluate('bar'), path).toBe(colour)
  }
})

test('a policy opened as a page of its own looks like the client, not like the system', async ({ page }) => {
  await page.clock.setFixedTime(new Date('2026-07-15T12:00:00+08:00'))
  // The system asks for dark while the client shows day, so the policy page can't get its colour
  // right by following the system.
  await page.emulateMedia({ colorScheme: 'dark' })
  await page.goto('/')
  await expect(page.locator(':root')).toHaveAttribute('data-theme', 'day')
  // Stored values take a moment to become visible to a new page
  await expect(async () => {
    await page.goto('/privacy-policy.html')
    // Kept short so that a page which started without the stored values is given up soon and
    // loaded afresh by toPass.
    await expect(page.locator('body')).toHaveCSS('color', 'rgb(35, 34, 29)', { timeout: 500 })
  }).toPass()
})

/** The weakest contrast among the texts and grounds that components combine. */
function weakestContrast() {
  // The function is sent to the page as source, so it can use nothing from this module; its
  // helpers have to stay inside it.
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })
  const probe = document.body.appendChild(document.createElement('i'))
  function brightness(name: string) {
    probe.style.color = `var(${name})`
    // NaN passes through every later step into Math.min, and no comparison with it holds, so the
    // test fails instead of passing unmeasured.
    if (!context) return Number.NaN
    // The probe resolves the variable to a colour, and the painted pixel turns whatever notation
    // that has into bytes.
    context.fillStyle = getComputedStyle(probe).color
    context.fillRect(0, 0, 1, 1)
    // Undoes the sRGB curve, giving 0 for a byte of 0 and 1 for 255. The divisor 3294.6 is 255 ×
    // 12.92, for the straight part near black. The fourth byte, alpha, is dropped.
    const [red = 0, green = 0, blue = 0] = [...context.getImageData(0, 0, 1, 1).data].map((part) =>
      part <= 10 ? part / 3294.6 : ((part / 255 + 0.055) / 1.055) ** 2.4,
    )
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  const contrast = (one: string, other: string) => {
    // Sorted so that the order of the arguments doesn't matter and the result is at least 1: black
    // and white give 1.05 / 0.05 = 21.
    const [dark = 0, light = 0] = [brightness(one), brightness(other)].sort((a, b) => a - b)
    return (light + 0.05) / (dark + 0.05)
  }
  const pairs = ['--paper', '--paper-raised', '--paper-sunk'].flatMap((ground) =>
    ['--ink', '--ink-soft'].map((ink) => contrast(ink, ground)),
  )
  return Math.min(...pairs, contrast('--green', '--paper'), contrast('--green-ink', '--green'))
}

test('text can be read in every theme, by day and by night', async ({ page }) => {
  await page.clock.setFixedTime(new Date('2026-07-15T12:00:00+08:00'))
  await page.goto('/#/policy/disclaimer')
  for (const theme of ['default', 'sakura', 'lavender', 'mint', 'moonlight', 'ocean', 'peach', 'galaxy']) {
    // The page takes the theme from storage as it starts, hence the reload after each change.
    await page.evaluate((id) => localStorage.setItem('theme_themeId', JSON.stringify(id)), theme)
    await page.reload()
    await expect(page.locator(':root')).toHaveAttribute('data-theme', 'day')
    // 4.5 is the least contrast that WCAG accepts for text of normal size at level AA.
    expect(await page.evaluate(weakestContrast), theme).toBeGreaterThanOrEqual(4.5)
  }

  await page.evaluate(() => {
    // The date is the day at which the clock was stopped. No reload follows: the sync call below
    // applies the stored mode to the open page.
    localStorage.setItem('theme_manualMode', JSON.stringify({ mode: 'night', date: '2026-07-15' }))
  })
  await page.evaluate('__syncGlobalTheme()')
  await expect(page.locator(':root')).toHaveAttribute('data-theme', 'night')
  expect(await page.evaluate(weakestContrast)).toBeGreaterThanOrEqual(4.5)
})
