/*
 * Decides how the options of a game are offered before it starts: the order and headings of the
 * groups, the preselected entries, the price lines and the choice for a follow-up game. Everything
 * is computed from the options read by optionsOf, and nothing passed in is changed. A selection
 * maps a group's key to an entry's id, the form in which it is sent with the start.
 */
import { textGamePrices } from '../../../contract/money/prices.ts'
import type { AiGameOptions } from './records.ts'

/** The chosen entry's id for each option group. */
export type Chosen = Record<string, string>

const headings = new Map([
  ['mode', { label: '玩法', hint: '三种视角，你挑一种' }],
  ['difficulty', { label: '难度', hint: '越高判定越难，分数也越高' }],
  ['world', { label: '世界', hint: '每个世界有自己的目标和规矩' }],
  ['role_card', { label: '身份卡', hint: '身份卡自带出身和天赋' }],
  ['category', { label: '类别', hint: '猜哪一类' }],
  ['theme', { label: '主题', hint: '定个调子' }],
  ['seed', { label: '开头', hint: '故事从哪儿开始' }],
  ['tone', { label: '基调', hint: '这个故事是什么味道' }],
])
const leading = ['mode', 'difficulty', 'world', 'role_card', 'category', 'theme']
/**
 * Groups that aren't listed, such as `seed` and `tone`, share rank 6. The sort is stable, so they
 * come last in the order they arrived.
 */
const rankOf = (key: string) => (leading.includes(key) ? leading.indexOf(key) : leading.length)

export const shownGroups = ({ groups }: AiGameOptions) =>
  groups
    .toSorted((a, b) => rankOf(a.key) - rankOf(b.key))
    .map((group) => ({ ...group, ...(headings.get(group.key) ?? { label: group.key, hint: '' }) }))

/**
 * A group without entries gets no key at all, so no empty id is sent for it.
 */
export const firstEntries = ({ groups }: AiGameOptions): Chosen =>
  Object.fromEntries(groups.flatMap(({ key, entries: [first] }) => (first ? [[key, first.id]] : [])))

export function costLines(game: string, { cost: { open, call, win }, isHellOpen, hellNeed }: AiGameOptions) {
  if (game === 'lifesim') {
    const { me, ta, together } = textGamePrices.lifeOpening
    return [
      `开局扣积分：我的人生 ${me} · TA 的人生 ${ta} · 我们一起 ${together}；每次操作 -${call}；赢一局 +${win}，地狱难度额外 +4`,
      isHellOpen
        ? '地狱难度已解锁（累计胜利够了）'
        : `地狱难度还差 ${hellNeed} 场胜利解锁（当前进度看战绩页）`,
    ]
  }
  if (open > 0) return [`开局 -${open} 积分 · 每次操作 -${call} · 赢一局 +${win}；没赢就没有奖励`]
  return [`每次操作 -${call} 积分 · 赢一局 +${win}`]
}

/** The options after the second button of a result card: the next mode, opening or world. */
export function variantOf(game: string, chosen: Chosen, { groups }: AiGameOptions): Chosen {
  // After 'metro' comes (2 + 1) % 3 = 0, so 'store'. An id outside the list has index -1 and leads
  // to the first one. Without a current choice or a second id the selection stays as it is.
  const next = (key: string, ids: string[]) => {
    const now = chosen[key]
    return now && ids.length > 1
      ? { ...chosen, [key]: ids[(ids.indexOf(now) + 1) % ids.length] ?? now }
      : chosen
  }
  if (game === 'twenty') return next('mode', ['ai_guess', 'user_guess'])
  if (game === 'story') return next('seed', ['store', 'cat', 'metro'])
  if (game === 'adventure') return next('world', ['oldtown', 'wild', 'flat'])
  if (game === 'lifesim')
    return next('world', groups.find(({ key }) => key === 'world')?.entries.map(({ id }) => id) ?? [])
  return chosen
}
