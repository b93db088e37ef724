/*
 * Turns memory entries into what the page shows: dates, day groups, source labels and names for
 * plaza characters. The functions change none of the entries or roles they are given. The plaza
 * names are the one part that reads the device's storage, while the rest works from its arguments
 * and the current year.
 */
import type { MemoryRoleSummary, UserMemory } from '../../../contract/characters/memories.ts'
import { idOf, listOf, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

const datePattern = /(\d{4})-(\d{2})-(\d{2})/
const PLAZA = 'plaza_'

export const isManual = ({ source_type }: UserMemory) => source_type === 'manual'
export const dateOf = ({ date, created_at }: UserMemory) => date ?? created_at ?? ''

/** "3月5日", in another year "2025年3月5日". */
export function dateText(text: string, thisYear = new Date().getFullYear()): string {
  // Text without a date gives an empty match and is returned as it came. Number drops the leading
  // zeros, so 03 becomes 3.
  const [, year, month, day] = datePattern.exec(text) ?? []
  if (!year) return text
  return `${Number(year) === thisYear ? '' : `${year}年`}${Number(month)}月${Number(day)}日`
}

function dayLabel(key: string, thisYear: number) {
  const [, year, month, day] = datePattern.exec(key) ?? []
  if (!year) return '—'
  // Unlike dateText, this keeps the zeros and shortens another year to two digits: 2025-03-05
  // becomes 25-03-05.
  return `${Number(year) === thisYear ? '' : `${year.slice(2)}-`}${month}-${day}`
}

/** The latest day first, entries without a date last. */
export function groupMemoriesByDay(entries: UserMemory[], thisYear = new Date().getFullYear()) {
  const days = new Map<string, UserMemory[]>()
  for (const entry of entries) {
    const key = dateOf(entry).slice(0, 10)
    days.set(key, [...(days.get(key) ?? []), entry])
  }
  return [...days]
    .sort(([one], [other]) => (one < other ? 1 : -1))
    .map(([key, items]) => ({ key, label: dayLabel(key, thisYear), items, hasManual: items.some(isManual) }))
}

export function sourceLabel(entry: UserMemory): string {
  if (isManual(entry)) return '我'
  if (entry.source_type === 'legacy_shared') return '旧数据'
  return entry.source_agent ? (entry.source_agent_name ?? entry.source_agent) : '系统'
}

/** The two lines above an opened entry; `owner` is the character in whose own book it stands. */
export function detailLines(entry: UserMemory, owner?: MemoryRoleSummary) {
  const date = dateText(dateOf(entry))
  if (owner) return { source: `${owner.name} · 它自己的记忆`, meta: `只读 · 最近更新 ${date}` }
  if (isManual(entry))
    return { source: '我 · 关于我的记忆', meta: `我添加 · ${date} · 角色只能读，或在你允许时续写` }
  return { source: `${sourceLabel(entry)} · 它记忆中的你`, meta: `${entry.tag ?? ''} · ${date}` }
}

/** The names in the plaza's local records, by id. */
function plazaNameIndex() {
  const names = new Map<string, string>()
  for (const key of deviceStorage.keys()) {
    // Texts under 20 characters are passed over before any parsing.
    if (!key.startsWith('plaza') || (deviceStorage.text(key) ?? '').length < 20) continue
    const value = deviceStorage.json(key)
    // A record may be a bare array or an object with the array under items. If an id occurs twice,
    // the name read later wins.
    for (const { id, name } of listOf(Array.isArray(value) ? value : recordOf(value).items, recordOf)) {
      if (idOf(id) && idOf(name)) names.set(idOf(id), idOf(name))
    }
  }
  return names
}

export function withPlazaNames(roles: MemoryRoleSummary[]): MemoryRoleSummary[] {
  const names = plazaNameIndex()
  return roles.map((role) => {
    // A name that itself starts with the prefix is treated as no name.
    const isUnnamed = role.slug.startsWith(PLAZA) && (!role.name || role.name.startsWith(PLAZA))
    return isUnnamed ? { ...role, name: names.get(role.slug.slice(PLAZA.length)) ?? '广场角色' } : role
  })
}
