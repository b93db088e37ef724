/*
 * Decides which badges a life has earned and how far it is from the others. Each rule pairs a goal
 * with a function that measures the life in the same unit, and both the unlocking and the progress
 * display compare these two. Unlocking writes the time into the life under the rule's id, and the
 * display reads it back from there. An id that changes therefore loses the badges already stored
 * under it.
 */
import type { LifeAchievement } from '../../contract/characters/life.ts'
import { levelStarts } from './closeness.ts'
import type { Life } from './lifeState.ts'

/**
 * `reached` gives the raw measure, neither rounded nor limited. `level` is a place in
 * `levelNames`, from 1 to 3.
 */
interface Rule {
  id: string
  category: string
  emoji: string
  name: string
  description: string
  level: number
  goal: number
  hidden?: boolean
  reached: (life: Life, affinity: number) => number
}

/**
 * Counts 0 for a state that has no day count.
 */
const days = (life: Life) => life._cumulative_days ?? 0

const rules: Rule[] = [
  {
    id: 'week',
    category: 'time',
    emoji: '🌱',
    name: '一周',
    description: '一起过了七天',
    level: 1,
    goal: 7,
    reached: days,
  },
  {
    id: 'month',
    category: 'time',
    emoji: '🌿',
    name: '满月',
    description: '一起过了三十天',
    level: 2,
    goal: 30,
    reached: days,
  },
  {
    id: 'hundred',
    category: 'time',
    emoji: '🌳',
    name: '百日',
    description: '一起过了一百天',
    level: 3,
    goal: 100,
    reached: days,
  },
  {
    id: 'friend',
    category: 'affinity',
    emoji: '🤝',
    name: '成为朋友',
    description: `亲密度达到 ${levelStarts.朋友}`,
    level: 1,
    goal: levelStarts.朋友,
    reached: (_, affinity) => affinity,
  },
  {
    id: 'close',
    category: 'affinity',
    emoji: '💗',
    name: '很近很近',
    description: `亲密度达到 ${levelStarts.亲密}`,
    level: 3,
    goal: levelStarts.亲密,
    reached: (_, affinity) => affinity,
  },
  {
    id: 'sunny',
    category: 'mood',
    emoji: '☀️',
    name: '好心情',
    description: '心情到过八成',
    level: 1,
    goal: 80,
    // Mood levels lie between 0 and 1, so 0.8 counts as 80. The leading 0 covers an empty history,
    // for which `Math.max` would give -Infinity.
    reached: (life) => Math.max(0, ...life.mood.history.map(({ level }) => level * 100)),
  },
  {
    id: 'stories',
    category: 'events',
    emoji: '📖',
    name: '有故事的人',
    description: '经历了二十件事',
    level: 1,
    goal: 20,
    // `addEvents` keeps 60 events at most, so a goal above 60 could not be reached by this
    // measure.
    reached: (life) => life.events.length,
  },
  {
    id: 'saver',
    category: 'wealth',
    emoji: '🐖',
    name: '小小积蓄',
    description: '存下三个月的收入',
    level: 2,
    goal: 3,
    // Measures savings in months of income: a balance of 18000 at 6000 a month gives 3.
    reached: (life) => life.wallet.balance / life.wallet.monthly_income,
  },
  {
    id: 'decided',
    category: 'interact',
    emoji: '🍃',
    name: '你的一句话',
    description: '替 TA 做过一次决定',
    level: 1,
    goal: 1,
    reached: (life) => life.events.filter(({ type }) => type === 'big').length,
  },
  {
    id: 'bridge',
    category: 'easter_egg',
    emoji: '🌉',
    name: '桥的那头',
    description: '做完了同一个梦',
    level: 3,
    goal: 4,
    hidden: true,
    reached: (life) => life.dreamStep,
  },
]

/**
 * Levels count from 1, so place 0 is only a filler.
 */
const levelNames = ['', '铜', '银', '金']

/** All that a life can achieve, for the badge wall. */
export const achievementCatalogue = rules.map(({ goal, hidden = false, ...rule }) => ({
  ...rule,
  hidden,
  level_name: levelNames[rule.level] ?? '',
  max_progress: goal,
}))

/** Marks what was reached now. */
export function unlockReached(life: Life, affinity: number, at: number): Life {
  // Rules already unlocked are left out. A badge thus keeps its first time, and stays when the
  // measure falls again, as savings can.
  const fresh = rules.filter((rule) => !life.unlocked[rule.id] && rule.reached(life, affinity) >= rule.goal)
  // Without news the caller gets the same object back, not a copy.
  if (!fresh.length) return life
  const time = new Date(at).toISOString()
  return {
    ...life,
    unlocked: { ...life.unlocked, ...Object.fromEntries(fresh.map(({ id }) => [id, time])) },
    newUnlocks: [...life.newUnlocks, ...fresh.map(({ id }) => id)],
  }
}

/**
 * Whether a badge is unlocked comes from the stored times, not from the progress, so an unlocked
 * one can show less than its goal. Progress is rounded down: 2.9 months of savings show as 2 of 3,
 * never as full too early.
 */
export function achievementsOf(life: Life, affinity: number): LifeAchievement[] {
  return rules.map(({ goal, reached, hidden = false, ...rule }) => ({
    ...rule,
    hidden,
    level_name: levelNames[rule.level] ?? '',
    unlocked: rule.id in life.unlocked,
    unlocked_at: life.unlocked[rule.id],
    progress: Math.min(goal, Math.floor(reached(life, affinity))),
    max_progress: goal,
  }))
}
