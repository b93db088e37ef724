// The phase "seq": the claw opens, dives, closes and comes up again.

import { clamp, easeInOut, easeOutCubic } from '../../../kit/numbers.ts'
import type { ClawState } from './ClawState.ts'
import { centreY, pickUnderClaw } from './pile.ts'
import { DURATIONS, HOLD_OFFSET, REST_Y } from './stage.ts'

const LIFT = 8
const WIDE_OPEN = -0.55
const EMPTY_DEPTH = 198
/**
 * The distance in pixels at which the push on a toy has faded to nothing.
 */
const PUSH_REACH = 56

/**
 * Finds how deep the claw must go for the toy to hang just where it lies: the sum in `hangToy`
 * turned round, and kept between 130 and 434.
 */
function depthOf({ pile, sim }: ClawState) {
  const toy = pile[pickUnderClaw(pile, sim.x)]
  return toy ? clamp(centreY(toy) - HOLD_OFFSET - toy.w / 2, 130, 434) : EMPTY_DEPTH
}

function pushToysAside({ pile, soft, sim }: ClawState, dt: number) {
  for (const [index, { x }] of pile.entries()) {
    // A toy 14 pixels away gets three quarters of the full push, and one at 56 or more gets none.
    const push = (1 - Math.abs(x - sim.x) / PUSH_REACH) * 7 * dt
    const state = soft[index]
    if (!state || push <= 0) continue
    state.vdx += x < sim.x ? -push : push
    state.vsq += 0.012 * push
  }
}

function grab(game: ClawState) {
  const { sim } = game
  // Set before any nudge, because `nudgePile` leaves out the carried toy.
  sim.carried = pickUnderClaw(game.pile, sim.x)
  const toy = game.carriedToy
  if (!toy) return game.nudgePile(sim.x, 0.2)
  game.taken = sim.carried
  sim.carry = { x: toy.x, y: centreY(toy) }
  // Starts from the tilt the toy has in the pile, so that `hangToy` can ease it upright without a
  // snap.
  sim.xrot = toy.rot + (game.soft[sim.carried]?.rot ?? 0)
  game.nudgePile(toy.x, 0.35)
}

/**
 * Plays one frame of the current stage. The claw's pose is computed from the stage's progress `k`,
 * not added up, so each stage ends at the same place at any frame rate.
 */
export function dive(game: ClawState, dt: number) {
  const { sim, reduce } = game
  const { stage } = sim
  if (stage === '' || stage === 'idle') return
  const k = clamp(sim.st / DURATIONS[stage])
  const isOver = k === 1
  // Math.sin(Math.PI) isn't exactly 0 in floating point, so the end is set by hand.
  const bow = isOver ? 0 : Math.sin(Math.PI * k)

  switch (stage) {
    case 'antic':
      sim.y = REST_Y - LIFT * easeOutCubic(k)
      sim.close = WIDE_OPEN * easeOutCubic(k)
      if (!isOver) return
      // Fixed once per dive. The claw can't be steered in this phase, so the toy below stays the
      // same.
      sim.depthY = depthOf(game)
      return game.enter('down')
    case 'down':
      // Squaring speeds the fall up: halfway through the time, a quarter of the way is done.
      sim.y = REST_Y - LIFT + (sim.depthY - (REST_Y - LIFT)) * k ** 2
      if (sim.y > 130 && !reduce) pushToysAside(game, dt)
      if (isOver) game.enter('dwell1')
      return
    case 'dwell1':
      sim.y = sim.depthY + (reduce ? 0 : 3.5 * bow)
      if (isOver) game.enter('close')
      return
    case 'close':
      sim.close = WIDE_OPEN + (1 - WIDE_OPEN) * easeOutCubic(k)
      if (!isOver) return
      grab(game)
      return game.enter('dwell2')
    case 'dwell2':
      game.hangToy(0, 3.5, dt)
      // An empty claw has no weight to show, and reduced motion skips the dip too.
      if (isOver) game.enter(game.carriedToy && !reduce ? 'load' : 'up')
      return
    case 'load':
      sim.y = sim.depthY + 6 * bow
      sim.close = 1 + 0.12 * bow
      game.hangToy(0, 3.5, dt)
      if (isOver) game.enter('up')
      return
    case 'up':
      sim.y = sim.depthY + (REST_Y - sim.depthY) * easeInOut(k)
      game.hangToy(0, 3.5, dt)
      if (!isOver) return
      game.setMessage(game.carriedToy ? null : game.texts.msgEmpty)
      // Hands control back to the player. The stage stays at "up" until the next `enter`, which
      // also resets its clock.
      game.setPhase(game.carriedToy ? 'carry' : 'idle')
  }
}
