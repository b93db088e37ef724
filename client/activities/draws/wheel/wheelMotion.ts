// Angles are those of a canvas: clockwise, with 0 to the right. The pointer is at the top.
import { type Motion, type MotionRules, wrapped } from '../motion.ts'

export const TURN = 2 * Math.PI
const SPEED = 8
const BLUR_PER_SPEED = 0.35
/** The share of the slowing down after which the winning segment lights up. */
const HIGHLIGHT_FROM = 0.55

/** Where a segment begins on a wheel that isn't turned. */
export const segmentStart = (index: number, count: number) => (index * TURN) / count - Math.PI / 2

/** Turned by this, the wheel has the middle of the segment under the pointer. */
export const restAngle = (index: number, count: number) => wrapped((-(index + 0.5) * TURN) / count, TURN)

export const wheelRules = (count: number): MotionRules => ({
  speed: SPEED,
  settleMs: 420,
  swing: (progress) => 0.05 * Math.exp(-5 * progress) * Math.cos(6.5 * Math.PI * progress),
  stopFor: (angle, answer, chance) =>
    angle + TURN * (chance < 0.5 ? 3 : 4) + wrapped(restAngle(answer, count) - angle, TURN),
})

/** Changes with each segment that passes; a wheel of one prize has nothing to tick against. */
export const tickIndex = (angle: number, count: number) =>
  count < 2 ? -1 : Math.floor(wrapped(angle + Math.PI / 2, TURN) / (TURN / count))

/** In pixels. */
export function blurOf({ phase, progress }: Motion) {
  const shareOfSpeed = { idle: 0, accel: progress ** 2, cruise: 1, decel: (1 - progress) ** 2, settle: 0 }[
    phase
  ]
  return SPEED * shareOfSpeed * BLUR_PER_SPEED
}

export function highlightAlpha({ phase, progress }: Motion) {
  if (phase === 'decel') return Math.max(0, (progress - HIGHLIGHT_FROM) / (1 - HIGHLIGHT_FROM))
  return phase === 'settle' || phase === 'idle' ? 1 : 0
}
