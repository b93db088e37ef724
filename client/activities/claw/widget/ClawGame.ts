/*
 * Turns frame times into game steps. Each call of `advance` bounds the time passed, moves the
 * cable and the pile, and then either steers the claw or hands the frame to the function for the
 * current phase. Those functions share `sim` and move the game on themselves.
 */
import { clamp } from '../../../kit/numbers.ts'
import { ClawState } from './ClawState.ts'
import { dive } from './dive.ts'
import { celebrate, drop, refuse } from './drop.ts'
import { dropIn, spring } from './pile.ts'
import { approach, isInDropZone } from './stage.ts'

const REDUCED_MOTION_PACE = 2.4

/** The claw game without a screen: a phase machine that is fed with time and chance. */
export class ClawGame extends ClawState {
  private lastFrame?: number

  /** Plays one frame; `time` is in milliseconds. */
  advance(time: number) {
    // The first frame has no predecessor and counts as 1/60 second. Later a 16 ms gap gives 0.016,
    // and a gap of a minute gives 0.04, so that nothing leaps.
    const passed = this.lastFrame === undefined ? 1 / 60 : clamp((time - this.lastFrame) / 1000, 0.004, 0.04)
    const dt = passed * (this.reduce ? REDUCED_MOTION_PACE : 1)
    this.lastFrame = time
    if (!this.reduce) this.swing(time, 60 * dt)
    this.wobblePile(dt)

    if (this.isSteerable) return this.steer(dt)
    this.sim.st += dt
    if (this.phase === 'seq') dive(this, dt)
    else if (this.phase === 'toTray') drop(this, dt)
    else if (this.phase === 'celebrate') celebrate(this)
    else if (this.phase === 'deny') refuse(this, dt)
  }

  private swing(time: number, f: number) {
    const { sim } = this
    const aim = this.isSteerable ? -sim.vx * 0.042 : 0
    // `f` is 1 at 60 frames a second and 2 at 30. The power makes the damping match: 0.93 ** 2 is
    // about 0.865, the loss of two short frames.
    sim.swayV = (sim.swayV + (aim - sim.sway) * 0.05 * f) * 0.93 ** f
    sim.sway += sim.swayV * f
    sim.breeze = 0.45 * Math.sin(time / 1500) + 0.12 * Math.sin(time / 521)
  }

  private wobblePile(dt: number) {
    for (const [index, { x }] of this.pile.entries()) {
      const soft = this.soft[index]
      if (!soft) continue
      // The landing toy is skipped so that it doesn't knock itself. The strength reaches its cap
      // at a speed of 1100.
      if (dropIn(soft, dt, this.rand)) this.nudgePile(x, Math.min(0.22, soft.evy * 0.0002), index)
      spring(soft, 60 * dt)
    }
  }

  private steer(dt: number) {
    const { sim } = this
    sim.drive = approach(sim.drive, this.dir, 6, dt)
    // Drag balances full drive at about 980 / 1.6, or 612 pixels a second.
    sim.vx = (sim.vx + sim.drive * 980 * dt) * Math.exp(-1.6 * dt)
    sim.x = clamp(sim.x + sim.vx * dt, 46, 334)
    if (this.phase !== 'carry') return
    this.hangToy(0.5 * sim.sway, 6, dt)
    this.setOverTray(isInDropZone(sim.x))
  }
}
