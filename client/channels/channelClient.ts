/*
 * Wraps the HTTP routes of the WeChat and QQ channels and turns their loose JSON into typed
 * values. Calls other than `pause` go through `ask`, which adds the header, throws on an error
 * status and returns the fields of the body. An answer of `ok: false` with a good status is
 * treated differently by each method, which may throw, return it as a result or leave it to the
 * caller.
 */
import {
  channelRolesOf,
  type QqBindSession,
  qqStateOf,
  voiceReplyOf,
  wechatLoginOf,
  wechatStateOf,
} from '../../contract/account/channels.ts'
import { type Fields, fieldsOf, optionalText, recordOf, textOf } from '../../contract/fields.ts'
import { withHeaders } from '../shell/requests/requestTable.ts'
import { type RequestSpec, sendOnce } from '../shell/requests/send.ts'

/**
 * A body that isn't JSON counts as undefined instead of rejecting, so an error status can still be
 * reported.
 */
const fieldsIn = async (response: Response) => recordOf(await response.json().catch(() => undefined))

/** They all carry it, also without a body. */
const jsonHeader = { 'Content-Type': 'application/json' }

/**
 * Throws the service's own error text if it sent one, else for example "HTTP 503". The first
 * element tells reads from writes: `get` puts "GET" there, `post` puts "sets" before the method. A
 * write with an unreadable body still succeeds, a read rejects.
 */
async function ask(...request: RequestSpec): Promise<Fields> {
  const response = await sendOnce(withHeaders(request, jsonHeader))
  if (!response.ok)
    throw new Error(optionalText((await fieldsIn(response)).error) ?? `HTTP ${response.status}`)
  // An unreadable state must not pass for "not bound"
  return request[0] === 'GET' ? recordOf(await response.json()) : fieldsIn(response)
}

const get = (path: string) => ask('GET', path)
const post = (path: string, body?: object) => ask('sets', 'POST', path, body)
const optionalState = (state: unknown) => fieldsOf(state) && wechatStateOf(state)

export const wechatClient = {
  state: () => get('/api/wechat/state').then(wechatStateOf),
  // A failed request gives an empty list, so callers can't tell it from having no roles.
  roles: () => get('/api/wechat/roles').then(channelRolesOf, () => []),
  // Only an explicit false means unsplit; a missing field counts as split.
  splits: async () => (await get('/api/wechat/settings')).split_messages !== false,
  saveRole: async (slug: string) => (await post('/api/wechat/role', { slug })).ok === true,
  startBind: () => post('/api/wechat/bind/start'),
  async bindStatus() {
    const { login, state } = await get('/api/wechat/bind/status')
    return { login: wechatLoginOf(login), state: optionalState(state) }
  },
  verify: (code: string) => post('/api/wechat/bind/verify', { code }),
  cancelBind: () => post('/api/wechat/bind/cancel'),
  unbind: (body?: { keep_history: boolean }) => post('/api/wechat/unbind', body),
  /** Rejects only when the service can't be reached. */
  async pause(paused: boolean) {
    const response = await sendOnce(['sets', 'POST', '/api/wechat/pause', { paused }])
    const { ok, error, state } = await fieldsIn(response)
    // Needs a good status and no explicit `ok: false`: a 200 with an empty object is done, a 409
    // is not.
    return { isDone: response.ok && ok !== false, error: textOf(error), state: optionalState(state) }
  },
  async saveSplit(split_messages: boolean) {
    const reply = await post('/api/wechat/settings', { split_messages })
    return { splits: reply.split_messages !== false, isLocked: Boolean(reply.split_locked) }
  },
  /** Answers the setting that is in force. */
  async saveVoice(voice_reply: boolean | null) {
    const reply = await post('/api/wechat/settings', { voice_reply })
    if (reply.ok === false) throw new Error(textOf(reply.error))
    const saved = voiceReplyOf(reply.voice_reply)
    // Null is a real setting, so only undefined falls back to the value that was sent.
    return saved === undefined ? voice_reply : saved
  },
  async test() {
    const { ok, error } = await post('/api/wechat/test', {})
    return { isSent: Boolean(ok), error: textOf(error) }
  },
}

export const qqClient = {
  state: () => get('/api/qq/state').then(qqStateOf),
  roles: () => get('/api/qq/roles').then(channelRolesOf, () => []),
  async startBind(): Promise<QqBindSession> {
    const { qrUrl, sessionId } = await post('/api/qq/bind/start', {})
    return { qrUrl: textOf(qrUrl), sessionId: textOf(sessionId) }
  },
  // The id is encoded because a character such as "&" would otherwise end the parameter.
  bindStatus: async (sessionId: string) =>
    textOf((await get(`/api/qq/bind/poll?sessionId=${encodeURIComponent(sessionId)}`)).status),
  saveRole: (slug: string, autoRead: boolean) => post('/api/qq/role', { slug, autoRead }),
  async saveSplit(isWhole: boolean) {
    const reply = await post('/api/qq/settings', { noSplit: isWhole })
    // The settings answer calls `source` what the state calls `noSplitSource`, so it is renamed to
    // suit the same reader.
    const { noSplit, noSplitSource, maxSegments } = qqStateOf({ ...reply, noSplitSource: reply.source })
    return { noSplit, noSplitSource, maxSegments }
  },
  unbind: () => post('/api/qq/unbind', {}),
}
