/*
 * Serves the web routes for an account's WeChat channel: its state, character, settings, login,
 * pause, test message and unbinding. What lasts is in the channel record and the login under way
 * is held by wechatLogins, so stateOf joins both into one answer. Reading the state isn't passive,
 * since logins.stateOf may replace an expired code; a client that polls /bind/status thereby keeps
 * the code fresh. The current character matters to the settings too, as it can lock splitting or
 * voice.
 */
import { type Context, Hono } from 'hono'
import * as v from 'valibot'
import type { WechatChannelState } from '../../../contract/account/channels.ts'
import { assertAdult } from '../../guards/adults.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { ownOrigin } from '../../guards/ownPages.ts'
import { Refusal } from '../../guards/refusal.ts'
import { readBytes } from '../../guards/requestBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import type { Login } from '../../store/accounts/logins.ts'
import { channels } from '../../store/chats/channels.ts'
import { bindings, canSpeak, isSplitLocked, slugOf } from './bindings.ts'
import { outgoing } from './outgoing.ts'
import { wechatLogins } from './wechatLogins.ts'

const Role = v.object({ slug: v.string() })
const Verification = v.object({ code: textUpTo(8) })
const Unbinding = v.object({ keep_history: v.optional(v.boolean(), true) })
const Pause = v.object({ paused: v.boolean() })
/**
 * A field that is left out keeps its stored value. For voice_reply, null is a value of its own: it
 * clears the user's choice, while true stores 1 and false stores 0.
 */
const Settings = v.object({
  split_messages: v.optional(v.boolean()),
  voice_reply: v.optional(v.nullable(v.boolean())),
})

export function wechat(service: Service) {
  const records = service.store.use(channels)
  const bound = bindings(service)
  const logins = wechatLogins(service)
  const routes = new Hono<{ Variables: { account: number; login: Login } }>()

  const channelOf = (c: Context) => records.of(c.get('account'), 'wechat')

  // Refuses with 409 unless an address is bound and its login hasn't lapsed, with a message of its
  // own for each case.
  function runningChannelOf(c: Context) {
    const channel = channelOf(c)
    if (!channel.address) throw new Refusal(409, '还没有绑定微信')
    if (channel.is_lapsed) throw new Refusal(409, '登录已失效，请重新扫码')
    return channel
  }

  // split_messages is the value in force for the current character, whereas voice_reply is the
  // stored choice, with null for none made. Without a character the voice isn't locked.
  function settingsOf(c: Context) {
    const channel = channelOf(c)
    const role = bound.roleOf(channel)
    return {
      split_messages: bound.splits(channel, role),
      split_locked: isSplitLocked(channel, role),
      voice_reply: channel.speaks === null ? null : channel.speaks === 1,
      voice_locked: role !== undefined && !canSpeak(channel, role),
    }
  }

  function stateOf(c: Context): WechatChannelState {
    const channel = channelOf(c)
    const role = bound.roleOf(channel)
    // exchanged_at is kept in milliseconds and last_ok_at is given in whole seconds, rounded down:
    // 1999 becomes 1.
    return {
      ...settingsOf(c),
      bound: channel.address !== null,
      slug: role ? slugOf('wechat', role) : '',
      role_name: role?.name ?? '',
      running: channel.address !== null && !channel.is_lapsed,
      paused: channel.is_paused === 1,
      login: logins.stateOf(channel.account_id),
      stats: {
        recv: channel.received,
        sent: channel.sent,
        last_ok_at: Math.floor(channel.exchanged_at / 1000),
        last_error: channel.last_error,
        need_relogin: channel.is_lapsed === 1,
      },
      events: records.events(channel.id),
    }
  }

  routes.get('/state', loggedIn, (c) => c.json(stateOf(c)))
  routes.get('/roles', loggedIn, (c) => c.json({ roles: bound.roles(c.get('account'), 'wechat') }))
  routes.post('/role', loggedIn, async (c) => {
    const { slug } = await checkedBody(c, Role)
    bound.chooseRole(channelOf(c), slug)
    return c.json({ ok: true })
  })

  // The user's own choice, which a client asks for when it turns to a character that isn't locked
  routes.get('/settings', loggedIn, (c) => c.json({ split_messages: channelOf(c).splits !== 0 }))
  routes.post('/settings', loggedIn, async (c) => {
    const { split_messages, voice_reply } = await checkedBody(c, Settings)
    const { id } = channelOf(c)
    const { split_locked, voice_locked } = settingsOf(c)
    if (voice_reply !== undefined) {
      // Thrown before the splitting is written, so that a refused request changes neither setting.
      if (voice_locked) throw new Refusal(409, '官方角色的语音由官方定')
      records.change(id, { speaks: voice_reply === null ? null : Number(voice_reply) })
    }
    // A locked splitting is passed over without an error. The answer carries the settings in
    // force, from which the client can tell that its wish wasn't taken.
    if (split_messages !== undefined && !split_locked) records.change(id, { splits: Number(split_messages) })
    return c.json({ ok: true, ...settingsOf(c) })
  })

  routes.post('/bind/start', loggedIn, (c) => {
    assertAdult(service, c.get('account'), 'bindMessenger')
    logins.start(c.get('login'), ownOrigin(c, service))
    return c.json({ ok: true })
  })
  routes.get('/bind/status', loggedIn, (c) => {
    const state = stateOf(c)
    return c.json({ login: state.login, state })
  })
  routes.post('/bind/verify', loggedIn, async (c) => {
    const { code } = await checkedBody(c, Verification)
    if (!logins.verify(c.get('account'), code)) throw new Refusal(400, '验证码不对')
    return c.json({ ok: true })
  })
  routes.post('/bind/cancel', loggedIn, (c) => {
    logins.cancel(c.get('account'))
    return c.json({ ok: true })
  })

  // A new login after a lapse unbinds without a body, and keeps the history
  routes.post('/unbind', loggedIn, async (c) => {
    const hasBody = (await readBytes(c))?.length !== 0
    // An empty body and one without keep_history both keep the history; only an explicit false
    // gives it up. This is settled before anything is cancelled, so a body that fails the check
    // leaves the login and the binding as they were.
    const keepsHistory = !hasBody || (await checkedBody(c, Unbinding)).keep_history
    logins.cancel(c.get('account'))
    bound.unbind(channelOf(c), keepsHistory)
    return c.json({ ok: true })
  })

  routes.post('/pause', loggedIn, async (c) => {
    const { paused } = await checkedBody(c, Pause)
    const { id } = runningChannelOf(c)
    records.change(id, { is_paused: Number(paused) })
    records.note(id, { kind: 'state', ok: true, detail: paused ? '已暂停回复' : '已恢复回复' }, service.now())
    return c.json({ ok: true, state: stateOf(c) })
  })

  routes.post('/test', loggedIn, async (c) => {
    const channel = channelOf(c)
    // When nothing went out, tell gives false and the request still answers normally, with ok
    // false and a reason. A test message doesn't add to the sent count.
    const ok = await outgoing(service).tell(channel, '这是一条测试消息，通道正常。')
    const error = channel.address && !channel.is_lapsed ? '消息没有发出去' : '微信没有登录，请重新扫码'
    return c.json(ok ? { ok } : { ok, error })
  })

  return routes
}
