/*
 * Draws a goal with its milestones and moves it forward step by step until it is reached.
 */
import type { LifeGoal } from '../../contract/characters/life.ts'
import { clamp } from '../numbers.ts'
import { filled, type Life, pickFresh, type Random } from './lifeState.ts'
import { goals } from './worlds.ts'

export function newGoal(
  random: Random,
  life: Pick<Life, 'career' | 'environment' | 'social_circle'>,
  former: string[] = [],
): LifeGoal {
  const { description, steps } = pickFresh(goals, (goal) => goal.description, former, random)
  return {
    description,
    progress: 0,
    milestones: steps.map((step) => ({ description: filled(step, life, random), progress: 0 })),
  }
}

/**
 * Adds 3 to 8 points per call. The call that reaches 100 sets `goalAchieved`; the next one clears
 * it and draws another goal, avoiding the one just finished.
 */
export function stepGoal(life: Life, random: Random): Pick<Life, 'goal' | 'goalAchieved'> {
  if (life.goal.progress >= 100)
    return { goal: newGoal(random, life, [life.goal.description]), goalAchieved: null }
  const progress = Math.min(100, life.goal.progress + 3 + Math.floor(random() * 6))
  // Milestones fill one after another: with four of them a progress of 60 gives 100, 100, 40 and
  // 0.
  const share = 100 / life.goal.milestones.length
  return {
    goal: {
      ...life.goal,
      progress,
      milestones: life.goal.milestones.map((milestone, index) => ({
        ...milestone,
        progress: Math.round(clamp((progress - index * share) / share, 0, 1) * 100),
      })),
    },
    goalAchieved: progress >= 100 ? { description: life.goal.description } : null,
  }
}
