/*
 * Covers the ways into an account: registering, a wrong password, a missing consent, a service
 * that doesn't answer and a login that runs out. The helpers fill in the form and move by the
 * client's router. The last test ends the login on the server behind the page's back, and compares
 * what the device keeps for the same user and for another one.
 */
import type { Page } from '@playwright/test'
import type { Router } from 'vue-router'
import { skipFirstRun } from '../support/login.mjs'
import { expect, test } from '../support/support.ts'

/**
 * Matches both wordings of the consent, the short one and the one that also says "read". The force
 * skips Playwright's check that the box can be clicked.
 */
const agree = (page: Page) => page.getByLabel(/^已(阅读并)?同意$/).check({ force: true })

async function logInWithPassword(page: Page, phone: string, password: string) {
  await page.getByLabel('手机号').fill(phone)
  await page.getByLabel('密码', { exact: true }).fill(password)
  await agree(page)
  await page.getByLabel('密码', { exact: true }).press('Enter')
}

const open = (page: Page, path: string) =>
  page.evaluate(async (to) => {
    const { __rerevRouter: router } = window as unknown as { __rerevRouter: Router }
    await router.push(to)
  }, path)
const openMe = (page: Page) => open(page, '/me')

async function logOut(page: Page) {
  await open(page, '/settings-hub')
  await page.getByRole('button', { name: '退出登录' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page.getByRole('tab', { name: '密码登录' })).toBeVisible()
}

test.beforeEach(({ context }) => skipFirstRun(context))

test('a new user registers with a code and is still there after a restart', async ({ page, sentCode }) => {
  await page.goto('/')
  await page.getByRole('tab', { name: '注册', exact: true }).click()
  await page.getByLabel('昵称').fill('小满')
  await page.getByLabel('手机号').fill('13712345678')
  await page.getByRole('button', { name: '获取验证码' }).click()
  await expect(page.getByText('验证码已发送')).toBeVisible()
  await page.getByLabel('验证码').fill(await sentCode('13712345678'))
  // 20 characters, more than the 16 allowed: the form has to say so and not cut a pasted password
  // silently. The next fill replaces it.
  await page.getByLabel('设置密码').fill('pasted-password-1234')
  await expect(page.getByText('密码最多16个字符')).toBeVisible()
  await page.getByLabel('设置密码').fill('paper1')
  await page.getByLabel('确认密码').fill('paper1')
  await agree(page)
  await page.getByRole('button', { name: '注 册' }).click()
  await expect(page.getByText('注册成功')).toBeVisible()

  await page.reload()
  await openMe(page)
  await expect(page.getByRole('heading', { name: '小满' })).toBeVisible()
  await open(page, '/shop')
  await expect(page.getByText('13712345678')).toBeVisible()
})

test('a service that is slow to say who is here keeps nobody out', async ({ page, newUser }) => {
  await newUser(page)
  // Installed before the page loads, so that the client's timers run on this clock.
  await page.clock.install()
  // A handler that neither answers nor aborts leaves the request hanging, as a stalled service
  // would.
  await page.route('**/api/server/startup-data', () => {})
  await page.goto('/')
  await expect(page.getByText('正在连接...')).toBeVisible()
  await page.clock.runFor(3000)
  await expect(page.locator('.app-root')).toBeVisible()
})

test('a wrong password is told under the form, not as an expired login', async ({ page, newUser }) => {
  const { phone } = await newUser(page)
  await page.goto('/')
  await logOut(page)
  await logInWithPassword(page, phone, 'wrong1')
  await expect(page.getByText('密码错误或手机号错误')).toBeVisible()
  // Looked at after the right message has appeared; earlier, a count of 0 would prove nothing.
  await expect(page.getByText('登录已过期')).toHaveCount(0)
})

test('nothing is sent before the user has agreed', async ({ page }) => {
  await page.goto('/')
  const sent: string[] = []
  // Listens from after the load, so that only what the form sets off is counted.
  page.on('request', (request) => request.method() === 'POST' && sent.push(request.url()))
  await page.getByLabel('手机号').fill('13800000000')
  await page.getByLabel('密码', { exact: true }).fill('paper-and-ink')
  await page.getByLabel('密码', { exact: true }).press('Enter')
  await expect(page.getByText('请先阅读并同意《用户服务协议》和《隐私政策》')).toBeVisible()
  // The same request in another wording, without the title marks: the user is told in two places.
  await expect(page.getByText('请先阅读并同意用户协议和隐私政策')).toBeVisible()
  expect(sent).toEqual([])
})

/** What belongs to the account on this device. */
const kept = (page: Page) =>
  page.evaluate(() => ['wx_my_agents', 'rerev_active_voice'].map((key) => localStorage.getItem(key)))

async function letLoginRunOut(page: Page, service: string) {
  const headers = { origin: new URL(service).origin }
  // Ends the login on the server with the context's cookies, while the open page learns nothing of
  // it. The origin is given by hand, as no page sends this request.
  await page.context().request.post('/api/server/logout', { data: {}, headers })
  // By way of the home screen, because the router ignores a push to the page that is already open,
  // and the second call starts from /me.
  await open(page, '/')
  await openMe(page)
  // Above the form, and as a toast
  await expect(page.getByText('登录已过期，请重新登录')).toHaveCount(2)
}

test('after a login has run out the same user finds everything again, another one finds nothing', async ({
  page,
  newUser,
  service,
}) => {
  // Made first, so that the page starts with the login of the user made second.
  const other = await newUser(page)
  const user = await newUser(page)
  await page.goto('/')
  await expect(page.locator('.app-root')).toBeVisible()
  const agents = JSON.stringify([{ id: 'a1', name: '阿砚' }])
  await page.evaluate((list) => {
    localStorage.setItem('wx_my_agents', list)
    localStorage.setItem('rerev_active_voice', 'mine')
  }, agents)

  await letLoginRunOut(page, service)
  // One request fails, once, around the expired login. The home screen must not still show that
  // failure after the new login.
  await page.route('**/api/server/chatcard-status', (route) => route.abort(), { times: 1 })
  await page.reload()
  // The toast went with the reload; the sentence above the form remains.
  await expect(page.getByText('登录已过期，请重新登录')).toHaveCount(1)
  await logInWithPassword(page, user.phone, user.password)
  await expect(page.locator('.app-root')).not.toContainText('没能加载')
  await openMe(page)
  await expect(page.getByRole('heading', { name: user.nickname })).toBeVisible()
  // The same user comes back, so the device's records must be untouched, unlike after the other
  // user's login below.
  expect(await kept(page)).toEqual([agents, 'mine'])

  await letLoginRunOut(page, service)
  await logInWithPassword(page, other.phone, other.password)
  await expect(page.locator('.app-root')).toBeVisible()
  expect(await kept(page)).toEqual([null, null])
  await openMe(page)
  await expect(page.getByRole('heading', { name: other.nickname })).toBeVisible()
  // The device may be empty and the list still have been sent to the service under the wrong
  // account, so the other user's characters are read there as well.
  const agentsOfOther = await page.context().request.get('/api/agent/profile/list')
  expect(await agentsOfOther.text()).not.toContain('阿砚')
})
