// The state of a claw game, and the actions that a player or a host can take between frames.
import {
  bringWithinReach,
  knock,
  layoutToyPile,
  type PileEntry,
  type SoftState,
  softStateOf,
} from './pile.ts'
import {
  approach,
  CENTRE_X,
  cableLength,
  type DURATIONS,
  HOLD_OFFSET,
  isInDropZone,
  RAIL_Y,
  type Rand,
  REST_Y,
  randOf,
} from './stage.ts'
import { type ClawTexts, LOCALE_MAP } from './texts.ts'
import { DEFAULT_ACCENT, DEFAULT_TOYS, DEFAULT_WIDTH, TOY_META, type Toy, type ToyMeta } from './toys.ts'

type Phase = 'idle' | 'seq' | 'carry' | 'toTray' | 'celebrate' | 'deny' | 'done'
type Stage = Exclude<keyof typeof DURATIONS, 'refusal'> | 'idle' | ''
type TrayMode = '' | 'open' | 'win' | 'no'

export interface GameOptions {
  target?: string
  toys?: (Pick<Toy, 'toy'> & Partial<Toy>)[]
  locale?: keyof typeof LOCALE_MAP
  /** Gets the pile index of the accepted toy. */
  onVerify?: (pileIndex: number) => void
  /** Reduced motion. */
  reduce?: boolean
  random?: () => number
}

/** Events for the view. */
export interface GameView {
  updateSubtitle(): void
  updateTrayVisual(): void
  updateUIForPhase(): void
  /** Follows `verified`, in both directions. */
  setVerified(): void
  /** The height at which a falling toy enters the tray. */
  measureMouth(): number | undefined
}

export class ClawState {
  phase: Phase = 'idle'
  verified = false
  message: string | null = null
  overTray = false
  trayMode: TrayMode = ''
  /** The steering input, from -1 to 1. */
  dir = 0
  target: string
  _lastGrabbed = -1
  _forceDeny = false
  verifyHook: (pileIndex: number) => void
  denyHook?: (() => void) | null
  /** The pile index of the toy that has left the pile: it stays away after its delivery, until the restart. */
  taken = -1
  view?: GameView
  readonly texts: ClawTexts
  readonly toys: Toy[]
  readonly pile: PileEntry[]
  readonly soft: SoftState[]
  readonly reduce: boolean
  readonly rand: Rand
  readonly sim = {
    x: CENTRE_X,
    y: REST_Y,
    vx: 0,
    drive: 0,
    sway: 0,
    swayV: 0,
    breeze: 0,
    /** The fingers: -0.55 wide open, 0 at rest, 1 closed. */
    close: 0,
    carried: -1,
    carry: { x: 0, y: 0 },
    stage: '' as Stage,
    /** Seconds spent in the stage. */
    st: 0,
    depthY: 198,
    fallV: 0,
    stretch: 0,
    xrot: 0,
    swallow: 0,
    released: false,
    mouthY: 353,
  }

  constructor({ target, toys = [], locale = 'en', onVerify, reduce = false, random }: GameOptions = {}) {
    this.texts = LOCALE_MAP[locale]
    this.rand = randOf(random ?? Math.random)
    this.reduce = reduce
    this.verifyHook = onVerify ?? (() => {})
    this.toys = (toys.length ? toys : DEFAULT_TOYS).map(({ toy, label, accent, w }) => ({
      toy,
      label: label || TOY_META[toy]?.label || toy,
      accent: accent || DEFAULT_ACCENT,
      w: w || DEFAULT_WIDTH,
    }))
    this.target = target ?? this.toys[Math.floor(this.rand(0, this.toys.length))]?.toy ?? ''
    this.pile = layoutToyPile(this.target, this.toys, this.rand)
    this.soft = this.pile.map((entry) => softStateOf(entry, reduce))
  }

  /** The game's only button. A host may replace this method on the instance. */
  action = () => {
    if (this.verified) return
    if (this.phase === 'idle') {
      this.setMessage(null)
      this.sim.close = 0
      this.enter('antic', 'seq')
    } else if (this.phase === 'carry') {
      if (!isInDropZone(this.sim.x)) return this.setMessage(this.texts.msgNotOverTray)
      Object.assign(this.sim, { fallV: 0, swallow: 0, stretch: 0, released: false })
      this.setOverTray(false)
      this.enter('open', 'toTray')
    }
  }

  setTarget(toy: string) {
    if (!this.toys.some((known) => known.toy === toy)) return
    bringWithinReach(this.pile, toy)
    this.target = toy
    this.setVerified(false)
    this.setPhase('idle')
  }

  /** A new game on the same pile. */
  restart() {
    Object.assign(this.sim, { carried: -1, close: 0, fallV: 0, swallow: 0, stretch: 0, xrot: 0 })
    this.taken = -1
    this.overTray = false
    this.trayMode = ''
    this.message = null
    this.setVerified(false)
    this.enter('idle', 'idle')
  }

  setVerifyHandler(hook: (pileIndex: number) => void) {
    this.verifyHook = hook
  }
  setDenyHandler(hook: (() => void) | null) {
    this.denyHook = hook
  }
  setForceDeny(flag: boolean) {
    this._forceDeny = flag
  }
  setMessage(text: string | null) {
    this.message = text
    this.view?.updateSubtitle()
  }
  setPhase(phase: Phase) {
    this.phase = phase
    this.view?.updateTrayVisual()
    this.view?.updateUIForPhase()
  }
  setOverTray(flag: boolean) {
    if (flag === this.overTray) return
    this.overTray = flag
    this.view?.updateTrayVisual()
  }
  setTrayMode(mode: TrayMode) {
    this.trayMode = mode
    this.view?.updateTrayVisual()
  }
  setVerified(flag = true) {
    this.verified = flag
    this.view?.setVerified()
  }

  enter(stage: Stage, phase?: Phase) {
    this.sim.stage = stage
    this.sim.st = 0
    if (phase) this.setPhase(phase)
  }

  metaOf(toy: string): ToyMeta {
    return (
      this.toys.find((known) => known.toy === toy) ?? TOY_META[toy] ?? { label: toy, accent: DEFAULT_ACCENT }
    )
  }

  get carriedToy(): PileEntry | undefined {
    return this.pile[this.sim.carried]
  }

  /** The cable's angle in degrees. */
  get angle() {
    return this.reduce ? 0 : this.sim.sway + this.sim.breeze
  }

  /** The step that the strip above the machine marks. */
  get step() {
    if (this.verified || ['carry', 'toTray', 'celebrate'].includes(this.phase)) return 3
    return this.phase === 'seq' ? 2 : 1
  }

  clawTip() {
    const length = cableLength(this.sim.y)
    const radians = (this.angle * Math.PI) / 180
    return { x: this.sim.x + Math.sin(radians) * length, y: RAIL_Y + Math.cos(radians) * length }
  }

  /** Hangs the carried toy under the claw, its tilt moving towards `tilt`. */
  hangToy(tilt: number, rate: number, dt: number) {
    if (!this.carriedToy) return
    const tip = this.clawTip()
    this.sim.xrot = approach(this.sim.xrot, tilt, rate, dt)
    this.sim.carry = { x: tip.x, y: tip.y + HOLD_OFFSET + this.carriedToy.w / 2 }
  }

  nudgePile(x: number, strength: number, skip = -1) {
    for (const [index, entry] of this.pile.entries()) {
      const soft = this.soft[index]
      if (soft && index !== skip && index !== this.sim.carried) knock(soft, entry.x - x, strength)
    }
  }

  get isSteerable() {
    return this.phase === 'idle' || this.phase === 'carry'
  }
}
