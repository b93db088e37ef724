// The phases after the drop press: the toy falls, and the tray takes or refuses it.

import { clamp, easeOutCubic } from '../../../kit/numbers.ts'
import type { ClawState } from './ClawState.ts'
import type { PileEntry } from './pile.ts'
import { approach, CENTRE_X, DURATIONS, TRAY_Y } from './stage.ts'

/**
 * Seconds into the opening of the claw, which lasts 0.4 in all. At 0.12 the eased `close` has come
 * down to about 0.34, so the fingers are visibly apart before the toy leaves them.
 */
const LET_GO_AFTER = 0.12
const GRAVITY = 1150
const BOUNCE_ABOVE = 200
/**
 * `cap` is the top speed in pixels per second, while `pull` and `righting` are the rates that
 * `approach` takes for x and for the tilt.
 */
const ACCEPTED_FALL = { cap: 460, pull: 2.2, righting: 4 }
const REFUSED_FALL = { cap: 360, pull: 4, righting: 3 }

/** How many pixels of an accepted toy are already inside the tray. */
export function sunkDepth({ sim, trayMode, carriedToy }: ClawState) {
  if (trayMode !== 'open' || !carriedToy) return 0
  // `carry` is the toy's centre, so half its width leads to its lower edge. A toy 80 wide at y 430
  // over a mouth at 450 is 20 deep.
  return Math.max(0, sim.carry.y + carriedToy.w / 2 - sim.mouthY)
}

function fall({ sim }: ClawState, { cap, pull, righting }: typeof ACCEPTED_FALL, dt: number) {
  sim.fallV = Math.min(sim.fallV + GRAVITY * dt, cap)
  sim.carry = { x: approach(sim.carry.x, CENTRE_X, pull, dt), y: sim.carry.y + sim.fallV * dt }
  sim.xrot = approach(sim.xrot, 0, righting, dt)
  // Both kinds of fall are measured against the accepted cap, so a refused toy at 360 stretches by
  // about 0.07 and not the full 0.09.
  sim.stretch = (Math.abs(sim.fallV) / ACCEPTED_FALL.cap) * 0.09
}

function win(game: ClawState) {
  game.sim.carried = -1
  game.setOverTray(false)
  game.setTrayMode('win')
  game.enter('beat', 'celebrate')
}

function letGo(game: ClawState) {
  const { sim } = game
  sim.released = true
  sim.fallV = game._forceDeny ? 40 : 30
  if (game._forceDeny) return
  // Has to be noted before `win` sets `carried` to -1, because `celebrate` hands this index to the
  // verify hook later.
  game._lastGrabbed = sim.carried
  game.setTrayMode('open')
  if (game.reduce) win(game)
  else sim.mouthY = game.view?.measureMouth() ?? sim.mouthY
}

function hitTray(game: ClawState, { toy }: PileEntry) {
  const { sim } = game
  // Back onto the tray's surface first, so that the bounce starts from there however far the last
  // frame overshot. A toy at the cap of 360 leaves at about -101, comes down again below
  // `BOUNCE_ABOVE`, and settles on that second hit.
  sim.carry.y = TRAY_Y
  if (sim.fallV > BOUNCE_ABOVE) {
    sim.fallV *= -0.28
    sim.xrot += game.rand(-7, 7)
    return
  }
  sim.fallV = 0
  sim.stretch = 0
  game.setOverTray(false)
  game.setTrayMode('no')
  game.setMessage(game.texts.msgWrongToy(game.metaOf(toy).label, game.metaOf(game.target).label))
  game.enter('beat', 'deny')
}

export function drop(game: ClawState, dt: number) {
  const { sim } = game
  sim.close = 1 - easeOutCubic(clamp(sim.st / DURATIONS.open))
  if (!sim.released && sim.st > LET_GO_AFTER) letGo(game)
  // Read after `letGo`, which with `reduce` has already gone through `win` and left nothing to
  // fall.
  const toy = game.carriedToy
  if (!sim.released || !toy) return

  if (game.trayMode === 'open') {
    fall(game, ACCEPTED_FALL, dt)
    if (sunkDepth(game) >= toy.w + 4) win(game)
  } else {
    fall(game, REFUSED_FALL, dt)
    // The check on the speed keeps a toy that is rising from its bounce from counting as a second
    // hit.
    if (sim.fallV > 0 && sim.carry.y >= TRAY_Y) hitTray(game, toy)
  }
}

export function celebrate(game: ClawState) {
  const { stage, st } = game.sim
  if (stage === 'shine' && st >= DURATIONS.shine) game.setPhase('done')
  // Entering 'shine' ends this branch, so the verification is reported once, at the start of the
  // shine, while the phase 'done' waits until the shine is over.
  if (stage !== 'beat' || st < DURATIONS.beat) return
  game.enter('shine')
  game.setVerified()
  game.verifyHook(game._lastGrabbed)
}

export function refuse(game: ClawState, dt: number) {
  const { sim } = game
  const k = clamp(sim.st / DURATIONS.refusal)
  sim.swallow = easeOutCubic(k)
  sim.carry.y -= 46 * dt
  if (k < 1) return

  // `carried` still serves as the index here, so the wobble has to be given before the resets
  // below.
  const soft = game.soft[sim.carried]
  if (soft && game.carriedToy) {
    soft.vsq += 0.05
    soft.vrot += game.rand(-1, 1)
    game.nudgePile(game.carriedToy.x, 0.25)
  }
  sim.swallow = 0
  sim.carried = -1
  // Makes the toy's own picture in the pile visible again.
  game.taken = -1
  game.setTrayMode('')
  game.setPhase('idle')

  const hook = game.denyHook
  if (!hook) return
  // Cleared before the call, so that a new hook or a new forced denial set from inside `hook`
  // isn't wiped afterwards.
  game.denyHook = null
  game._forceDeny = false
  hook()
}
