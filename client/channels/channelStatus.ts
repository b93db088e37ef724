/*
 * Turns the state of a channel into the short texts and tones that the screens show. The functions
 * depend on their arguments alone. Where several conditions hold, the order of the checks decides:
 * a missing binding comes first, then a lapsed login, a pause, and last whether the channel runs.
 */
import type { ChannelStats, QqChannelState, WechatChannelState } from '../../contract/account/channels.ts'

export interface ChannelStatus {
  text: string
  tone: 'green' | 'gold' | 'danger' | 'quiet'
}

/** What the overview shows of each channel. */
type WechatOverview = Pick<WechatChannelState, 'bound' | 'running' | 'paused' | 'role_name' | 'stats'> & {
  needRelogin: boolean
}
export type QqOverview = Pick<QqChannelState, 'bound' | 'roleName' | 'stats'>

export const wechatOverviewOf = ({
  bound,
  running,
  paused,
  role_name,
  stats,
}: WechatChannelState): WechatOverview => ({
  bound,
  running,
  paused,
  needRelogin: stats.need_relogin,
  role_name,
  stats,
})

/**
 * Both chips return this same object, so a caller must not change it.
 */
const notBound: ChannelStatus = { text: '未连接', tone: 'quiet' }

export function wechatChip({ bound, needRelogin, paused, running }: WechatOverview): ChannelStatus {
  if (!bound) return notBound
  if (needRelogin) return { text: '需重新登录', tone: 'danger' }
  // Checked before `running`, so a channel that runs while paused shows the pause.
  if (paused) return { text: '已暂停', tone: 'gold' }
  return running ? { text: '在线', tone: 'green' } : { text: '已连接 · 未运行', tone: 'gold' }
}

/**
 * Doesn't look at `bound`: an unbound channel would read as not running.
 */
export function wechatHero({ stats, paused, running }: WechatChannelState): ChannelStatus {
  if (stats.need_relogin) return { text: '需要重新扫码', tone: 'danger' }
  if (paused) return { text: '已暂停回复', tone: 'gold' }
  return running ? { text: '通道在线', tone: 'green' } : { text: '通道未运行', tone: 'gold' }
}

export const qqChip = ({ bound }: QqOverview): ChannelStatus =>
  bound ? { text: '已连接', tone: 'green' } : notBound

export const qqHero = ({ connected }: QqChannelState): ChannelStatus =>
  connected ? { text: '通道在线', tone: 'green' } : { text: '通道未连接', tone: 'gold' }

/**
 * With no role, 2 received and 0 sent it gives "还没选角色 · 收 2 / 发 0".
 */
export const trafficLine = (roleName: string, { recv, sent }: Pick<ChannelStats, 'recv' | 'sent'>) =>
  `${roleName || '还没选角色'} · 收 ${recv} / 发 ${sent}`
