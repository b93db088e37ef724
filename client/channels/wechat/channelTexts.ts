/*
 * Turns the codes, raw errors and timestamps of the WeChat channel into short Chinese lines for
 * the page. Lookup tables cover known reasons and login phases, and patterns sort raw errors into
 * a few plain messages. Whatever matches nothing gets a general line or is shown shortened.
 * Timestamps come in seconds and are multiplied by 1000 before use.
 */
import type { WechatChannelEvent } from '../../../contract/account/channels.ts'
import { daysBetween, formatTime, MINUTE_MS } from '../../kit/time.ts'

const channelEventReasons = new Map([
  ['relogin', '登录失效，需要重新扫码'],
  ['api', '接口报错，已自动重试'],
  ['network', '网络断了，已自动重连'],
  ['safety', '内容被平台拦了'],
  ['quota', '额度不够了'],
  ['empty', '没生成出回复'],
  ['no_role', '还没选角色'],
  ['timeout', '请求超时，已自动重试'],
])

const phaseLines = new Map([
  ['starting', '正在出码…'],
  ['wait', '等微信扫码…'],
  ['scaned', '已扫码，请在微信里确认'],
  ['need_verifycode', '请在微信上查看数字，填到下面'],
  ['confirmed', '绑定成功'],
])

const DATE_AND_TIME = 'M月D日 HH:mm'

export const loginStatusLine = (phase: string) => phaseLines.get(phase) ?? '等待中…'

function humaniseChannelError(raw: string) {
  // The order decides: "SSL ConnectionResetError(104)" also fits the ssl test below, but the reset
  // says more.
  if (/connection ?aborted|connectionreset/i.test(raw)) return '连接被中断，正在重连'
  if (/nameresolution|timed out|timeout/i.test(raw)) return '网络不顺，正在重试'
  if (/ssl/i.test(raw)) return '安全连接失败，正在重试'
  const end = raw.lastIndexOf(')') + 1 // Keeps the pattern from scanning for a bracket that never comes
  const plain =
    raw.slice(0, end).replace(/(?<![\w.])[\w.]*(?:Error|Exception)\s*\([^)]*\)/g, '') + raw.slice(end)
  // Cut last, so that the 48 characters aren't spent on brackets and spaces.
  return plain
    .replace(/[()'"]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 48)
}

export function describeChannelEvent({ kind, ok, reason, who, detail }: WechatChannelEvent) {
  const label = channelEventReasons.get(reason)
  // The detail goes first; the reason counts only if nothing readable is left of it.
  if (kind === 'state')
    return humaniseChannelError(detail) || (reason ? (label ?? '通道异常') : '通道状态变了')
  const suffix = who && `·${who}`
  if (kind !== 'out') return `收到消息${suffix}`
  // An unknown reason is shown as it is, and an empty one adds no brackets.
  return `${ok ? '已回复' : '没回出去'}${reason && `（${label ?? reason}）`}${suffix}`
}

export function lastErrorLine(error: string) {
  if (/resolve|NameResolution|Connection|Max retries|timed out|timeout/i.test(error))
    return '网络不稳定，通道正在自动重连…'
  // 130 characters become 120 and the ellipsis.
  return error.length > 120 ? `${error.slice(0, 120)}…` : error
}

export function lastContactText(seconds: number, now = Date.now()) {
  if (!seconds) return '还没有收发过'
  const minutes = Math.floor((now - seconds * 1000) / MINUTE_MS)
  // Also true for a time slightly ahead of this device's clock, which gives negative minutes.
  if (minutes < 1) return '刚刚有往来'
  if (minutes < 60) return `${minutes} 分钟前`
  return minutes < 1440 ? `${Math.floor(minutes / 60)} 小时前` : formatTime(seconds * 1000, DATE_AND_TIME)
}

export function formatEventTime(seconds: number, now = Date.now()) {
  const date = new Date(seconds * 1000)
  if (Number.isNaN(date.getTime())) return '—'
  // Goes by the calendar day, not by 24 hours: yesterday evening gets its date even this morning.
  return formatTime(date, daysBetween(date, now) === 0 ? 'HH:mm' : DATE_AND_TIME)
}
