/*
 * Changes settings and looks for them after a reload, in the user's pages and in the developer
 * console, and then tests the guides and dialogs that stand in the way at certain moments. Where
 * time matters the page's clock is replaced before the page opens, and where the service must be
 * out of reach its requests are aborted.
 */
import { DEVELOPER } from '../support/login.mjs'
import { errorsOf, expect, test } from '../support/support.ts'

test('a theme and a tier that were chosen are still there after a reload', async ({ page, newUser }) => {
  const errors = errorsOf(page)
  await newUser(page)
  await page.goto('/#/settings-hub')
  await page.getByRole('button', { name: /外观与主题/ }).click()
  await page.getByRole('button', { name: /松烟底/ }).click()
  await expect(page.getByText('已切换到夜间模式')).toBeVisible()

  await page.goto('/#/account/context')
  await page.getByRole('button', { name: /高级档/ }).click()
  await expect(page.getByText('默认档位已切换')).toBeVisible()
  await page.reload()
  // The costs come from the chosen tiers: 6 credits a round for the general one here, 8 for the
  // single character's own below.
  await expect(page.getByText('40 轮上下文 · 主聊 6 积分/轮')).toBeVisible()
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'night')
  await page.getByText('按角色').click()
  const character = page.getByRole('button', { name: /顾砚/ })
  await character.click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /专业档/ })
    .click()
  await expect(character).toHaveText(/8 积分\/轮\s*专业档/) // Though nobody has talked with him yet

  await page.goto('/#/settings-hub')
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.locator('.app-root')).toHaveCount(0)
  expect(errors).toEqual([])
})

test('the developer console stores a model behind its gate, and never shows the key again', async ({
  page,
  newUser,
}) => {
  await newUser(page)
  // Needed twice, as a reload closes the gate again.
  const unlock = async () => {
    await page.getByPlaceholder('开发者账号').fill(DEVELOPER.account)
    await page.getByPlaceholder('密码').fill(DEVELOPER.password)
    await page.keyboard.press('Enter')
  }
  await page.goto('/#/developer')
  await unlock()
  await expect(page.getByLabel('模型 ID').first()).toHaveValue('deepseek-v4-flash')
  await page.getByLabel('服务商').selectOption('zhipu')
  await page.getByLabel('API Key').first().fill('sk-secret')
  await page.getByRole('button', { name: /保存模型配置/ }).click()
  await expect(page.getByText('已保存', { exact: true })).toBeVisible()

  await page.reload()
  await unlock()
  // Only the provider and the key were entered, so this model came with the choice of the
  // provider.
  await expect(page.getByLabel('模型 ID').first()).toHaveValue('glm-4-flash')
  // The dots tell that a key is stored; its text must not come back to the page.
  await expect(page.getByLabel('API Key').first()).toHaveValue('••••••••')
})

test('the home screen explains itself once', async ({ page, newUser }) => {
  await newUser(page, { storage: { rerev_pg_done_home: '' } })
  await page.goto('/')
  // The cards come in this order, and the button changes its name on the way, so the click accepts
  // both names.
  for (const title of ['昼夜切换', '桌面整理', '添加角色到首页']) {
    await expect(page.locator('.page-guide.has-ring')).toContainText(title)
    await page.getByRole('button', { name: /下一步|知道了/ }).click()
  }
  expect(await page.evaluate(() => localStorage.getItem('rerev_pg_done_home'))).toBe('1')
})

test('the form for a new profile waits for the end of a first meeting', async ({ page, newUser }) => {
  await page.clock.install()
  // Set up before anything is opened, so that the answer can't arrive unnoticed.
  const isRead = page.waitForResponse('**/api/settings')
  await newUser(page, { isFirstRun: true, storage: { rerev_age_confirm_v1: '{"adult":true,"time":1}' } })
  await page.goto('/#/intro/zoririduv')
  await isRead
  await expect(page.getByText('轻触继续')).toBeVisible()
  // A minute passes in the middle of the meeting. Had the form come up over it by then, the click
  // on the skip button couldn't get through.
  await page.clock.fastForward(60_000)
  await page.getByRole('button', { name: '跳过' }).click()
  await expect(page.getByText('完善你的资料')).toBeVisible()
})

test("with the service down, the platform's dialog asks before the logout", async ({ page, newUser }) => {
  await newUser(page)
  await page.goto('/#/settings-hub')
  const logout = page.getByRole('button', { name: '退出登录' })
  // The page must have loaded completely enough to show the button before its requests are cut
  // off.
  await logout.waitFor()
  await page.route(/\/api\/|\/Questions-/, (route) => route.abort())

  for (const answer of ['dismiss', 'accept'] as const) {
    // The listener has to be there before the click, since a native dialog holds up the page until
    // it is answered. After the dismissal the button must still be there for the second round,
    // which proves that the user stayed logged in.
    const answered = page.waitForEvent('dialog').then((dialog) => dialog[answer]())
    await logout.click()
    await answered
  }
  await expect(page.locator('.app-root')).toHaveCount(0)
})
