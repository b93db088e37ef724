/*
 * Turns the flat list of achievements into what the dashboard shows: category chips with counts,
 * the wall of one category, the latest few and a background for each level. Chips and wall share
 * one filter, so their numbers agree. The functions hold no state and leave the given list as it
 * is.
 */
import type { LifeAchievement } from '../../../contract/characters/life.ts'
import { toMillis } from '../../kit/time.ts'
import { unlockedLatestFirst } from '../shared/lifeWords.ts'

const labels = new Map([
  ['all', '📋 全部'],
  ['time', '⏰ 时光'],
  ['affinity', '💕 情感'],
  ['mood', '😊 状态'],
  ['events', '🎯 经历'],
  ['wealth', '💰 财富'],
  ['interact', '💬 互动'],
  ['easter_egg', '🥚 彩蛋'],
  ['other', '📌 其他'],
])

/**
 * An empty category counts as `other`, just like a missing one.
 */
const categoryOf = ({ category }: LifeAchievement) => category || 'other'
const within = (all: LifeAchievement[], category: string) =>
  all.filter((one) => category === 'all' || categoryOf(one) === category)

/** `all`, then the categories in the order in which they first occur. */
export const categoriesOf = (all: LifeAchievement[]) =>
  [...new Set(['all', ...all.map(categoryOf)])].map((key) => {
    // Hidden achievements are counted in the total too. A category without a label shows its own
    // key behind a pin.
    const own = within(all, key)
    const unlocked = own.filter((one) => one.unlocked).length
    return { key, label: labels.get(key) ?? `📌 ${key}`, unlocked, total: own.length }
  })

export function wallOf(all: LifeAchievement[], category: string) {
  const own = within(all, category)
  const locked = own.filter(({ unlocked }) => !unlocked)
  // Hiding matters only while an achievement is locked; once unlocked it is passed on like the
  // others.
  const visible = locked.filter(({ hidden }) => !hidden)
  return {
    unlocked: unlockedLatestFirst(own),
    locked: visible,
    lockedCount: locked.length,
    hiddenCount: locked.length - visible.length,
  }
}

/**
 * Unlocked achievements without a date are left out, since they have no place in the order.
 */
export const recentOf = (all: LifeAchievement[]) =>
  all
    .filter(({ unlocked, unlocked_at }) => unlocked && unlocked_at)
    .toSorted((a, b) => toMillis(b.unlocked_at) - toMillis(a.unlocked_at))
    .slice(0, 3)

/**
 * Indexed by level; a level outside 0 to 4, or none, falls back to the first plate.
 */
const plates = ['clay', 'clay', 'sky', 'sand', 'plum']
export const plateOf = ({ level }: LifeAchievement) => ({
  background: `var(--tint-${plates[level] ?? plates[0]})`,
})
