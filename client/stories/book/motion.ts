// How far the book is open, from 0 (closed) to 1 (flat open), and how that changes over time.
import { clamp, easeInOut } from '../../kit/numbers.ts'

const CFG = { openSec: 1.3, closeSec: 1.65 }
const SLOW_FACTOR = 3.3
const CAMERA_FOLLOW = 0.11
const CAMERA_SNAP = 0.0015

export interface BookMotion {
  p: number
  /** The opening that the camera follows, trailing `p`. */
  camP: number
  anim?: { from: number; to: number; t0: number; dur: number }
  slow: boolean
  /** The reader prefers reduced motion: book and camera arrive at once. */
  isInstant?: boolean
}

const shareRun = ({ t0, dur }: { t0: number; dur: number }, now: number) =>
  dur > 0 ? clamp((now - t0) / dur, 0, 1) : 1
const fullDuration = (to: number, { slow, isInstant }: BookMotion) =>
  isInstant ? 0 : (to === 1 ? CFG.openSec : CFG.closeSec) * 1000 * (slow ? SLOW_FACTOR : 1)

/** Open or opening. */
export const isOpen = ({ p, anim }: BookMotion) => (anim ? anim.to === 1 : p > 0.5)

export const isMoving = ({ p, camP, anim }: BookMotion) => anim !== undefined || camP !== p

/** False when the book is there already. */
export function startTurn(state: BookMotion, open: boolean, now: number) {
  const to = open ? 1 : 0
  if (Math.abs(state.p - to) < 0.0001) return false
  state.anim = { from: state.p, to, t0: now, dur: fullDuration(to, state) }
  return true
}

export function toggleSlow(state: BookMotion, now: number) {
  state.slow = !state.slow
  const { anim } = state
  if (!anim) return
  const dur = fullDuration(anim.to, state) * (1 - shareRun(anim, now))
  state.anim = { from: state.p, to: anim.to, t0: now, dur }
}

/** One displayed frame. True when an animation has just ended. */
export function advance(state: BookMotion, now: number) {
  const { anim } = state
  const k = anim ? shareRun(anim, now) : 0
  if (anim) state.p = k === 1 ? anim.to : anim.from + (anim.to - anim.from) * easeInOut(k)
  if (k === 1) state.anim = undefined
  state.camP += (state.p - state.camP) * CAMERA_FOLLOW
  if (state.isInstant || Math.abs(state.p - state.camP) < CAMERA_SNAP) state.camP = state.p
  return k === 1
}

/** In degrees. */
const foldAngle = (p: number) => 180 * (1 - p)

/** The spine starts to flatten at a fold angle of 90° and is flat from 10°. */
export function spineFlattening(p: number) {
  const raw = clamp((90 - foldAngle(p)) / 80, 0, 1)
  return Math.min(1, raw * raw * (3 - 2 * raw) + 0.6 * raw * (1 - raw))
}

export function statusLine(p: number, isBlank: boolean) {
  const rest = p > 0.985 ? ' · 摊开' : p < 0.015 ? ' · 合着' : ''
  return `开合 ${foldAngle(p).toFixed(1)}° · 书脊压平 ${spineFlattening(p).toFixed(2)} · ${isBlank ? '空白书' : '馆藏'}${rest}`
}
