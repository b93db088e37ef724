/*
 * Turns badge records into what the wall shows, keeping no state of its own. `groupsOf` narrows
 * the badges to a tab and sorts them into numbered groups, `wordsOf` picks the texts for a badge's
 * state, and `isWide` combines a group with those words to decide the layout.
 */
import { type Achievement, isBadgeInProgress } from '../../../contract/play/badges.ts'
import { localDate, toMillis } from '../../kit/time.ts'

/** A category's place here is its group number. */
export const badgeCategories = [
  { value: 'all', label: '全部' },
  { value: 'time', label: '时光' },
  { value: 'affinity', label: '羁绊' },
  { value: 'mood', label: '心情' },
  { value: 'events', label: '经历' },
  { value: 'wealth', label: '财富' },
  { value: 'interact', label: '互动' },
  { value: 'easter_egg', label: '彩蛋' },
]
/**
 * Without the `all` tab, which no badge has to carry as its category, a place plus one equals the
 * index in `badgeCategories`: `time` is 1, `easter_egg` is 7.
 */
const groupCategories = badgeCategories.slice(1)

/**
 * Undefined for a category that isn't in the list; `groupsOf` finds its leftovers by this.
 */
export const categoryLabel = ({ category }: Achievement) =>
  groupCategories.find(({ value }) => value === category)?.label

export const badgesIn = (badges: Achievement[], tab: string) =>
  badges.filter(({ category }) => tab === 'all' || category === tab)

interface BadgeGroup {
  number: number
  label: string
  badges: Achievement[]
}

export function groupsOf(all: Achievement[], tab: string): BadgeGroup[] {
  const shown = badgesIn(all, tab)
  // Numbers are given before empty groups drop out, so `events` stays 4 even when no earlier
  // category has a badge.
  const groups = groupCategories
    .map(({ value, label }, place) => ({ number: place + 1, label, badges: badgesIn(shown, value) }))
    .filter(({ badges }) => badges.length > 0)
  // Badges of an unlisted category would otherwise vanish from the `all` tab. Under the tab of a
  // listed category this is empty.
  const others = shown.filter((badge) => !categoryLabel(badge))
  return others.length > 0
    ? [...groups, { number: groups.length + 1, label: '更多', badges: others }]
    : groups
}

interface BadgeWords {
  state: 'collected' | 'mystery' | 'progress' | 'locked'
  label: string
  name: string
  text: string
  foot: string
  /** The status line of the sheet. */
  status: string
}

export const progressText = (badge: Achievement) => `${badge.progress_cur} / ${badge.progress_max}`

/**
 * The order of the checks matters: a hidden badge shows its real name once unlocked, and until
 * then neither its name nor its progress gets out.
 */
export function wordsOf(badge: Achievement): BadgeWords {
  const { name, description } = badge
  if (badge.unlocked) {
    // Without a usable time, the foot falls back to wording by scope and the status leaves out the
    // date.
    const at = toMillis(badge.unlocked_at)
    const undated = badge.scope === 'global' ? '全局收录' : '相伴收录'
    return {
      state: 'collected',
      label: '已收录',
      name,
      text: description || '这段相伴已被记录。',
      foot: at ? `${localDate(at)} 收录` : undated,
      status: at ? `已收录 · ${localDate(at)}` : '已收录',
    }
  }
  if (badge.hidden) {
    return {
      state: 'mystery',
      label: '神秘',
      name: '神秘徽章',
      text: '这枚徽章还藏在档案深处。',
      foot: '线索保密',
      status: '神秘徽章 · 条件保密',
    }
  }
  const text = description || '继续相伴，等待这枚徽章出现。'
  return isBadgeInProgress(badge)
    ? { state: 'progress', label: '进行中', name, text, foot: '', status: `进行中 · ${progressText(badge)}` }
    : { state: 'locked', label: '未收录', name, text, foot: '等待相遇', status: '尚未收录' }
}

/** A mystery badge alone in the last row takes both columns. */
export const isWide = (badge: Achievement, { badges }: BadgeGroup) =>
  wordsOf(badge).state === 'mystery' && badges.length % 2 === 1 && badges.at(-1) === badge

/**
 * Eight hex digits, a hyphen, then at least 20 more digits or hyphens; a usual UUID has 27 there.
 */
const looksLikeId = (entry: string) => /^[\da-f]{8}-[\da-f-]{20,}$/i.test(entry)

/**
 * A known name comes first, then the entry itself if it reads like a name; an empty entry or a
 * bare id gets the general wording.
 */
export const charactersLine = (chars: string[], names: Map<string, string>) =>
  chars.map((entry) => names.get(entry) ?? (entry && !looksLikeId(entry) ? entry : '一位vu')).join('、')
