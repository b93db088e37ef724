// How the credits centre and the ledger page label an entry. Each has its own table.
import { formatTime } from '../../kit/time.ts'
import { grouped, signed, timeText } from '../figures.ts'
import type { LedgerEntry } from './ledger.ts'

export interface LedgerRowText {
  /**
   * The credits centre's rows set it, while pageRow leaves it out.
   */
  icon?: string
  title: string
  about: string
  amount: string
  isIncome: boolean
}

const other = { label: '其他', icon: '🧾' }
const centreCategories = new Map(
  Object.entries({
    chat: { label: '主聊', icon: '💬' },
    chat_extra: { label: '主聊补差', icon: '💬' },
    image: { label: '带图', icon: '🖼️' },
    tts: { label: '语音朗读', icon: '🔊' },
    tts_history: { label: '历史语音条', icon: '🔊' },
    voice_call: { label: '实时语音', icon: '📞' },
    image_gen: { label: '生图', icon: '🎨' },
    life: { label: '生活', icon: '🏠' },
    moments: { label: '朋友圈', icon: '📸' },
    group: { label: '群聊', icon: '👥' },
    group_image: { label: '群聊生图', icon: '👥' },
    agent: { label: '智能体', icon: '🤖' },
    agent_image: { label: '智能体生图', icon: '🤖' },
    proactive: { label: '主动消息', icon: '📨' },
    gift: { label: '礼物', icon: '🎁' },
    voice_clone: { label: '克隆音色', icon: '🎙️' },
    voice_slot: { label: '声音槽位', icon: '🎙️' },
    voice_opt: { label: '音色优化', icon: '🎙️' },
    pet: { label: '桌宠', icon: '🐾' },
    checkin: { label: '签到', icon: '📅' },
    topup: { label: '充值', icon: '💰' },
    invite: { label: '邀请', icon: '🎁' },
  }),
)

/**
 * Starts from the credits centre's labels and adds its own pairs after them. A Map keeps the last
 * value given for a key, so `tts_history` reads 历史语音 here and 历史语音条 in the centre. Placed before
 * the spread, that pair would be overwritten.
 */
const pageLabels = new Map([
  ...[...centreCategories].map(([key, { label }]) => [key, label] as const),
  ['tts_history', '历史语音'],
  ['game', '游戏'],
])

/** For lines without a category: the first rule whose words occur in the description holds. */
const categoryWords: [string, RegExp][] = [
  ['checkin', /签到|补签/],
  ['topup', /充值|兑换码|购买/],
  ['invite', /邀请/],
  ['moments', /朋友圈/],
  ['life', /生活/],
  ['tts', /语音|朗读/],
  ['image_gen', /生图|图片/],
  ['proactive', /主动/],
  ['agent', /开场白|智能体/],
  ['game', /故事接龙|游戏|开局|交互|获胜/],
]

/**
 * Blank parts drop out, so a line without a role or balance gets no dangling separator.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

/**
 * Leaves out a description that only repeats the title. The ellipsis comes on top of the limit:
 * with `most` at 40, a text of 41 characters becomes its first 40 plus "…".
 */
function extraText(description: string, title: string, most: number) {
  if (description === title) return ''
  return description.length > most ? `${description.slice(0, most)}…` : description
}

/**
 * A check-in or top-up counts as income whatever the sign of its amount; for other types the sign
 * decides. `grouped` gets the absolute value because the sign is put in front here: a chat line of
 * -1234.5 becomes "-1,234.5".
 */
function centreAmount({ type, amount }: LedgerEntry) {
  const isIncome = type === 'checkin' || type === 'topup' || amount > 0
  return { isIncome, amount: `${isIncome ? '+' : '-'}${grouped(Math.abs(amount))}` }
}

/**
 * The description is compared with the whole title, role included. A balance of 0 is still shown,
 * since just an undefined one is left out.
 */
export function centreRow(entry: LedgerEntry): LedgerRowText {
  const { label, icon } = centreCategories.get(entry.category) ?? other
  const title = joined(label, entry.role)
  const balance = entry.balance === undefined ? '' : `余额 ${grouped(entry.balance)}`
  const about = joined(timeText(entry.time), extraText(entry.description, title, 40), balance)
  return { icon, title, about, ...centreAmount(entry) }
}

export const olderLogRow = (entry: LedgerEntry): LedgerRowText => ({
  icon: other.icon,
  title: entry.description || entry.type || '积分变动',
  about: timeText(entry.time),
  ...centreAmount(entry),
})

/**
 * A category with a label wins over the words in the description. `entriesOf` turns a missing
 * category into `other`, which has no label here, so such a line is judged by its words: 补签奖励
 * gives `checkin` and the title 签到. When no rule matches either, the title falls back to 其他.
 */
export function pageRow({ category, role, description, amount, time, at }: LedgerEntry): LedgerRowText {
  const key = pageLabels.has(category)
    ? category
    : categoryWords.find(([, words]) => words.test(description))?.[0]
  const title = joined(pageLabels.get(key ?? '') ?? other.label, role)
  // `at` is 0 when the time couldn't be parsed; the raw text then stands in for a date that would
  // be wrong.
  const about = joined(at ? formatTime(at, 'MM-DD HH:mm') : time, extraText(description, title, 26))
  return { title, about, amount: signed(amount), isIncome: amount > 0 }
}
