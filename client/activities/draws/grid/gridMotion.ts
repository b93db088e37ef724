/*
 * Turns the grid's settings into a board and gives the rules by which its light runs and stops.
 */
import type { GridConfig } from '../../../../contract/play/activities.ts'
import { type MotionRules, wrapped } from '../motion.ts'

function sideOf(value: GridConfig['rows']) {
  // Text such as '4' is read too; anything without a number gives 3, and less than 2 is raised to
  // 2.
  const cells = Number.parseInt(String(value), 10)
  return Number.isNaN(cells) ? 3 : Math.max(2, cells)
}

export function boardOf(config: Partial<GridConfig>) {
  const rows = sideOf(config.rows)
  const cols = sideOf(config.cols)
  // The middle cell: 4 on a 3 by 3 board. An even count has no middle, so 4 by 4 gives 7.
  return { rows, cols, count: rows * cols, button: Math.floor((rows * cols - 1) / 2) }
}

/** The light runs through the cells in reading order, one for each step. */
export const cellAt = (step: number, count: number) => wrapped(Math.floor(step), count)

export const gridRules = (count: number): MotionRules => ({
  speed: 14,
  settleMs: 360,
  // A swing of three full waves that starts at 0.18 and has all but faded at progress 1.
  swing: (progress) => 0.18 * Math.exp(-6 * progress) * Math.cos(6 * Math.PI * progress),
  // Two or three more rounds plus the way to the answer: with 9 cells, step 20, answer 5 and
  // chance 0.3, it is 20 + 18 + 3 = 41, which is cell 5.
  stopFor: (step, answer, chance) =>
    step + count * (chance < 0.5 ? 2 : 3) + wrapped(answer - cellAt(step, count), count),
})
