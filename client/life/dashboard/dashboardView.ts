import type { LifeAchievement } from '../../../contract/characters/life.ts'

/** What the user has opened and chosen. It belongs to the page, since every load builds the dashboard anew. */
export const newDashboardView = () => ({
  tab: 'feed' as 'feed' | 'profile' | 'finance' | 'memory',
  isMenuOpen: false,
  dayKind: 'weekday' as 'weekday' | 'weekend',
  category: 'all',
  isCategoryListOpen: false,
  showsLocked: false,
  achievement: undefined as LifeAchievement | undefined,
  expense: undefined as string | undefined,
  dreamFilter: 'all',
  milestoneFilter: 'all',
  expanded: { log: false, dreams: false, memories: false, diary: false },
  unfolded: { housing: false, surroundings: false, neighbors: false },
})
