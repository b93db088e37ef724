/*
 * Tests the all-in-one settings page and two flows behind it. Some tests mount the whole page
 * against a fake service and tap texts; others mount a composable alone. They check what was sent,
 * what the user was told and what was stored.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService, refused } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { useSupplement } from '../flows/useSupplement.ts'
import Settings from './Settings.vue'
import { supplementReports } from './texts.ts'
import { usePasswords } from './usePasswords.ts'

// Restores the real `alert`, so the replacement from one test doesn't reach the next.
afterEach(() => vi.unstubAllGlobals())

function catchAlerts() {
  const alerts: string[] = []
  vi.stubGlobal('alert', (text: string) => alerts.push(text))
  return alerts
}

/**
 * `answers` is spread last, so a test can replace a default answer for the same request.
 */
async function openSettings(answers: Parameters<typeof fakeService>[0] = {}, at = '/settings') {
  const service = fakeService({
    'GET /api/settings': {},
    'POST /api/settings': { success: true },
    'GET /api/settings/data-path': { current: 'data' },
    'GET /api/version': { version: '1.0.0' },
    'GET /api/skills': [{ slug: 'lin', name: '林晚' }],
    'GET /api/agent/profile/list': { agents: [] },
    ...answers,
  })
  const mounted = await mountScreen(Settings, { at, route: '/settings' })
  await mounted.wait(50)
  return { ...mounted, service }
}

test('after a failed load a save writes the chosen theme and nothing else', async () => {
  // The settings request is refused from the start, so choosing the dark theme can't be saved at
  // that moment.
  const { service, tap, toasts } = await openSettings({ 'GET /api/settings': refused(400, {}) })
  expect(toasts()).toEqual(['加载设置失败'])
  await tap('深色')
  const stored = { font_size: 18, notify_on_reply: true, theme: 'light' }
  // The service recovers with a light theme. The one expected request keeps its other fields and
  // changes `theme` to "dark", which shows that the save builds on a newly read record.
  service.answer({ 'GET /api/settings': stored })
  await tap('保存设置')
  expect(service.bodies('POST /api/settings')).toEqual([{ ...stored, theme: 'dark' }])
})

test("the memory tip's link opens the tiers, in the service's order", async () => {
  const tiers = { pro: { rounds: 60, price: 8 }, free: { rounds: 10, price: 2 } }
  const { page } = await openSettings({ 'GET /api/user/context-tier': { tiers } }, '/settings?anchor=memory2')
  // "专业档" has to come before "基础档", as `pro` comes before `free` in the reply. The `s` flag lets
  // the pattern run across line breaks.
  expect(page.text()).toMatch(/专业档.*8 积分\/轮.*基础档/s)
})

test('a refused temperature is not shown as saved', async () => {
  const alerts = catchAlerts()
  // The refusal has to reach the alert with the service's own error, and the saved mark must stay
  // away.
  const { tap, page } = await openSettings({ 'PUT /api/skills/lin': refused(403, { error: '不能修改' }) })
  for (const text of ['创造力', '请选择角色', '林晚', '保存此角色创造力']) await tap(text)
  expect(alerts).toEqual(['保存失败: 不能修改'])
  expect(page.text()).not.toContain('已保存')
})

test('only text files are read, and only the status "ok" counts as a merge', async () => {
  const alerts = catchAlerts()
  // `success: true` would satisfy the account section's reports; `supplementReports` has no
  // `isMerged`, so the missing "ok" status makes this a refusal.
  const service = fakeService({ 'POST /api/skills/lin/supplement': { success: true } })
  const { state } = await mountComposable(() => useSupplement(supplementReports))
  state.form.slug = 'lin'
  await state.readSupplementFiles([new File(['x'], 'a.pdf'), new File(['爱喝茶'], 'b.TXT')])
  await state.submitSupplement()
  expect(state.form.fileNames).toBe('b.TXT')
  // The heading comes first because the blank lines before it are trimmed on sending.
  expect(service.bodies('POST */supplement')).toEqual([{ content: '--- 来自文件: b.TXT ---\n爱喝茶' }])
  expect(alerts).toEqual(['补充失败: 未知错误'])
})

// With a token the user name is stored; without one nothing is stored, and the message adds why
// the automatic login failed.
test.each([
  [{ access_token: 'token', username: '小满' }, '小满', '✅ 密码重置成功'],
  [{ auto_login_error: '太频繁' }, undefined, '✅ 密码重置成功（自动登录验证失败: 太频繁）'],
])('a password reset signs in when the reply brings a login: %o', async (reply, username, message) => {
  fakeService({ 'POST /api/server/reset-password': { success: true, ...reply } })
  const { reset } = (await mountComposable(usePasswords)).state
  Object.assign(reset.form, { phone: '13800000000', code: '1234', password: 'paper1', repeated: 'paper1' })
  await reset.submit()
  expect([deviceStorage.stamped('zq_username')?.data, reset.message.value]).toEqual([username, message])
})
