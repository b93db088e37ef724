// Filters and glyphs of the tab 回忆.
import type { LifeDream, LifeTimelineEvent } from '../../../contract/characters/life.ts'
import { isBadDream, isGoodDream } from '../shared/lifeWords.ts'

/**
 * A dream that is neither good, bad nor tagged neutral shows up only under 全部.
 */
export const dreamFilters = [
  { value: 'all', label: '全部', fits: () => true },
  { value: 'happy', label: '美梦', fits: isGoodDream },
  { value: 'sad', label: '噩梦', fits: isBadDream },
  { value: 'neutral', label: '普通', fits: ({ mood_tag }: LifeDream) => mood_tag === 'neutral' },
]

/**
 * A filter value that isn't in the list matches no dream, so the result is empty.
 */
export const filterDreams = (dreams: LifeDream[], filter: string) =>
  dreams.filter((dream) => dreamFilters.find(({ value }) => value === filter)?.fits(dream))

/**
 * The good and bad tests go first, as in the filters; the neutral tag only separates what is left.
 */
export function dreamKind(dream: LifeDream) {
  if (isGoodDream(dream)) return '🌙 美梦'
  if (isBadDream(dream)) return '🌧 噩梦'
  return dream.mood_tag === 'neutral' ? '🌫 普通的梦' : '🌫 梦'
}

/**
 * Object entries keep their written order, which is thus the order of the filters.
 */
export const milestoneFilters = Object.entries({
  all: '全部',
  birthday: '🎂',
  anniversary: '💕',
  finance: '💰',
  achievement: '🏆',
  career: '💼',
  health: '🏥',
  other: '📌',
}).map(([value, label]) => ({ value, label }))

/**
 * Events without a category are found under `other`. An unknown category appears only under `all`.
 */
export const filterMilestones = (timeline: LifeTimelineEvent[], filter: string) =>
  timeline.filter(({ category }) => filter === 'all' || (category || 'other') === filter)

const letterIcons = new Map(
  Object.entries({
    weekly: '💌',
    event: '💌',
    special: '🎂',
    milestone: '💕',
    achievement: '🏆',
    daily: '🗒',
    comfort: '🫂',
    celebrate: '🎉',
    missing: '🌙',
  }),
)

/**
 * Types without an icon of their own get a plain envelope.
 */
export const letterIcon = (type: string) => letterIcons.get(type) ?? '✉️'
