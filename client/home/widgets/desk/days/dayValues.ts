import { DAY_MS } from '../../../../kit/time.ts'

/** The entry of a table that belongs to the day of the month. */
export const entryOfDay = <T>(table: readonly T[], now: Date) =>
  table[(now.getDate() - 1) % table.length] as T

const dayNames = [
  ...'初一 初二 初三 初四 初五 初六 初七 初八 初九 初十'.split(' '),
  ...'十一 十二 十三 十四 十五 十六 十七 十八 十九 二十'.split(' '),
  ...'廿一 廿二 廿三 廿四 廿五 廿六 廿七 廿八 廿九 三十'.split(' '),
]

/** A decoration that follows the day of the month, not the moon. */
export const dayName = (now: Date) => entryOfDay(dayNames, now)

const favoured = ['出行', '会友', '祈福', '纳财', '开市', '沐浴', '扫舍', '栽种']
const avoided = ['动土', '远行', '争执', '借贷', '搬迁', '破土', '伐木']

export function almanacTerms(now: Date) {
  const key = now.getFullYear() * 1000 + now.getMonth() * 100 + now.getDate()
  const pick = (terms: string[], stride: number) =>
    [0, 1, 2].map((index) => terms[(key + stride * index) % terms.length]).join(' ')
  return { favoured: pick(favoured, 3), avoided: pick(avoided, 5) }
}

/** Local midnight of a YYYY-MM-DD date; NaN for any other text. */
function midnightOf(date: string) {
  const parts = date.split('-').map((part) => (part ? Number(part) : Number.NaN))
  const [year = 0, month = 1, day = 1] = parts
  return parts.length === 3 ? new Date(year, month - 1, day).getTime() : Number.NaN
}

export const daysLeft = (date: string, now: Date) =>
  Math.max(0, Math.ceil((midnightOf(date) - now.getTime()) / DAY_MS) || 0)

export const daysSince = (date: string, now: Date) =>
  Math.max(0, Math.floor((now.getTime() - midnightOf(date)) / DAY_MS) || 0)
