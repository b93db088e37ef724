import { fieldsOf, listOf, numberOf, optionalNumber, recordOf, textOf } from '../fields.ts'

export type ChannelKind = 'wechat' | 'qq'

/** Sent in a messenger, this word opens the control panel there. */
export const PANEL_WORD = '控制面板'
export const panelCommands = { role: '切换角色', voice: '语音开关', whole: '整段一条发送', exit: '退出' }

/** On the QQ channel, an agent's slug is its id behind this prefix. */
export const QQ_AGENT_PREFIX = 'agent:'
export const QQ_CODE_SECONDS = 180
export const QQ_MOST_SEGMENTS = 3

/** Where the stand-in for both messengers is served. */
export const messengerAddress = '/outside/messenger'

export interface ChannelRole {
  slug: string
  name: string
  official: boolean
  /** "agent" for a user-made character. */
  type: string
}

export interface ChannelStats {
  recv: number
  sent: number
  /** Epoch seconds; 0 for never. */
  last_ok_at: number
  last_error: string
  need_relogin: boolean
}

export interface WechatLoginState {
  /** "idle", "starting", "wait", "scaned", "need_verifycode", "confirmed", "error" or "cancelled". */
  phase: string
  /** The text that the QR code encodes. */
  qrcode_img_content: string
  need_verifycode: boolean
  error: string
  /** Seconds until the code expires. */
  remaining?: number
}

export interface WechatChannelEvent {
  /** "state", "out" for a reply, anything else for a received message. */
  kind: string
  ok: boolean
  reason: string
  who: string
  detail: string
  /** Epoch seconds. */
  ts: number
}

export interface WechatChannelState {
  bound: boolean
  slug: string
  role_name: string
  running: boolean
  paused: boolean
  split_locked: boolean
  split_messages?: boolean
  /** Null follows the app's auto-read setting. */
  voice_reply?: boolean | null
  voice_locked: boolean
  login?: WechatLoginState
  stats: ChannelStats
  /** Newest first. */
  events: WechatChannelEvent[]
}

export interface QqChannelState {
  bound: boolean
  connected: boolean
  roleId: string
  roleName: string
  costPerMessage: number | null
  noSplit: boolean
  /** "manual" once the user has chosen. */
  noSplitSource: string
  maxSegments: number
  last_error: string
  /** Why the channel can't go on until it is bound again. */
  terminal: string
  autoRead: boolean
  appId: string
  stats: Pick<ChannelStats, 'recv' | 'sent'>
}

export interface QqBindSession {
  qrUrl: string
  sessionId: string
}

export const channelRolesOf = (reply: unknown) =>
  listOf(recordOf(reply).roles, (entry): ChannelRole | undefined => {
    const { slug, name, official, type } = recordOf(entry)
    if (typeof slug !== 'string') return
    return { slug, name: textOf(name, slug), official: official === true, type: textOf(type) }
  })

function statsOf(value: unknown): ChannelStats {
  const stats = recordOf(value)
  return {
    recv: numberOf(stats.recv),
    sent: numberOf(stats.sent),
    last_ok_at: numberOf(stats.last_ok_at),
    last_error: textOf(stats.last_error),
    need_relogin: Boolean(stats.need_relogin),
  }
}

export function wechatLoginOf(value: unknown): WechatLoginState {
  const login = recordOf(value)
  return {
    phase: textOf(login.phase),
    qrcode_img_content: textOf(login.qrcode_img_content),
    need_verifycode: Boolean(login.need_verifycode),
    error: textOf(login.error),
    remaining: optionalNumber(login.remaining),
  }
}

function eventOf(value: unknown): WechatChannelEvent {
  const { kind, ok, reason, who, detail, ts } = recordOf(value)
  return {
    kind: textOf(kind),
    ok: ok === true,
    reason: textOf(reason),
    who: textOf(who),
    detail: textOf(detail),
    ts: numberOf(ts, Number.NaN),
  }
}

/** Undefined when the reply says nothing about the voice. */
export const voiceReplyOf = (value: unknown) =>
  value === undefined || value === null ? value : Boolean(value)

export function wechatStateOf(reply: unknown): WechatChannelState {
  const state = recordOf(reply)
  return {
    bound: Boolean(state.bound),
    slug: textOf(state.slug),
    role_name: textOf(state.role_name),
    running: Boolean(state.running),
    paused: Boolean(state.paused),
    split_locked: Boolean(state.split_locked),
    split_messages: state.split_messages === undefined ? undefined : state.split_messages !== false,
    voice_reply: voiceReplyOf(state.voice_reply),
    voice_locked: state.voice_locked === true,
    login: fieldsOf(state.login) && wechatLoginOf(state.login),
    stats: statsOf(state.stats),
    events: listOf(state.events, eventOf),
  }
}

export function qqStateOf(reply: unknown): QqChannelState {
  const state = recordOf(reply)
  return {
    bound: Boolean(state.bound),
    connected: Boolean(state.connected),
    roleId: textOf(state.roleId),
    roleName: textOf(state.roleName),
    costPerMessage: optionalNumber(state.costPerMessage) ?? null,
    noSplit: Boolean(state.noSplit),
    noSplitSource: textOf(state.noSplitSource, 'default'),
    maxSegments: numberOf(state.maxSegments) || QQ_MOST_SEGMENTS,
    last_error: textOf(state.last_error),
    terminal: textOf(state.terminal),
    autoRead: Boolean(state.autoRead),
    appId: textOf(state.appId),
    stats: statsOf(state.stats),
  }
}
