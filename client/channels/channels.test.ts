/*
 * Mounts the channel screens against a fake service and checks what they show and which requests
 * they send. Many tests change the service's answers between two taps, which stands for another
 * device acting or for an answer that got lost. Waiting gives the screens time to ask again.
 * Storage and the auto-read settings are reset before each test, so one that needs consent records
 * it first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import { fakeService, heldAnswer, offline, refused } from '../testing/fakeService.ts'
import { mountScreen } from '../testing/mountScreen.ts'
import ChatAccess from './ChatAccess.vue'
import ChannelRiskDialog from './consent/ChannelRiskDialog.vue'
import {
  grantConsent,
  hasChannelConsent,
  hasConsent,
  markPanelTipSeen,
  recordChannelConsent,
} from './consent/consent.ts'
import QqBind from './qq/QqBind.vue'
import WechatBind from './wechat/WechatBind.vue'

/**
 * The official role comes second on purpose of the login test, which can so tell it from simply
 * the first in the list.
 */
const roles = [
  { slug: 'a1', name: '苏晚', type: 'agent' },
  { slug: 'yun', name: '云', official: true },
]
/**
 * These are the answers to start from; a test replaces single ones through `service.answer`.
 */
const wechatService = (state: object) =>
  fakeService({
    'GET /api/wechat/state': state,
    'GET /api/wechat/roles': { roles },
    'POST /api/wechat/*': { ok: true },
  })

beforeEach(() => {
  localStorage.clear()
  autoReadStore.autoReadByAgent = {}
  // Comes after the clearing, which could otherwise undo it.
  markPanelTipSeen()
})

test('a channel’s consent keeps its first time and the general one; a new general one drops it', () => {
  // The time 5 is the one to keep: recording QQ again must not replace it with the present.
  const stored = { agree: true, version: '1.1', qq: { ts: 5, agree: true } }
  localStorage.setItem('rerev_channel_consent', JSON.stringify(stored))
  recordChannelConsent('qq')
  recordChannelConsent('wechat')
  expect(JSON.parse(localStorage.getItem('rerev_channel_consent') ?? '')).toMatchObject(stored)
  // The stored general consent doesn't count as given, although its `agree` is true, while
  // WeChat's new one does.
  expect([hasConsent(), hasChannelConsent('wechat')]).toEqual([false, true])
  grantConsent()
  expect([hasConsent(), hasChannelConsent('wechat')]).toEqual([true, false])
})

test('agreeing needs the text read to within 8 pixels, anew at each opening', async () => {
  // A DOM without layout reports a visible height of 0, so only the total needs faking. Scrolled
  // to 491 of 500 leaves 9 pixels, one too many; 492 leaves 8, which is enough.
  vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(500)
  const { screen, page, tap } = await mountScreen(ChannelRiskDialog, { props: { open: true } })
  for (const [top, agreements] of [
    [491, undefined],
    [492, [[]]],
  ] as const) {
    page.get('.sheet-body').element.scrollTop = top
    await page.get('.sheet-body').trigger('scroll')
    await tap('我已阅读并同意')
    // Undefined means that the event was not sent at all, and `[[]]` that it was sent once without
    // arguments.
    expect(screen.emitted('agree')).toEqual(agreements)
  }
  // The same component is closed and opened again, as a fresh mount would start unread in any
  // case.
  await screen.setProps({ open: false })
  await screen.setProps({ open: true })
  expect(page.text()).toContain('继续下滑读到底，才能同意')
})

test('a minor’s consent is not recorded, and refusing leaves the overview', async () => {
  localStorage.setItem('rerev_age_confirm_v1', JSON.stringify({ adult: false }))
  // Both a pause and a lapsed login apply, and the login must win. The missing role name and
  // `sent` show their fallbacks.
  wechatService({ bound: true, paused: true, stats: { need_relogin: true, recv: 2 } })
  const { page, tap, router } = await mountScreen(ChatAccess, { at: '/chat-access' })
  expect(page.text()).toContain('还没选角色 · 收 2 / 发 0需重新登录')
  await tap('我已阅读并同意')
  expect(hasConsent()).toBe(false)
  await tap('微信接入')
  await tap('先不开启')
  expect(router.currentRoute.value.path).toBe('/')
})

test('a WeChat login counts down, passes on a code, and shows its failure', async () => {
  recordChannelConsent('wechat')
  const service = wechatService({})
  // 75 seconds left must read 1:15. The refusal of the code has an empty body, so the screen has
  // to find its own words for it.
  const login = { phase: 'need_verifycode', need_verifycode: true, qrcode_img_content: 'code', remaining: 75 }
  service.answer({
    'GET /api/wechat/bind/status': { login },
    'POST /api/wechat/bind/verify': refused(400, {}),
  })
  const { page, tap, wait } = await mountScreen(WechatBind)
  await tap('开始绑定')
  await wait(50)
  // Nobody has chosen a character, so the login saves the official one.
  expect(service.bodies('POST /api/wechat/role')).toEqual([{ slug: 'yun' }])
  expect(page.text()).toContain('剩余 1:15，过期自动换新。')
  // The service would still answer 75, so 1:14 shows that the screen counts down by itself between
  // two requests.
  await wait(1000)
  expect(page.text()).toContain('剩余 1:14')
  await page.get('input').setValue(' 123 ')
  await tap('提交')
  // The spaces around the typed code are gone.
  expect(service.bodies('POST */verify')).toEqual([{ code: '123' }])
  expect(page.text()).toContain('提交失败')

  service.answer({ 'GET /api/wechat/bind/status': { login: { ...login, phase: 'error', error: '已过期' } } })
  await wait(6000)
  expect(page.find('img').exists()).toBe(false)
  expect(page.text()).toContain('已过期')
  // One request at the start and one that brought the error: after a failed login the asking ends.
  expect(service.sent('GET */bind/status')).toHaveLength(2)
})

test('a WeChat code whose cancelling the service never heard of is shown again, since it can still be bound', async () => {
  recordChannelConsent('wechat')
  const service = wechatService({})
  const login = { phase: 'scaned', qrcode_img_content: 'code', remaining: 75 }
  // Cancelling fails while the login goes on, so the next status has to bring the scanned code
  // back.
  service.answer({ 'GET /api/wechat/bind/status': { login }, 'POST /api/wechat/bind/cancel': offline })
  const { page, tap, wait } = await mountScreen(WechatBind)
  await tap('开始绑定')
  await wait(50)
  await tap('取消')
  await wait(1500)
  expect(page.text()).toContain('已扫码，请在微信里确认')

  // This time only the answer is lost
  service.answer({ 'GET /api/wechat/bind/status': { login: { phase: 'idle' } } })
  // Cancelling still rejects, but the status now says idle, which is enough to return to the
  // start.
  await tap('取消')
  await wait(4000)
  expect(page.text()).toContain('开始绑定')
  // The count is taken once the login is over, and a further four seconds must not raise it.
  const asked = service.sent('GET */bind/status').length
  await wait(4000)
  expect(service.sent('GET */bind/status')).toHaveLength(asked)
})

test('a channel that another device has bound is shown, and keeps its character', async () => {
  recordChannelConsent('wechat')
  const service = wechatService({})
  const { page, tap, wait } = await mountScreen(WechatBind)
  // Answered only after mounting, so the screen still believes that the channel is unbound when
  // the button is tapped.
  service.answer({ 'GET /api/wechat/state': { bound: true, slug: 'a1', role_name: '苏晚' } })
  await tap('开始绑定')
  await wait(50)
  // Neither a login was started nor a role saved, which would have replaced the other device's
  // choice.
  expect(service.sent('POST *')).toEqual([])
  expect(page.text()).toContain('苏晚')
})

test('a character chosen for QQ speaks there only as the account has it, not as this device remembers', async () => {
  autoReadStore.setAutoReadFor('a1', true, true)
  // QQ calls the character "agent:a1" and the chat route plain "a1", so the screen has to
  // translate between them. The account's false must win over the true set on this device.
  const service = fakeService({
    'GET /api/qq/state': { bound: true, roleId: '' },
    'GET /api/qq/roles': { roles: [{ slug: 'agent:a1', name: '苏晚', type: 'agent' }] },
    'GET /api/chat/a1/auto-read': { auto_read: false },
    'POST /api/qq/role': { ok: true },
  })
  const { tap } = await mountScreen(QqBind)
  await tap('未选角色')
  await tap('苏晚')
  await tap('保存角色')
  expect(service.bodies('POST /api/qq/role')).toEqual([{ slug: 'agent:a1', autoRead: false }])
})

test('the voice switch of QQ leaves the character that another device has chosen', async () => {
  const bound = { bound: true, roleId: 'agent:a1', autoRead: false }
  const service = fakeService({ 'GET /api/qq/state': bound, 'POST /api/qq/role': { ok: true } })
  const { tap } = await mountScreen(QqBind)
  // From here on the account has a2, while the screen still shows a1.
  service.answer({ 'GET /api/qq/state': { ...bound, roleId: 'agent:a2' } })
  await tap('自动朗读')
  // The first tap finds the other character and saves nothing; the second one applies to a2, which
  // is now known.
  expect(service.bodies('POST /api/qq/role')).toEqual([])
  await tap('自动朗读')
  expect(service.bodies('POST /api/qq/role')).toEqual([{ slug: 'agent:a2', autoRead: true }])
})

test('a new login without consent leaves the channel bound', async () => {
  const service = wechatService({ bound: true, slug: 'a1', stats: { need_relogin: true } })
  const { page, tap } = await mountScreen(WechatBind)
  await tap('重新扫码')
  expect(page.text()).toContain('请先阅读并勾选下面的知情同意')
  // No request at all also means no unbinding, which would have cost the user the old binding
  // without giving a new one.
  expect(service.sent('POST *')).toEqual([])
})

test('a new login leaves alone what another device has done: its login, or the character that it has chosen', async () => {
  recordChannelConsent('wechat')
  const lapsed = { bound: true, slug: 'a1', stats: { need_relogin: true } }
  const service = wechatService(lapsed)
  const { tap, wait } = await mountScreen(WechatBind)
  // Another device has logged in again, so the login no longer lapses and the tap must leave it
  // alone.
  service.answer({ 'GET /api/wechat/state': { ...lapsed, slug: 'a2', stats: {} } })
  await tap('重新扫码')
  expect(service.sent('POST *')).toEqual([])

  // The login lapses once more, now with a2. The wait lets the screen take this state in before
  // the next tap.
  service.answer({ 'GET /api/wechat/state': { ...lapsed, slug: 'a2' } })
  await wait(5000)
  service.answer({
    'POST /api/wechat/unbind': () => {
      // The state changes together with the unbinding, as the new login goes on from an unbound
      // channel.
      service.answer({ 'GET /api/wechat/state': { bound: false, slug: 'a2' } })
      return { ok: true }
    },
  })
  await tap('重新扫码')
  await wait(50)
  // The character bound last is kept, neither a1 from the mount nor the official default.
  expect(service.bodies('POST /api/wechat/role')).toEqual([{ slug: 'a2' }])
})

test("WeChat's voice is shown as the account has it, and switched for no other character than the one shown", async () => {
  // Null means that WeChat follows the app's own auto-read setting, which is on for a1.
  const bound = { bound: true, slug: 'a1', voice_reply: null }
  const service = wechatService(bound)
  service.answer({ 'GET /api/chat/a1/auto-read': { auto_read: true } })
  const { page, tap } = await mountScreen(WechatBind)
  expect(page.text()).toContain('跟随 App 内自动朗读（现在开）')
  // The tap was meant for a1, so it may not switch a2. The screen shows a2's setting instead,
  // which is off.
  service.answer({ 'GET /api/wechat/state': { ...bound, slug: 'a2' } })
  await tap('语音朗读')
  expect(service.sent('POST *')).toEqual([])
  expect(page.text()).toContain('跟随 App 内自动朗读（现在关）')
})

test('an unbinding that failed is told, since the messenger goes on charging', async () => {
  const service = wechatService({ bound: true, slug: 'a1' })
  service.answer({ 'POST /api/wechat/unbind': offline })
  const { page, tap } = await mountScreen(WechatBind)
  await tap('解绑微信')
  await tap('解绑')
  expect(page.text()).toContain('没能解绑，角色仍会在微信里回复')
})

test.each([
  ['a pause', ['自动回复'], '暂停失败', { paused: true }],
  ['a voice switched on', ['语音朗读'], '保存失败', { voice_reply: true }],
  ['an unbinding', ['解绑微信', '解绑'], '没能解绑', { bound: false }],
])(
  '%s whose answer was lost stops being called failed, since a second tap would undo it',
  async (_, taps, failed, changed) => {
    // Each row taps its way to one write that ends offline, then lets the state show that the
    // write took effect after all.
    const state = { bound: true, slug: 'a1', voice_reply: false }
    const service = wechatService(state)
    service.answer({ 'POST /api/wechat/*': offline })
    const { page, tap, wait } = await mountScreen(WechatBind)
    for (const name of taps) await tap(name)
    expect(page.text()).toContain(failed)
    // The fresh state matches what the user wanted, so the message of failure has to go.
    service.answer({ 'GET /api/wechat/state': { ...state, ...changed } })
    await wait(5000)
    expect(page.text()).not.toContain(failed)
  },
)

test('refused switches go back and say so', async () => {
  autoReadStore.setAutoReadFor('a1', true, true)
  // Null together with auto-read on this device makes the voice switch start on, so three switches
  // are on before the taps.
  const service = wechatService({ bound: true, slug: 'a1', voice_reply: null })
  service.answer({ 'POST /api/wechat/*': refused(409, { error: '现在不行' }) })
  const { page, tap } = await mountScreen(WechatBind)
  for (const name of ['自动回复', '分段发送', '语音朗读']) await tap(name)
  // Still three: each refused switch has gone back to on.
  expect(page.findAll('[role="switch"][aria-checked="true"]')).toHaveLength(3)
  // The refusal carries the same text for each request, yet only the pause shows it; the other two
  // use their own words.
  expect(page.findAll('[role="alert"]').map((line) => line.text())).toEqual([
    '现在不行',
    '保存失败，请重试',
    '保存失败',
  ])
  expect(page.text()).toContain('跟随 App 内自动朗读（现在开）')
})

test('the keep-alive guide keeps its marks over brands, and opens both system screens', async () => {
  const openPermissionSettings = vi.fn<(type: string) => void>()
  // Stands in for the bridge of the Android app, which a browser lacks.
  vi.stubGlobal('AndroidBridge', { openPermissionSettings })
  wechatService({})
  const { page, tap, wait } = await mountScreen(WechatBind)
  for (const name of ['去设置', '下一步', '下一步', '鸿蒙5+']) await tap(name)
  expect(page.text()).toContain('第 1 步 / 共 3 步')
  // Two steps were marked before the brand was changed. The guide starts again at step 1, but both
  // marks are still there.
  expect(page.text().match(/已设好/g)).toHaveLength(2)
  for (const name of ['下一步', '下一步', '我知道了，去系统设置']) await tap(name)
  expect(openPermissionSettings.mock.calls).toEqual([['battery']])
  await wait(800)
  // The second screen is opened later than the first, hence the wait between the two checks.
  expect(openPermissionSettings).toHaveBeenLastCalledWith('autostart')
})

test('opening QQ switches no voice on, and a switch that fails stays and says so', async () => {
  autoReadStore.setAutoReadFor('a1', true, true)
  // The account has the voice off and this device has it on; merely opening the screen must not
  // carry one over to the other.
  const service = fakeService({
    'GET /api/qq/state': { bound: true, roleId: 'agent:a1', autoRead: false },
    'POST /api/qq/role': { ok: true },
  })
  const { page, tap, wait } = await mountScreen(QqBind)
  expect(service.sent('POST /api/qq/role')).toEqual([])
  await tap('自动朗读')
  expect(page.text()).toContain('开：发语音条')
  service.answer({ 'POST /api/qq/role': offline })
  await tap('自动朗读')
  await wait(100)
  expect(page.text()).toContain('开：发语音条')
  expect(page.text()).toContain('没能关闭语音回复，现在仍发语音条：连不上服务，请重试')
  // Both taps reached for the service: the first switched on, the second tried to switch off and
  // failed.
  expect(service.bodies('POST /api/qq/role').map(({ autoRead }) => autoRead)).toEqual([true, false])
  // The device's own setting isn't touched by QQ's switch.
  expect(autoReadStore.isAutoRead('a1')).toBe(true)
})

test('QQ shows a new code while bound, and renews it once', async () => {
  recordChannelConsent('qq')
  // Two answers held back let two polls be open at the same time, so both can report the same
  // expired code.
  const [poll, latePoll] = [heldAnswer(), heldAnswer()]
  const service = fakeService({
    'GET /api/qq/state': { bound: true, roleId: 'agent:a1', costPerMessage: 0 },
    'POST /api/qq/*': { qrUrl: 'code', sessionId: 's' },
    'GET /api/qq/bind/poll': poll.answer,
  })
  const { page, tap, wait } = await mountScreen(QqBind)
  // A price of 0 is shown as such and not taken for a missing one.
  expect(page.text()).toContain('0 分')
  await tap('重新绑定')
  expect(page.find('img[alt="二维码"]').exists()).toBe(true)
  await wait(2600)
  // Set after the first poll has gone out, so only a later one gets the second held answer.
  service.answer({ 'GET /api/qq/bind/poll': latePoll.answer })
  await wait(2500)
  poll.give({ status: 'expired' })
  await wait(100)
  latePoll.give({ status: 'expired' })
  await wait(100)
  // One start for the tap and one for the renewal; the late second report of expiry must not cause
  // a third.
  expect(service.sent('POST */bind/start')).toHaveLength(2)
})
