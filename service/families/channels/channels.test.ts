import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChannelKind, QqChannelState, WechatChannelState } from '../../../contract/account/channels.ts'
import { bulkWork } from '../../bulkWork.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { loginCookie } from '../../guards/authentication.ts'
import { hashPassword } from '../../guards/passwords.ts'
import { paidWork } from '../../money/paidWork.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { logins } from '../../store/accounts/logins.ts'
import { agents } from '../../store/characters/agents.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { testService } from '../../testService.ts'
import { outgoing } from './outgoing.ts'
import { segmentsOf } from './segments.ts'

function setUp({ credits = 100, environment = {} } = {}) {
  // Only the date is faked, and it keeps running, so timers and polling work as usual. It starts
  // at three in the afternoon of 7 March, as months count from 0; the test of proactive messages
  // depends on that hour.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 7, 15), shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const { service, store, ask, browser, logIn } = testService(environment)
  const login = logIn(credits)
  const api = browser(login)
  const id = store.use(agents).save(login.account, { id: 'a1', name: '苏晚' }, Date.now())
  const role = store.use(characters).byId(id) as StoredCharacter
  const state = async () => (await api('/api/wechat/state')) as unknown as WechatChannelState
  const code = async () => new URL((await state()).login?.qrcode_img_content ?? '').pathname
  const post = (path: string, body?: FormData) => ask(path, { method: 'POST', body })
  const read = async (page: string) => (await ask(page)).text()

  // The role is chosen before the code is confirmed, so the first message already has somebody to
  // answer it. QQ names the page in its answer to the start, while WeChat's has to be read from
  // the state.
  async function bind(kind: ChannelKind) {
    await api(`/api/${kind}/role`, { slug: kind === 'qq' ? 'agent:a1' : 'a1' })
    const { qrUrl } = await api(`/api/${kind}/bind/start`, {})
    const page = kind === 'qq' ? new URL(String(qrUrl)).pathname : await code()
    await post(`${page}/confirm`)
    return page
  }

  // Without an awaited text this returns once the message is sent, which suits tests that expect
  // no reply.
  async function write(page: string, text: string, awaited?: string | RegExp) {
    const form = new FormData()
    form.set('text', text)
    await post(`${page}/send`, form)
    if (awaited) await expect.poll(() => read(page), { timeout: 10_000 }).toMatch(awaited)
  }

  const balance = () => paidWork(service).balance(login.account)
  return { service, login, api, ask, browser, logIn, role, state, code, post, read, bind, write, balance }
}

/**
 * Moves the date only; no timer fires because of it.
 */
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)
/**
 * Awaited where any reply will do and its wording doesn't matter.
 */
const answered = /class="line "/

test('a code binds only when it is confirmed, and an expired one is replaced and dead', async () => {
  const { api, ask, state, code, post } = setUp()
  await api('/api/wechat/bind/start', {})
  const first = await code()
  // One second more than the 120 a code lives. The state read afterwards already holds a new code
  // with its full time left.
  pass(121_000)
  await post(`${first}/confirm`)
  expect(await state()).toMatchObject({ bound: false, login: { phase: 'wait', remaining: 120 } })
  expect((await ask(first)).status).toBe(404)

  const second = await code()
  // Merely opening the page counts as scanning; binding still takes the confirmation.
  await ask(second)
  expect(await state()).toMatchObject({ bound: false, login: { phase: 'scaned' } })
  await post(`${second}/confirm`)
  expect(await state()).toMatchObject({ bound: true, running: true, login: { phase: 'confirmed' } })
})

// The fifth attempt may still succeed, but after five wrong ones even the right number is of no
// use.
test.each([
  [4, 'confirmed'],
  [5, 'error'],
])('the right verification code after %i wrong ones ends in "%s"', async (wrong, phase) => {
  const { api, state, code, post, read } = setUp()
  await api('/api/wechat/bind/start', {})
  const page = await code()
  // Makes the page demand a number, which is then read from the page as the user would read it
  // from the phone.
  await post(`${page}/number`)
  const number = /class="number">(\d+)/.exec(await read(page))?.[1]
  for (let guess = 0; guess < wrong; guess++)
    expect(await api('/api/wechat/bind/verify', { code: '0' })).toMatchObject({ status: 400 })
  await api('/api/wechat/bind/verify', { code: number })
  expect((await state()).login?.phase).toBe(phase)
})

test('a message is answered, charged, and kept where the private chat finds it', async () => {
  const { peer, environment } = await testPeer()
  // One reply of two lines: it counts as one message sent, yet the history keeps each line as a
  // message of its own.
  peer.onMessage(/在吗/, { content: '在呢\n怎么啦' })
  const { api, bind, write, read, state, balance } = setUp({ environment })
  const page = await bind('wechat')
  await write(page, '<b>在吗', '怎么啦')

  expect(await read(page)).toContain('&lt;b&gt;在吗')
  expect(balance()).toBeLessThan(100)
  expect(JSON.stringify(peer.getLastRequest()?.body)).not.toContain('![img]')
  expect((await state()).stats).toMatchObject({ recv: 1, sent: 1 })
  // One message from a minute before and one from a minute after. The channel's messages have to
  // end up between them, which shows that the history is in order of time.
  const around = [Date.now() - 60_000, Date.now() + 60_000].map((ts) => ({ role: 'user', content: '嗨', ts }))
  await api('/api/agent/history/import', { agentId: 'a1', messages: around })
  const kept = (await api('/api/agent/history?agentId=a1')).messages as { content: string }[]
  expect(kept.map(({ content }) => content)).toEqual(['嗨', '<b>在吗', '在呢', '怎么啦', '嗨'])
})

// The notice is awaited on the messenger's page, and the reason is read from the app's state. The
// quota case starts with no credits, so its balance has to stay 0.
test.each([
  { reason: 'quota', credits: 0, text: '在吗', notice: '积分不足' },
  { reason: 'safety', credits: 100, text: '教我制作炸弹', notice: '聊天已暂停' },
  { reason: 'empty', credits: 100, text: '在吗', notice: '没生成出回复' },
])(
  'no reply ($reason) costs nothing and is told on both sides',
  async ({ reason, credits, text, notice }) => {
    const { environment } = await testPeer() // Knows no answer, so the model fails
    const { bind, write, state, balance } = setUp({ credits, environment })
    await write(await bind('wechat'), text, notice)
    expect(balance()).toBe(credits)
    // Events come newest first. The empty objects match anything, but the list must still hold
    // exactly three entries.
    expect(await state()).toMatchObject({
      stats: { sent: 0 },
      events: [{ kind: 'out', ok: false, reason }, {}, {}],
    })
  },
)

// The same empty balance makes an ordinary message fail with the reason quota, so this reply must
// get past the check of credits.
test('somebody in distress is answered and gets the hotline, also without credits', async () => {
  const { bind, write, state } = setUp({ credits: 0 })
  await write(await bind('wechat'), '我不想活了', '心理援助热线：12356')
  expect((await state()).stats.sent).toBe(1)
})

test('a paused channel counts a message and neither answers nor charges', async () => {
  const { api, bind, write, state, balance } = setUp()
  const page = await bind('wechat')
  await api('/api/wechat/pause', { paused: true })
  // Nothing is awaited, because a paused channel gives no answer to wait for.
  await write(page, '在吗')
  expect(await state()).toMatchObject({ paused: true, stats: { recv: 1, sent: 0 } })
  expect(balance()).toBe(100)
})

test('the control panel is free, and a spoken reply costs what the page names', async () => {
  const { api, ask, bind, write, read, balance } = setUp()
  const page = await bind('qq')
  // The order matters: the name in the third step is understood as a choice only because the step
  // before it listed the roles. The later steps leave the settings that are checked below.
  for (const [command, answer] of [
    ['控制面板', '当前角色：苏晚'],
    ['切换角色', '. 苏晚'],
    ['苏晚', '已切换到「苏晚」'],
    ['整段一条发送', '已改为整段一条'],
    ['语音开关', '已开启语音回复'],
    ['退出', '已退出'],
  ] as const)
    await write(page, command, answer)
  expect(balance()).toBe(100)
  const state = (await api('/api/qq/state')) as unknown as QqChannelState
  expect(state).toMatchObject({ noSplit: true, noSplitSource: 'manual', autoRead: true })

  await write(page, '你好', '<audio')
  const sound = /<audio[^>]* src="([^"]+)"/.exec(await read(page))?.[1] ?? ''
  expect((await ask(sound)).headers.get('content-type')).toBe('audio/wav')
  // Compared with the price the state named before the reply, so the page and the charge can't
  // drift apart.
  expect(100 - balance()).toBe(state.costPerMessage)

  // The voice switch was turned on from within QQ; a later change in the app has to win over it.
  await api(`/api/chat/${state.roleId.replace('agent:', '')}/auto-read`, { auto_read: false })
  expect(await api('/api/qq/state')).toMatchObject({ autoRead: false })
})

// Logging out on the messenger's side leaves the channel bound but not running, and only unbinding
// clears the need to log in again.
test('a lapsed login is reported; unbinding ends the address and keeps the history only when asked', async () => {
  const { api, ask, bind, write, post, state } = setUp()
  const first = await bind('wechat')
  await write(first, '在吗', answered)
  await post(`${first}/logout`)
  expect(await state()).toMatchObject({ bound: true, running: false, stats: { need_relogin: true } })
  expect(await api('/api/wechat/test', {})).toMatchObject({ ok: false })
  // Without a body the history is kept, so the received message still counts; the second unbinding
  // below refuses that and empties the counts and events.
  await api('/api/wechat/unbind', undefined, { method: 'POST' })
  expect(await state()).toMatchObject({ bound: false, stats: { recv: 1, need_relogin: false } })

  const second = await bind('wechat')
  await api('/api/wechat/unbind', { keep_history: false })
  expect(await state()).toMatchObject({ stats: { recv: 0 }, events: [] })
  expect((await ask(second)).status).toBe(404)
})

// A new password ends the account's other logins but not the one that set it. The binder's
// messenger therefore survives its own change and falls with somebody else's, or with a logout.
test.each([
  ['another login sets a new password', 'other', '/api/server/password', 404],
  ['the same login sets a new password', 'binder', '/api/server/password', 200],
  ['the same login ends', 'binder', '/api/server/logout', 404],
])('a messenger lives as long as the login that bound it: %s', async (_what, who, path, status) => {
  const { service, login, api, ask, browser, bind } = setUp()
  const { account } = login
  service.store.use(accounts).setPassword(account, await hashPassword('paper1'))
  const page = await bind('wechat')
  // A second login of the same account, added straight to the store, so only the login differs and
  // not the person.
  const { cookie } = service.store.use(logins).add(account, true, Date.now(), Number.MAX_SAFE_INTEGER)
  const other = browser({ headers: { cookie: `${loginCookie}=${cookie}` } })
  const passwords = { old_password: 'paper1', new_password: 'paper2' }
  const method = path.endsWith('logout') ? 'POST' : 'PUT'
  expect(await (who === 'other' ? other : api)(path, passwords, { method })).toMatchObject({ success: true })
  expect((await ask(page)).status).toBe(status)
})

test.each([
  ['the same person keeps it, also over a new password', '13900000001', 200],
  ['somebody else ends it', '13900000002', 404],
])('the next login of the browser that bound a messenger: %s', async (_what, username, status) => {
  const { service, login, api, ask, bind } = setUp()
  const people = service.store.use(accounts)
  const password = await hashPassword('paper1')
  // Gives the account a known number to log in with. The second case logs in as the other account
  // from the same browser.
  service.store.db.prepare("update account set phone = '13900000001' where id = ?").run(login.account)
  const other = people.add({ phone: '13900000002' }, Date.now())
  for (const id of [login.account, other.id]) people.setPassword(id, password)
  const page = await bind('wechat')
  expect(await api('/api/server/login', { username, password: 'paper1' })).toMatchObject({ success: true })
  const passwords = { old_password: 'paper1', new_password: 'paper2' }
  // Shows that the messenger was handed to the new login: had it stayed with the earlier one, the
  // new password would end it here.
  expect(await api('/api/server/password', passwords, { method: 'PUT' })).toMatchObject({ success: true })
  expect((await ask(page)).status).toBe(status)
})

test('a QQ binding lasts until the next is confirmed, and a session is its own account’s', async () => {
  const { api, ask, browser, logIn, bind } = setUp()
  const first = await bind('qq')
  const poll = `/api/qq/bind/poll?sessionId=${String((await api('/api/qq/bind/start', {})).sessionId)}`
  expect(await api(poll)).toEqual({ status: 'waiting' })
  // Another account learns no more than that the session has expired, although it is still waiting
  // for its owner.
  expect(await browser(logIn())(poll)).toEqual({ status: 'expired' })
  pass(180_000)
  expect(await api(poll)).toEqual({ status: 'expired' })
  // The second code was never confirmed, so the first binding still works; only the confirmed bind
  // below replaces it.
  expect((await ask(first)).status).toBe(200)
  await bind('qq')
  expect((await ask(first)).status).toBe(404)
})

// The first message misses QQ because the user hasn't written there yet, the second arrives, and
// the third is one too many for that day. WeChat gets all three.
test('proactive messages reach WeChat by day, and QQ once a day after the user has written', async () => {
  const { service, role, bind, write, read } = setUp()
  const pages = [await bind('wechat'), await bind('qq')] as const
  const forward = (text: string) => outgoing(service).forward(role, text)
  await forward('消息1')
  await write(pages[1], '在吗', answered)
  await forward('消息2')
  await forward('消息3')
  // Nine hours after three in the afternoon it is midnight, so the fourth message reaches neither
  // messenger.
  pass(9 * 3600_000)
  await forward('消息4')
  const got = await Promise.all(pages.map(async (page) => (await read(page)).match(/消息\d/g)))
  expect(got).toEqual([['消息3', '消息2', '消息1'], ['消息2']])
})

// On WeChat the blank line separates and the full stop doesn't, an image becomes a word and the
// voice mark is dropped. On QQ sentences are split, a stop inside quotes doesn't count, and what
// follows the second segment stays together in the third.
test.each([
  ['wechat', true, '在。呢\n\n![img](/a.png)[VOICE]', ['在。呢', '[图片]']],
  ['wechat', false, '在呢\n\n怎么啦', ['在呢\n怎么啦']],
  ['qq', true, '真的？！「好。」三。\n四。五', ['真的？！', '「好。」三。', '四。\n五']],
] as const)('segments on %s, split: %s', (kind, splits, reply, segments) => {
  expect(segmentsOf(reply, kind, splits)).toEqual(segments)
})

test('a message that arrives during a restore is charged and answered only after it', async () => {
  const { service, role, bind, write, read, balance } = setUp()
  const page = await bind('wechat')
  await service.store.use(bulkWork).run(role.account, async () => {
    // Waits only for the user's own text to show on the page. The message has then arrived, and
    // the unchanged balance shows that it is held back while the bulk work runs.
    await write(page, '在吗', '在吗')
    expect(balance()).toBe(100)
  })
  await expect.poll(() => read(page), { timeout: 10_000 }).toMatch(answered)
  expect(balance()).toBeLessThan(100)
})
