// Groups of roles: by theme, by author, by rank.
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { DAY_MS } from '../../kit/time.ts'
import { hasPublicAuthor, plazaAuthorKey, plazaAuthorLabel } from '../data/authors.ts'
import { isVoiced, newestFirst, publishedAt } from '../data/roles.ts'

export interface PlazaCollection {
  id: string
  title: string
  subtitle: string
  items: PlazaRole[]
  /** True for a theme. */
  official: boolean
  authorName?: string
  coverItem?: PlazaRole
}

/**
 * The order matters for covers: an earlier theme takes its picture first.
 */
const plazaThemeSets = [
  {
    key: 'gufeng',
    title: '古风',
    subtitle: '一梦入山河',
    tags: ['古风', '仙侠', '江湖', '宫廷', '修仙', '戏曲'],
  },
  {
    key: 'radio',
    title: '深夜电台',
    subtitle: '只留给睡不着的人',
    tags: ['电台', '失眠', '低沉', '夜', '陪伴'],
  },
  { key: 'heal', title: '治愈', subtitle: '把今天轻轻放下', tags: ['治愈', '温柔', '陪伴', '生活', '花店'] },
  {
    key: 'suspense',
    title: '悬疑',
    subtitle: '灯亮着，别回头',
    tags: ['悬疑', '诡秘', '侦探', '惊悚', '谜'],
  },
  {
    key: 'campus',
    title: '校园',
    subtitle: '那年夏天还没结束',
    tags: ['校园', '青春', '大学', '校花', '青梅竹马'],
  },
  {
    key: 'work',
    title: '职场',
    subtitle: '成年人的体面与破绽',
    tags: ['职场', '都市', '总裁', '商业', '成熟'],
  },
  { key: 'voice', title: '有声角色', subtitle: '先听见，再认识', tags: [] },
  {
    key: 'festival',
    title: '节日 / 活动',
    subtitle: '为某个夜晚准备的人',
    tags: ['节日', '活动', '新年', '中秋', '圣诞'],
  },
]

/**
 * Puts roles into a theme by id, whatever their tags or collection say.
 */
const themePinnedRoleIds: Record<string, string[]> = {
  gufeng: ['vu-shenzhaoxue', 'vu-xiewujiu', 'vu-liuqingyi', 'vu-aluo', 'vu-xuanchen'],
  radio: ['vu-wenye'],
  heal: ['vu-xiazhi', 'vu-yunshen', 'vu-zhuqing'],
  suspense: ['vu-luzhiwei'],
}

export const isThemeTitle = (name: string) => plazaThemeSets.some(({ title }) => title === name)

/**
 * A role can be in several themes, since one shared tag is enough: 陪伴 leads to both `radio` and
 * `heal`. Themes without a role are left out.
 */
export function themeCollections(roles: PlazaRole[]): PlazaCollection[] {
  const usedCovers = new Set<string>()
  return plazaThemeSets.flatMap(({ key, title, subtitle, tags }) => {
    const belongs = (role: PlazaRole) =>
      role.collection.trim() === title ||
      themePinnedRoleIds[key]?.includes(role.id) ||
      tags.some((tag) => role.tags.includes(tag))
    // The voice theme goes by `isVoiced` alone; its title and its empty tag list play no part in
    // the choice.
    const items = roles.filter(key === 'voice' ? isVoiced : belongs)
    const pictured = items.filter(({ background }) => background)
    // Prefers a picture that no earlier theme has used. If `radio` took the picture of a shared
    // role, `heal` shows its next one with another background, and repeats the first only when it
    // has no other. A theme without pictures still gets its first role.
    const coverItem =
      pictured.find(({ background }) => !usedCovers.has(background)) ?? pictured[0] ?? items[0]
    if (!coverItem) return []
    usedCovers.add(coverItem.background)
    return [{ id: key, title, subtitle, items, official: true, coverItem }]
  })
}

/** The roles with a public author in groups, the largest first. */
function groupsOf(roles: PlazaRole[], keyOf: (role: PlazaRole) => string) {
  // The tuple type records that a group has at least one role, so `authorCollections` can read
  // `items[0]` without a check.
  const groups = new Map<string, [PlazaRole, ...PlazaRole[]]>()
  for (const role of roles.filter(hasPublicAuthor)) {
    const group = groups.get(keyOf(role))
    if (group) group.push(role)
    else groups.set(keyOf(role), [role])
  }
  // The sort is stable: groups of equal size stay in the order in which their first roles came.
  return [...groups].sort((one, other) => other[1].length - one[1].length)
}

const byAnAuthor = { subtitle: '作者合集', official: false }

export const authorCollections = (roles: PlazaRole[]): PlazaCollection[] =>
  groupsOf(roles, plazaAuthorKey)
    .slice(0, 40)
    .map(([key, items]) => {
      // Roles grouped by user id may carry different names; the first role's name then stands for
      // the group.
      const authorName = plazaAuthorLabel(items[0])
      return { ...byAnAuthor, id: `author-all:${key}`, title: authorName, authorName, items }
    })

/**
 * Groups one author's works by their trimmed collection name. Works without one gather under the
 * empty name, which the filter drops together with theme titles and groups of a single role. At
 * most four remain, the largest first.
 */
export const collectAuthorCollections = (
  works: PlazaRole[],
  authorName: string,
  key: string,
): PlazaCollection[] =>
  groupsOf(works, ({ collection }) => collection.trim())
    .filter(([name, items]) => name && !isThemeTitle(name) && items.length >= 2)
    .slice(0, 4)
    .map(([title, items]) => ({ ...byAnAuthor, id: `author:${key}:${title}`, title, authorName, items }))

export const coverItemOf = ({ coverItem, items }: PlazaCollection) =>
  coverItem ?? items.find(({ background }) => background) ?? items[0]

export type Ranking = 'editor' | 'new' | 'hot'

/**
 * For the editor's ranking 100 downloads and 50 likes make 130 points, ahead of 120 downloads
 * without likes; 'hot' counts downloads alone. `new` keeps the last seven days, and an unreadable
 * date drops out because NaN fails the comparison. Neither branch reorders the caller's array, as
 * `filter` and `toSorted` make new ones.
 */
export function plazaRankings(roles: PlazaRole[], ranking: Ranking, now = Date.now()): PlazaRole[] {
  const pointsOf = (role: PlazaRole) =>
    role.download_count + (ranking === 'editor' ? 0.6 * role.like_count : 0)
  const ranked =
    ranking === 'new'
      ? roles.filter((role) => publishedAt(role) >= now - 7 * DAY_MS).sort(newestFirst)
      : roles.toSorted((one, other) => pointsOf(other) - pointsOf(one))
  return ranked.slice(0, 20)
}

export function authorSummary(works: PlazaRole[]): string {
  if (works.length === 0) return '还没有公开角色'
  // The first three distinct tags in order of appearance, not the most frequent; with no tags the
  // text ends after the count.
  const tags = [...new Set(works.flatMap((role) => role.tags))].slice(0, 3).join(' / ')
  return `在广场分享 ${works.length} 个角色${tags && ` · ${tags}`}`
}
