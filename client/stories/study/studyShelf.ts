// How story saves become the books of the study.
import type { StoryKind, StoryPreset, StorySummary } from '../../../contract/play/story.ts'

export const storyKinds: StoryKind[] = ['original', 'fanfic', 'god', 'ensemble']

export const kindNames: Record<StoryKind, { label: string; short: string; aliases: string[] }> = {
  original: { label: '原创世界', short: '原创', aliases: ['origin', '原创'] },
  fanfic: { label: '同人续写', short: '同人', aliases: ['fan', '续写'] },
  god: { label: '附身局', short: '附身', aliases: ['possess', 'possession', '附身'] },
  ensemble: { label: '群像剧', short: '群像', aliases: ['group', '群像'] },
}

/**
 * From this cast size on, a save without a known kind counts as an ensemble.
 */
const ENSEMBLE_CAST = 5

/**
 * The value is lowercased before it is compared, so Latin aliases must be written in lower case.
 * An unknown kind gives an empty string, which lets `groupSaves` fall back on the cast.
 */
function normalizeStoryKind(value: string) {
  const name = value.toLowerCase()
  return storyKinds.find((kind) => kind === name || kindNames[kind].aliases.includes(name)) ?? ''
}

/** The saves that share a kind and a title, newest first. */
export interface StudyGroup {
  key: string
  kind: StoryKind
  title: string
  items: StorySummary[]
  latest: StorySummary
  /**
   * Taken from the latest save, which need not be the one furthest along.
   */
  chapter: number
  /**
   * The sum over all saves of the book.
   */
  turns: number
  at: number
}

export interface HouseBook extends StoryPreset {
  kind: StoryKind
}

export const turnsOf = (saves: StorySummary[]) => saves.reduce((sum, { turn_count }) => sum + turn_count, 0)

export function groupSaves(saves: StorySummary[]): StudyGroup[] {
  const books = new Map<string, Pick<StudyGroup, 'key' | 'kind' | 'title' | 'items' | 'latest'>>()
  for (const save of saves) {
    // A known kind wins over the cast: a "god" save with six people stays "god".
    const kind =
      normalizeStoryKind(save.kind) || (save.cast.length >= ENSEMBLE_CAST ? 'ensemble' : 'original')
    const title = save.title.trim() || '未命名故事'
    const key = `${kind}|${title}`
    const book = books.get(key) ?? { key, kind, title, items: [], latest: save }
    book.items.push(save)
    // On equal times the save met first stays the latest. The stable sort below agrees, so
    // `latest` is also the first of `items`.
    if (save.updated_at > book.latest.updated_at) book.latest = save
    books.set(key, book)
  }
  return [...books.values()]
    .map((book) => ({
      ...book,
      items: book.items.toSorted((one, other) => other.updated_at - one.updated_at),
      chapter: book.latest.chapter || 1,
      turns: turnsOf(book.items),
      at: book.latest.updated_at,
    }))
    .sort((one, other) => other.at - one.at)
}

/**
 * Chapter 2 of a fanfic with 6 turns reads "同人 · 第 2 章 · 6 轮"; with no turns the last part is
 * "未开读".
 */
export const groupLine = ({ kind, chapter, turns }: StudyGroup) =>
  `${kindNames[kind].short} · 第 ${chapter} 章 · ${turns > 0 ? `${turns} 轮` : '未开读'}`

/**
 * Ordinary presets come first, then the preset "block" as an ensemble, then the rooms. A room
 * without a tagline gets one from its number of people, and books without an id are dropped, as
 * they couldn't be started.
 */
export function houseBooks(presets: StoryPreset[], rooms: StoryPreset[]): HouseBook[] {
  const as = (kind: StoryKind) => (book: StoryPreset) => ({ ...book, kind })
  return [
    ...presets.filter(({ id }) => id !== 'block').map(as('original')),
    ...presets.filter(({ id }) => id === 'block').map(as('ensemble')),
    ...rooms.map((room) => ({ ...room, tagline: room.tagline || `${room.people} 个人在场` })).map(as('god')),
  ].filter(({ id }) => id)
}

const HOUR = 3600
const DAY = 24 * HOUR
const MONTH = 30 * DAY

/** Both times are Unix seconds. */
export function relativeAge(at: number, now = Date.now() / 1000) {
  if (!at) return '刚翻开'
  // A device clock that runs behind would give a negative age; it is raised to 0 and reads as one
  // minute.
  const age = Math.max(0, now - at)
  if (age < HOUR) return `${Math.max(1, Math.floor(age / 60))} 分钟前`
  if (age < DAY) return `${Math.floor(age / HOUR)} 小时前`
  // Months are counted as 30 days and rounded down, so 61 days read as two months.
  return age < MONTH ? `${Math.floor(age / DAY)} 天前` : `${Math.floor(age / MONTH)} 个月前`
}
