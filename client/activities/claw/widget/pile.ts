// Where the toys lie, and how they wobble.

import { clamp } from '../../../kit/numbers.ts'
import { FLOOR_Y, type Rand, randOf, STAGE_WIDTH, shuffled } from './stage.ts'
import { DEFAULT_TOYS, DEFAULT_WIDTH, type Toy } from './toys.ts'

export interface PileEntry {
  toy: string
  w: number
  /** The centre. */
  x: number
  /** The height of its bottom above the floor. */
  b: number
  /** 4 for the target's slot, 2 for the front row, 1 for the back row. */
  z: number
  rot: number
  dropFrom: number
  delay: number
}

/** A toy's offset from its place. Velocities are per 1/60 s; `ey` and `evy` belong to its drop-in. */
export interface SoftState {
  dx: number
  dy: number
  rot: number
  /** Positive makes the picture taller and narrower. */
  sq: number
  vdx: number
  vdy: number
  vrot: number
  vsq: number
  ey: number
  evy: number
  delay: number
  landed: boolean
}

const FRONT_SLOTS = 8
const FRONT_SPAN = STAGE_WIDTH - 80
const GRAB_REACH = 38
const NUDGE_REACH = 80
const DROP_IN_GRAVITY = 1500

const onStage = (x: number) => clamp(x, 26, 354)
export const centreY = ({ b, w }: PileEntry) => FLOOR_Y - b - 0.46 * w

/** An overlapping front row with the target near its middle, and further toys in the gaps behind; 13 at most. */
export function layoutToyPile(
  target: string,
  toys: Pick<Toy, 'toy' | 'w'>[],
  rand: Rand = randOf(Math.random),
): PileEntry[] {
  const all = shuffled(toys.length ? toys : DEFAULT_TOYS, rand)
  const wanted = all.find(({ toy }) => toy === target) ?? { toy: target, w: DEFAULT_WIDTH }
  const others = all.filter((entry) => entry !== wanted)
  const frontCount = Math.min(FRONT_SLOTS, all.length)
  const targetSlot = 2 + Math.floor(rand(0, 1) * Math.max(1, frontCount - 3))

  const row = Array.from({ length: frontCount }, (_, slot) => {
    const { toy, w } = slot === targetSlot ? wanted : (others.shift() ?? wanted)
    return { toy, w: w * (slot === targetSlot ? rand(1, 1.05) : rand(0.76, 0.86)), centre: 0 }
  })
  let span = 0
  for (const [slot, entry] of row.entries()) {
    const before = row[slot - 1]
    if (before) span += ((before.w + entry.w) / 2) * rand(0.62, 0.68)
    entry.centre = span
  }
  const scale = Math.min(1, FRONT_SPAN / span)
  const start = (STAGE_WIDTH - span * scale) / 2
  for (const entry of row) entry.centre = start + entry.centre * scale + rand(-3, 3)

  const front = row.map(({ toy, w, centre }, slot) => ({
    toy,
    w: w * scale,
    x: onStage(centre),
    b: rand(0, 2),
    z: slot === targetSlot ? 4 : 2,
    rot: rand(-7, 7),
    dropFrom: -rand(380, 500),
    delay: 0.05 * slot + rand(0, 0.1),
  }))

  const freeGaps = row.flatMap(({ centre }, slot) => {
    const next = row[slot + 1]
    return next && slot !== targetSlot - 1 && slot !== targetSlot ? [(centre + next.centre) / 2] : []
  })
  const back = shuffled(freeGaps, rand).flatMap((middle, order) =>
    others.splice(0, 1).map(({ toy, w }) => ({
      toy,
      w: w * rand(0.75, 0.85),
      x: onStage(middle + rand(-3, 3)),
      b: rand(6, 16),
      z: 1,
      rot: rand(-8, 8),
      dropFrom: -rand(400, 520),
      delay: 0.45 + 0.08 * order + rand(0, 0.1),
    })),
  )
  const tilted = back[Math.floor(rand(0, back.length))]
  if (tilted) tilted.rot = rand(10, 16) * (rand(0, 1) < 0.5 ? -1 : 1)
  return [...front, ...back]
}

/** The pile index of the toy that a claw at `x` would get, or -1. */
export function pickUnderClaw(pile: PileEntry[], x: number): number {
  let [best, bestScore] = [-1, -Infinity]
  for (const [index, entry] of pile.entries()) {
    const distance = Math.abs(entry.x - x)
    const score = entry.z * 100 - distance
    if (distance < GRAB_REACH && score > bestScore) [best, bestScore] = [index, score]
  }
  return best
}

/**
 * A toy in the back row is covered by the front row wherever the claw dives, and a pile has no room for more than 13.
 * Such a toy takes the target's slot, so that a paid play can always be won.
 */
export function bringWithinReach(pile: PileEntry[], toy: string) {
  const place = pile.find((entry) => entry.toy === toy)
  const targetSlot = pile.find(({ z }) => z === 4)
  if (!targetSlot || (place && pile[pickUnderClaw(pile, place.x)] === place)) return
  if (place) place.toy = targetSlot.toy
  targetSlot.toy = toy
}

export function softStateOf({ dropFrom, delay }: PileEntry, isLanded: boolean): SoftState {
  const still = { dx: 0, dy: 0, rot: 0, sq: 0, vdx: 0, vdy: 0, vrot: 0, vsq: 0, evy: 0 }
  return { ...still, ey: isLanded ? 0 : dropFrom, delay: isLanded ? 0 : delay, landed: isLanded }
}

/** Gives a toy its share of a knock that came `offset` pixels to its left. */
export function knock(soft: SoftState, offset: number, strength: number) {
  if (Math.abs(offset) >= NUDGE_REACH) return
  const push = (1 - Math.abs(offset) / NUDGE_REACH) * strength
  const side = offset < 0 ? -1 : 1
  soft.vdx += side * push * 1.6
  soft.vdy -= push * 1.1
  soft.vrot += side * push * 2
  soft.vsq += push * 0.02
}

/** One frame of a toy's drop-in. True in the frame in which it lands. */
export function dropIn(soft: SoftState, dt: number, rand: Rand): boolean {
  if (soft.landed) return false
  if (soft.delay > 0) {
    soft.delay -= dt
    return false
  }
  soft.evy += DROP_IN_GRAVITY * dt
  soft.ey += soft.evy * dt
  if (soft.ey < 0) return false
  soft.ey = 0
  soft.landed = true
  soft.vsq += Math.min(0.055, soft.evy * 0.00006)
  soft.vrot += rand(-0.8, 0.8)
  return true
}

/** Damped springs pull a toy back to its place; `f` is the frame's length in sixtieths of a second. */
export function spring(soft: SoftState, f: number) {
  soft.vdx = (soft.vdx - soft.dx * 0.055 * f) * 0.9 ** f
  soft.vdy = (soft.vdy - soft.dy * 0.055 * f) * 0.9 ** f
  soft.vrot = (soft.vrot - soft.rot * 0.05 * f) * 0.91 ** f
  soft.vsq = (soft.vsq - soft.sq * 0.13 * f) * 0.84 ** f
  soft.dx += soft.vdx * f
  soft.dy += soft.vdy * f
  soft.rot += soft.vrot * f
  soft.sq += soft.vsq * f
}
