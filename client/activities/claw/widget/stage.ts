// The stage's dimensions in pixels, from the top left corner of the glass, and the easing curves.
import { shuffle } from '../../../kit/chance.ts'

export const STAGE_WIDTH = 380
export const FLOOR_Y = 480
export const RAIL_Y = 14
export const REST_Y = 80
export const TRAY_Y = 454
export const CENTRE_X = 190
/** From the claw head down to the top of the toy that it holds. */
export const HOLD_OFFSET = 46

/** Seconds that each stage of a dive, a drop and its outcome lasts. */
export const DURATIONS = {
  antic: 0.16,
  down: 0.78,
  dwell1: 0.18,
  close: 0.45,
  dwell2: 0.26,
  load: 0.24,
  up: 0.95,
  open: 0.4,
  beat: 0.28,
  shine: 0.7,
  refusal: 0.46,
}

/** One frame of moving towards `goal`, the same at any frame rate. */
export const approach = (value: number, goal: number, rate: number, dt: number) =>
  value + (goal - value) * (1 - Math.exp(-rate * dt))

export const isInDropZone = (x: number) => x >= 150 && x <= 230
export const cableLength = (y: number) => Math.max(2, y - RAIL_Y)

/** A uniform random number from `low` up to `high`. */
export type Rand = (low: number, high: number) => number
export const randOf =
  (random: () => number): Rand =>
  (low, high) =>
    low + random() * (high - low)

export const shuffled = <T>(list: readonly T[], rand: Rand) => shuffle(list, () => rand(0, 1))
