// How the wallet's log is put into words.
import type { StarWalletEntry } from '../../../contract/money/coins.ts'
import { clockTime, daysBetween, formatTime, parseLocalTime } from '../../kit/time.ts'

/**
 * A Map finds only what was put in, whereas a plain object would also answer to inherited names
 * such as 'constructor'.
 */
const labels = new Map(
  Object.entries({
    gift: '赠礼',
    redpacket: '星币红包',
    group_redpacket: '群红包',
    transfer: '转账',
    refund: '退款',
    takeout: '外卖',
    shopping: '商城',
  }),
)

export const entryLabel = (type: string) => labels.get(type) ?? '星币变动'

/**
 * An amount above 0 is income, where only a refund has an icon of its own. For the rest the type
 * picks the icon, and types not named here get 'transfer'.
 */
export function entryIcon({ amount, type }: StarWalletEntry) {
  if (amount > 0) return type === 'refund' ? 'refund' : 'exchange'
  if (type === 'redpacket' || type === 'group_redpacket') return 'redpacket'
  return type === 'gift' || type === 'takeout' || type === 'shopping' ? type : 'transfer'
}

/**
 * Groups thousands and keeps at most one decimal: 1250 reads 1,250 and 12.34 reads 12.3.
 */
export const grouped = (figure: number) => figure.toLocaleString('en-US', { maximumFractionDigits: 1 })

export const amountText = (amount: number) => `${amount > 0 ? '+' : '-'}${grouped(Math.abs(amount))}`

/** Puts names in the place of ids, and leaves the recipient out of gift phrases. */
export function readableNote(note: string, names: Iterable<[id: string, name: string]>): string {
  let text = note.trim()
  // The name is given through a function because replaceAll would read signs such as `$&` in a
  // plain string as patterns.
  for (const [id, name] of names) text = text.replaceAll(id, () => name)
  // The order matters. Full UUIDs go before bare runs of hex digits, which would otherwise match
  // only a UUID's last 12. '（送 玫瑰×2 给 小雨（附言：）' first becomes '（送 玫瑰×2，附言：）', and the last step
  // then removes the empty message. The step between them handles gifts without a message and
  // drops everything after the recipient begins.
  return text
    .replace(/\bg\d{10,}_[\w-]+\b/g, '群聊')
    .replace(/[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi, '一位vu')
    .replace(/\b[\da-f]{12,}\b/gi, '一位vu')
    .replace(/（送\s+(\S.{0,99}?)×(\d+)\s+给\s+\S.{0,99}?（附言：([^）]*)）?/g, '（送 $1×$2，附言：$3）')
    .replace(/（送\s+(\S.{0,99}?)×(\d+)\s+给\s[\s\S]*/, '（送 $1×$2）')
    .replace(/（送 (.{1,100}?)×(\d+)，附言：）/g, '（送 $1×$2）')
}

export function timeLabel(time: string, now = Date.now()): string {
  const moment = new Date(parseLocalTime(time))
  // Text that is no time, such as '不久前', is shown as it came.
  if (Number.isNaN(moment.getTime())) return time
  const daysAgo = daysBetween(moment, now)
  if (daysAgo === 0) return `今天 ${clockTime(moment)}`
  return daysAgo === 1 ? `昨天 ${clockTime(moment)}` : formatTime(moment, 'M月D日')
}
