// How a draw moves: it speeds up, cruises until the result arrives, slows down onto it and settles with a small swing.
import { clamp } from '../../kit/numbers.ts'

const ACCEL_MS = 1600
const DECEL_MS = 3200

type Phase = 'idle' | 'accel' | 'cruise' | 'decel' | 'settle'

/** What differs between the wheel, whose position is an angle, and the grid, whose position is a step. */
export interface MotionRules {
  /** Units of position a second. */
  speed: number
  settleMs: number
  /** The distance from the stop while it swings out; `progress` runs from 0 to 1. */
  swing(progress: number): number
  /** Where to stop from `position`. `chance`, in [0, 1), picks the number of extra rounds. */
  stopFor(position: number, answer: number, chance: number): number
}

export interface Motion {
  phase: Phase
  position: number
  /** Of the current phase, 0 to 1. */
  progress: number
  /** The prize index, once the service has named it. */
  answer?: number
  phaseStart: number
  lastFrame?: number
  from: number
  to: number
}

/** `value` brought into [0, span). */
export const wrapped = (value: number, span: number) => ((value % span) + span) % span

export const restingAt = (position: number): Motion => ({
  phase: 'idle',
  position,
  progress: 0,
  phaseStart: 0,
  from: 0,
  to: 0,
})

export const startedAt = (position: number, now: number): Motion => ({
  ...restingAt(position),
  phase: 'accel',
  phaseStart: now,
})

/** The motion at the frame of time `now`. It is "idle" again when it has come to rest on its answer. */
export function advance(before: Motion, now: number, rules: MotionRules, random: () => number): Motion {
  const seconds = before.lastFrame === undefined ? 1 / 60 : (now - before.lastFrame) / 1000
  const motion = { ...before, lastFrame: now }
  const progressOver = (ms: number) => clamp((now - motion.phaseStart) / ms, 0, 1)
  const entering = (phase: Phase, position: number) => ({
    ...motion,
    phase,
    position,
    progress: 0,
    phaseStart: now,
  })

  switch (motion.phase) {
    case 'accel': {
      const progress = progressOver(ACCEL_MS)
      const position = motion.position + rules.speed * progress ** 2 * seconds
      return progress < 1 ? { ...motion, progress, position } : entering('cruise', position)
    }
    case 'cruise': {
      const position = motion.position + rules.speed * seconds
      if (motion.answer === undefined) return { ...motion, position }
      return {
        ...entering('decel', position),
        from: position,
        to: rules.stopFor(position, motion.answer, random()),
      }
    }
    case 'decel': {
      const progress = progressOver(DECEL_MS)
      const position = motion.from + (motion.to - motion.from) * (1 - (1 - progress) ** 2)
      return progress < 1 ? { ...motion, progress, position } : entering('settle', motion.to)
    }
    case 'settle': {
      const progress = progressOver(rules.settleMs)
      return progress < 1
        ? { ...motion, progress, position: motion.to + rules.swing(progress) }
        : entering('idle', motion.to)
    }
    default:
      return before
  }
}
