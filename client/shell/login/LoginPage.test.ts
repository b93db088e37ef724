/*
 * Mounts the whole login page against a scripted service and drives it as a user would, by button
 * text and field placeholders. The helper open returns those actions together with asked, the list
 * of state-changing requests, so a test can compare what was sent and in what order. Results are
 * read from the logged-in event, the device storage, the page's text and the dialogs in the layers
 * element. One-tap tests add a stubbed AndroidBridge that answers through a window callback.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { findStoredLogin } from '../app/storedLogin.ts'
import { tokenWith } from '../testLogin.ts'
import LoginPage from './LoginPage.vue'

const token = tokenWith({ user_id: 7 })

/** The page, with a service that gives these answers by the end of the path. */
function open(answers: Record<string, object>, hasAgreed = true) {
  // GET requests are left out, so the profile read that ends a login doesn't show up here. Paths
  // without an answer are refused with success false rather than failing the test.
  const asked: [path: string, body: unknown][] = []
  fakeService({
    '*': ({ method, url, body }) => {
      const path = url.replace('/api/server/', '')
      if (method !== 'GET') asked.push([path, body])
      return answers[path] ?? { success: false }
    },
  })
  // Has to come before the mount, as the page reads the stored agreement once when it is created;
  // without it enter turns a login away before any request.
  if (hasAgreed) deviceStorage.setText('rerev_tos_agreed', '1')
  const page = mount(LoginPage, { attachTo: document.body })
  const find = (kind: string, text: string) => {
    const found = page.findAll(kind).find((one) => one.text().startsWith(text))
    if (!found) throw new Error(`Nothing says ${text}`)
    return found
  }
  return {
    page,
    asked,
    press: async (text: string) => {
      await find('button', text).trigger('click')
      await formsLoaded()
    },
    type: (fields: Record<string, string>) => {
      for (const [label, entry] of Object.entries(fields)) {
        // Matching by the start of the placeholder keeps 新密码 apart from 确认新密码, which contains it.
        void page.find(`input[placeholder^="${label}"]`).setValue(entry)
      }
    },
    submit: async () => {
      await page.find('form').trigger('submit')
      await flushPromises()
    },
    loggedIn: () => page.emitted('logged-in')?.[0]?.[0],
  }
}

/** Forms behind a tap are loaded by it. */
const formsLoaded = async () => {
  await vi.dynamicImportSettled()
  await flushPromises()
}

/** What lies above the page, such as its dialogs. */
const layers = () => document.getElementById('layers')?.textContent ?? ''

beforeEach(() => {
  vi.stubGlobal('AndroidBridge', undefined)
})

test('an e-mail login is known by its address', async () => {
  const { press, type, submit, asked, loggedIn } = open({
    'login-by-email': { success: true, access_token: token },
  })
  await press('邮箱登录')
  type({ 邮箱: 'yu@a.cn', 验证码: '123456' })
  await submit()
  expect(asked).toEqual([
    ['login-by-email', { email: 'yu@a.cn', code: '123456', type: 'login', remember_me: true }],
  ])
  // The reply names no user and the profile read is refused, so the address serves as both name
  // and phone.
  expect(loggedIn()).toEqual({ username: 'yu@a.cn', phone: 'yu@a.cn', token })
  expect(deviceStorage.stamped('zq_server_username')?.data).toBe('yu@a.cn')
})

test('a registration names what is missing first, and checks the number before it registers', async () => {
  const { page, press, type, submit, asked, loggedIn } = open({
    'phone-login': { success: true, access_token: 'of the check' },
    register: { success: true, access_token: token },
  })
  await press('注册')
  await submit()
  expect(page.find('[role="alert"]').text()).toBe('请输入昵称')
  // The invite code is sent trimmed and in capitals: ' ab1 ' becomes 'AB1'. With the code still
  // empty, the form stops before the phone check.
  type({ 昵称: '雨', 手机号: '13800000000', 设置密码: 'paper1', 邀请码: ' ab1 ' })
  await submit()
  expect(page.find('[role="alert"]').text()).toBe('请输入验证码')
  expect(asked).toEqual([])

  type({ 验证码: '123456' })
  await submit()
  const phone = '13800000000'
  // phone-login goes first to prove the code. Its token, 'of the check', is dropped, and the login
  // below carries the one from register.
  expect(asked).toEqual([
    ['phone-login', { phone, code: '123456' }],
    [
      'register',
      { username: phone, phone, code: '123456', password: 'paper1', nickname: '雨', invite_code: 'AB1' },
    ],
  ])
  expect(loggedIn()).toEqual({ username: '雨', phone, token })
})

test('a refused registration leaves no login open', async () => {
  const { page, press, type, submit, asked, loggedIn } = open({
    'phone-login': { success: true, access_token: token },
    register: { success: false, error: '该手机号已注册，请直接登录' },
  })
  await press('注册')
  type({ 昵称: '雨', 手机号: '13800000000', 设置密码: 'paper1', 验证码: '123456' })
  await submit()
  expect(asked.map(([path]) => path)).toEqual(['phone-login', 'register', 'logout'])
  expect(page.find('[role="alert"]').text()).toBe('该手机号已注册，请直接登录')
  expect(loggedIn()).toBeUndefined()
})

test('a new password has to be typed twice when it replaces one', async () => {
  const { page, press, type, submit, asked } = open({ 'reset-password': { success: true } })
  await press('忘记密码')
  type({ 注册手机号: '13800000000', 验证码: '123456', 新密码: 'paper1' })
  // The first submit leaves the repeat empty, which this form counts as a difference, while
  // registration lets an empty repeat pass.
  await submit()
  expect(page.text()).toContain('两次密码输入不一致')
  expect(asked).toEqual([])
  type({ 确认新密码: 'paper1' })
  await submit()
  expect(asked.map(([path]) => path)).toEqual(['reset-password', 'logout'])
  expect(page.text()).toContain('忘记密码')
})

test.each<{ way: string; path: string; entries: Record<string, string> }>([
  { way: '注册', path: 'register', entries: { 昵称: '雨', 手机号: '13800000000', 设置密码: 'paper1' } },
  {
    way: '忘记密码',
    path: 'reset-password',
    entries: { 注册手机号: '13800000000', 新密码: 'paper1', 确认新密码: 'paper1' },
  },
])('a lost answer to $path is made up for by the next try, though the code is spent', async (one) => {
  const { page, press, type, submit, loggedIn } = open({})
  // Plays a service that did the work but whose answer got lost: isSet turns true just before
  // offline() is returned. From then on the code is refused by all paths but login and logout, so
  // the second submit can only succeed through a login with the password that was set.
  let isSet = false
  const refused = { success: false, error: '验证码错误或已过期' }
  fakeService({
    '*': ({ url }) => {
      const path = url.replace('/api/server/', '')
      if (path === 'login') return { success: isSet, access_token: token }
      if (path === 'logout') return { success: true }
      if (isSet) return refused
      if (path !== one.path) return { success: true }
      isSet = true
      return offline()
    },
  })
  await press(one.way)
  type({ ...one.entries, 验证码: '123456' })
  await submit()
  expect(page.find('[role="alert"]').text()).toMatch(/^无法连接服务器：/)
  await submit()
  expect(page.text()).not.toContain(refused.error)
  expect(Boolean(loggedIn())).toBe(one.path === 'register')
})

test('a service that can’t be reached is told under the form, and the next try is the same login', async () => {
  const { page, press, type, submit, loggedIn } = open({})
  const service = fakeService({ '*': offline })
  await press('邮箱登录')
  type({ 邮箱: 'yu@a.cn', 验证码: '123456' })
  await submit()
  expect(page.find('[role="alert"]').text()).toMatch(/^无法连接服务器：/)
  expect(page.find('button[type="submit"]').attributes('disabled')).toBeUndefined()

  service.answer({ '*': { success: true, access_token: token } })
  await submit()
  expect(loggedIn()).toBeTruthy()
  const [lost, again] = service.requests.map(({ headers }) => headers.get('Idempotency-Key'))
  expect(lost).toBeTruthy()
  expect(again).toBe(lost) // Else the code, which the lost one may have spent, would be refused
})

test('a one-tap login without a password opens nothing until it has one', async () => {
  const phone = '13800000000'
  // The bridge replies inside the call itself. Code '0' with a token is what carrierAnswer reads
  // as success.
  vi.stubGlobal('AndroidBridge', {
    requestPhoneAuth: () => window.__phoneAuthResult?.({ code: '0', token: 'carrier' }),
  })
  const reply = { success: true, phone, username: '雨', access_token: token, need_password: true }
  const { page, press, asked, loggedIn } = open({
    'phone-auth-login': reply,
    'set-password': { success: true },
  })
  await press('本机号码一键登录')
  expect(layers()).toContain('设置登录密码')
  // The token is stored already, yet the login is still pending: findStoredLogin must give
  // nothing, or half a login would pass for a finished one.
  expect(deviceStorage.text('rerev_logout_unheard')).toBeDefined()
  expect(deviceStorage.stamped('zq_token')?.data).toBe(token)
  expect(loggedIn()).toBeUndefined()
  expect(findStoredLogin()).toBeUndefined()

  // Closing the dialog gives the login up: the service is told to log out and the page says why.
  document.querySelector<HTMLElement>('#layers [aria-label="关闭"]')?.click()
  await flushPromises()
  expect(page.text()).toContain('请先设置登录密码，才能进入vu')
  expect(asked.at(-1)?.[0]).toBe('logout')

  await press('本机号码一键登录')
  // The dialog lies outside the mounted element, so its fields are filled through the document,
  // with an input event to make the new value known. The same text goes into all of them, so a
  // repeat matches.
  for (const field of document.querySelectorAll<HTMLInputElement>('#layers input')) {
    field.value = 'paper1'
    field.dispatchEvent(new Event('input'))
  }
  document.querySelector('#layers form')?.dispatchEvent(new Event('submit'))
  await flushPromises()
  expect(asked.at(-1)).toEqual(['set-password', { phone, new_password: 'paper1', access_token: token }])
  expect(loggedIn()).toEqual({ username: '雨', phone, token })
  expect(findStoredLogin()).toMatchObject({ token, name: '雨' })
  expect(deviceStorage.text('rerev_logout_unheard')).toBeUndefined()
})

test('without cellular data the other ways are offered', async () => {
  // Here the answer is JSON text, not an object as above; carrierAnswer accepts both and reads
  // '-5' as noCellular.
  vi.stubGlobal('AndroidBridge', { requestPhoneAuth: () => window.__phoneAuthResult?.('{"code":"-5"}') })
  const { page, press } = open({})
  await press('本机号码一键登录')
  expect(layers()).toContain('无法使用蜂窝数据')
  document.querySelector<HTMLElement>('#layers .kit-button')?.click()
  await flushPromises()
  expect(page.text()).toContain('密码登录')
})
