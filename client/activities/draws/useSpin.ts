import { onScopeDispose, type Ref, ref, shallowRef } from 'vue'
import { celebrate, clearCelebration } from './effects/celebration.ts'
import { playTick, winSounds } from './effects/sounds.ts'
import { advance, type Motion, type MotionRules, restingAt, startedAt } from './motion.ts'
import type { ActivityPrize } from './prizes.ts'

/** What a wheel or a grid offers the panel that sends its draw. */
export interface DrawBoard {
  setResult(index: number): void
  cancelSpin(): void
}

/** How the result leaves: "close" sinks away, the others fly back into the board. */
export type ExitMode = '' | 'close' | 'claim'

interface SpinOptions {
  canvas: Readonly<Ref<HTMLCanvasElement | null>>
  prizes: () => ActivityPrize[]
  rules: () => MotionRules
  /** A tick sounds whenever this changes. */
  tickAt: (position: number) => number
  /** The position at which this prize rests. */
  restOf: (index: number) => number
  paint: (motion: Motion) => void
  onDone: () => void
}

/** From the middle of the screen to the middle of the canvas. */
function offsetOf(canvas: HTMLCanvasElement | null) {
  const box = canvas?.getBoundingClientRect()
  if (!box?.width) return { x: 0, y: 0 }
  return { x: box.left + (box.width - innerWidth) / 2, y: box.top + (box.height - innerHeight) / 2 }
}

/** What the wheel and the grid share: the frames of a draw, and its result. No frame is requested while at rest. */
export function useSpin({ canvas, prizes, rules, tickAt, restOf, paint, onDone }: SpinOptions) {
  const isSpinning = ref(false)
  const result = shallowRef<ActivityPrize>()
  const exitMode = ref<ExitMode>('')
  const origin = shallowRef({ x: 0, y: 0 })
  let motion = restingAt(0)
  let frame = 0
  let lastTick = -1

  function rest(at: Motion) {
    cancelAnimationFrame(frame)
    motion = at
    isSpinning.value = false
    paint(motion)
  }

  function finish(answer: number) {
    const prize = prizes()[answer]
    rest({ ...restingAt(restOf(answer)), answer })
    result.value = prize
    exitMode.value = ''
    origin.value = offsetOf(canvas.value)
    if (prize) {
      winSounds[prize.rarity]()
      celebrate(prize.rarity)
    }
    onDone()
  }

  function step(now: number) {
    motion = advance(motion, now, rules(), Math.random)
    const tick = tickAt(motion.position)
    if (tick !== lastTick) playTick()
    lastTick = tick
    if (motion.phase === 'idle') return finish(motion.answer ?? -1)
    paint(motion)
    frame = requestAnimationFrame(step)
  }

  /** Goes on from where it stands, unless `from` is given. */
  function start(from = motion.position) {
    cancelAnimationFrame(frame)
    motion = startedAt(from, performance.now())
    lastTick = -1
    result.value = undefined
    isSpinning.value = true
    frame = requestAnimationFrame(step)
  }

  /** Draws the resting board again, once however often it is asked within a frame. */
  function repaint() {
    if (isSpinning.value) return
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => paint(motion))
  }

  function dismiss(mode: ExitMode) {
    exitMode.value = mode
    result.value = undefined
    clearCelebration()
  }

  const board: DrawBoard = {
    setResult(index) {
      // Once the stop is planned, another answer would name a prize that it doesn't land on
      if (motion.phase === 'accel' || motion.phase === 'cruise') motion = { ...motion, answer: index }
    },
    cancelSpin: () => rest(restingAt(motion.position)),
  }

  onScopeDispose(() => cancelAnimationFrame(frame))
  return { isSpinning, result, exitMode, origin, start, repaint, dismiss, board }
}
