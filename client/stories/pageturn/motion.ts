// What a pointer's movement means for a turn. Velocities are in progress per millisecond.

import { clamp } from '../../kit/numbers.ts'
import type { Direction, Layout, Side } from './positions.ts'

export interface TurnSample {
  time: number
  progress: number
}

const FLICK_SPEED = 0.0004
const FLICK_START = 0.02
export const PEEK_HEIGHT = 0.06

export function dragDirection(dx: number, dy: number, threshold: number): Direction | undefined {
  if (Math.abs(dx) < threshold || Math.abs(dx) <= Math.abs(dy)) return
  return dx < 0 ? 'next' : 'prev'
}

export function grabSideAllows(direction: Direction, side: Side, layout: Layout): boolean {
  return layout === 'single' || side === (direction === 'next' ? 'right' : 'left')
}

export function dragProgress(travel: number, span: number, layout: Layout): number {
  const reach = layout === 'spread' ? span : 0.9 * span
  return reach > 0 ? clamp(Math.abs(travel) / reach, 0, 1) : 0
}

export function releaseVelocity(samples: TurnSample[], windowMs = 90): number {
  const newest = samples.at(-1)
  if (!newest) return 0
  const tooOld = samples.findLastIndex(({ time }) => newest.time - time > windowMs)
  const oldest = samples[tooOld + 1] ?? newest
  const elapsed = newest.time - oldest.time
  return elapsed > 0 ? (newest.progress - oldest.progress) / elapsed : 0
}

/** Where a released sheet goes: 1 completes the turn, 0 returns it. */
export function commitDecision(progress: number, velocity: number, commitAt: number): 0 | 1 {
  if (velocity <= -FLICK_SPEED) return 0
  if (velocity >= FLICK_SPEED && progress >= FLICK_START) return 1
  return progress > commitAt ? 1 : 0
}

export function settleDuration(remaining: number, duration: number, velocity = 0, floor = 120): number {
  const base = duration * Math.abs(remaining)
  if (Math.abs(velocity) < FLICK_SPEED || remaining === 0) return base
  // The easing starts with slope 3, so in this time the sheet sets off at the speed of the finger
  const flickTime = (3 * Math.abs(remaining)) / Math.abs(velocity)
  return Math.max(Math.min(floor, base), Math.min(base, flickTime))
}

/** The progress of a corner that lifts for a mouse at `distance` from the page's outer edge. */
export function peekAmount(distance: number, zone: number, top = PEEK_HEIGHT): number {
  if (zone <= 0 || distance < 0 || distance > zone) return 0
  const nearness = 1 - distance / zone
  return top * nearness ** 2 * (3 - 2 * nearness)
}

/** How many sheets a grab takes, `fraction` of the way from the page's edge across the block's handle. */
export function blockCount(fraction: number, reach: number): number {
  if (!(fraction >= 0 && fraction <= 1)) return 0
  return clamp(Math.ceil(fraction * reach), 1, reach)
}
