/*
 * Plays whole draws on a made-up clock, to check that the wheel and the grid stop on the prize
 * they were given and take the expected time, and that odd board sizes are corrected.
 */
import { expect, test } from 'vitest'
import { boardOf, cellAt, gridRules } from './grid/gridMotion.ts'
import { advance, type MotionRules, startedAt, wrapped } from './motion.ts'
import { segmentStart, TURN, wheelRules } from './wheel/wheelMotion.ts'

/** Runs a whole draw whose answer comes at `answerAt`. */
function run(rules: MotionRules, { from = 0, answer = 0, answerAt = 0, frameMs = 16, chance = 0 }) {
  let motion = startedAt(from, 0)
  let now = 0
  while (motion.phase !== 'idle') {
    now += frameMs
    // The answer is what ends the loop: without one, the motion would cruise for ever.
    motion = advance(now >= answerAt ? { ...motion, answer } : motion, now, rules, () => chance)
  }
  return { ...motion, ms: now }
}

/**
 * The second row has long frames, a late answer and a start just short of a full turn; its chance
 * of 0.9 picks the wheel's longer run.
 */
const conditions = [
  { frameMs: 16, answerAt: 0, chance: 0, from: 0 },
  { frameMs: 130, answerAt: 4000, chance: 0.9, from: 5.9 },
]

test.each(conditions)('every draw lands on its answer: %o', (condition) => {
  for (const count of [1, 8, 13]) {
    for (let answer = 0; answer < count; answer++) {
      const wheel = run(wheelRules(count), { ...condition, answer })
      // Three quarters of a turn clockwise from the right is the top, where the pointer is.
      expect(wrapped(segmentStart(answer + 0.5, count) + wheel.position, TURN)).toBeCloseTo(0.75 * TURN)
      // The stop lies 3 or 4 whole turns on, plus less than one to reach the answer.
      expect(Math.floor((wheel.to - wheel.from) / TURN)).toBe(condition.chance ? 4 : 3)
      const grid = run(gridRules(count), { ...condition, answer })
      expect(cellAt(grid.position, count)).toBe(answer)
    }
  }
})

test('a draw takes its full time, and cruises for as long as the answer takes', () => {
  // Speeding up 1600, slowing down 3200 and settling 420 make 5220; the one cruising frame that
  // picks up the answer adds 1.
  expect(run(wheelRules(8), { frameMs: 1 }).ms).toBe(5221)
  expect(run(gridRules(9), { frameMs: 1 }).ms).toBe(5161)
  expect(run(wheelRules(8), { frameMs: 1, answerAt: 9000 }).ms).toBe(9000 + 3620)
})

test.each([
  [{}, { count: 9, button: 4 }],
  [
    { rows: 4, cols: '4' },
    { count: 16, button: 7 },
  ],
  [
    { rows: '1', cols: 'wide' },
    { rows: 2, cols: 3 },
  ],
])('the board of %o', (config, board) => {
  expect(boardOf(config)).toMatchObject(board)
})
