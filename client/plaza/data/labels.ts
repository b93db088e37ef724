/*
 * Turns role fields into the short Chinese texts of cards, lists and sharing, each with a fallback
 * for missing data. The functions are pure, and those that depend on the time take `now` as a
 * parameter.
 */
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { DAY_MS } from '../../kit/time.ts'

export const priceText = ({ price }: { price: number }) => (price > 0 ? `${price} 积分` : '免费')
export const firstSentence = (text: string) => text.split(/[。！？!?]/)[0] ?? ''
export const collapsed = (text: string) => text.replace(/\s+/g, ' ').trim()

const firstTags = (role: PlazaRole) => role.tags.slice(0, 2).join(' · ')
export const plazaCardLine = (role: PlazaRole) => firstTags(role) || '在故事里，等一个听众'
export const featuredLine = (role: PlazaRole) =>
  firstTags(role) || firstSentence(role.intro || role.greeting || '从第一句开始').slice(0, 28)

export function plazaCountLabel({ download_count: count }: Pick<PlazaRole, 'download_count'>): string {
  // One decimal, dropped when it is zero: 12,000 gives 1.2w and 10,000 gives 1w.
  const inUnits = (unit: number) => (count / unit).toFixed(1).replace(/\.0$/, '')
  if (count >= 10_000) return `${inUnits(10_000)}w`
  if (count >= 1000) return `${inUnits(1000)}k`
  return count > 0 ? String(count) : '新'
}

export function plazaTimeLabel(createdAt: string, now = Date.now()): string {
  const text = createdAt.replace('T', ' ')
  const [, year, month, day, clock] = /^(\d{4})-(\d{2})-(\d{2}) (\d{2}:\d{2})/.exec(text) ?? []
  if (!clock) return text.slice(0, 16)
  // Counts from local midnight of the creation day, so a role made at 23:50 reads 昨天 twenty
  // minutes later. A future day falls through to the plain date.
  const days = Math.floor((now - new Date(Number(year), Number(month) - 1, Number(day)).getTime()) / DAY_MS)
  if (days === 0) return `今天 ${clock}`
  if (days === 1) return `昨天 ${clock}`
  return days >= 2 && days <= 6 ? `${days} 天前` : `${month}月${day}日`
}

export function browseAge(time: number, now = Date.now()): string {
  // Counts spans of 24 hours, not calendar days: 30 hours ago is 昨天, 50 hours ago 2 天前.
  const days = (now - time) / DAY_MS
  if (days < 1) return '今天'
  return days < 2 ? '昨天' : `${Math.floor(days)} 天前`
}

export function shareText({ name, intro, setting, greeting }: PlazaRole): string {
  const sentence = firstSentence(collapsed(intro || setting || greeting))
  return `vu广场 · ${name}\n${sentence.length > 70 ? `${sentence.slice(0, 70)}…` : sentence}`
}
