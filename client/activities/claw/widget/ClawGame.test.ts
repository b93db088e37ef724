/*
 * Plays the game with no view attached, on a seeded random source and a clock that the tests move
 * by hand. Each test puts the claw at a chosen x, presses the button, lets the frames run and then
 * checks the resulting phase, message and pile state.
 */
import { expect, test, vi } from 'vitest'
import { ClawGame } from './ClawGame.ts'
import type { GameOptions } from './ClawState.ts'

function start(options: GameOptions = {}, seed = 7) {
  let state = seed
  const random = () => {
    // The product stays below 2 ** 53, so the sequence is exact and the same on each run.
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
  const game = new ClawGame({ target: 'fox', random, ...options })
  let time = 0
  function play(seconds: number) {
    // `time` lives outside the function, so successive calls continue one clock. Four seconds are
    // 250 frames.
    for (const end = time + seconds * 1000; time < end; time += 16) game.advance(time)
  }
  // Places the claw directly instead of steering it. The four seconds must outlast a whole dive or
  // delivery, because callers check the outcome straight afterwards.
  function pressAt(x: number) {
    game.sim.x = x
    game.action()
    play(4)
  }
  const targetIndex = () => game.pile.findIndex(({ toy }) => toy === game.target)
  return { game, play, pressAt, targetIndex, grabTarget: () => pressAt(game.pile[targetIndex()]?.x ?? 0) }
}

const numbered = (count: number) => Array.from({ length: count }, (_, index) => ({ toy: `p${index}` }))

test.each([1, 2, 3, 8, 13, 20])('each of %i toys can be made the target and caught', (count) => {
  const { game, grabTarget } = start({ toys: numbered(count), target: 'p0' })
  // The pile shows at most 13 different toys. With 20, the rest must be brought in by `setTarget`.
  expect(new Set(game.pile.map(({ toy }) => toy)).size).toBe(Math.min(count, 13))
  for (const { toy } of numbered(count)) {
    // Without this the second round would start in the phase "carry", where a press tries to drop
    // the toy.
    game.restart()
    game.setTarget(toy)
    grabTarget()
    expect(game.carriedToy?.toy).toBe(toy)
  }
})

test.each([false, true])(
  'a delivered toy is reported once by its pile index (reduced motion: %s)',
  (reduce) => {
    const onVerify = vi.fn<(pileIndex: number) => void>()
    const { game, pressAt, grabTarget, targetIndex } = start({ onVerify, reduce })
    grabTarget()
    // Both spots lie just outside the drop zone, whose right edge is probed again by the press at
    // 230.
    for (const x of [149, 231]) {
      pressAt(x)
      expect(game).toMatchObject({ phase: 'carry', overTray: false, message: game.texts.msgNotOverTray })
    }
    pressAt(230)
    // The second press finds the game verified and must not report the toy again.
    pressAt(230)
    expect(game).toMatchObject({ phase: 'done', verified: true, trayMode: 'win' })
    expect(onVerify.mock.calls).toEqual([[targetIndex()]])
    game.restart()
    expect(game).toMatchObject({ phase: 'idle', verified: false, trayMode: '', taken: -1 })
  },
)

test('a grab beside the pile comes up empty', () => {
  const { game, pressAt } = start({ toys: numbered(1), target: 'p0' })
  pressAt(60)
  expect(game).toMatchObject({
    phase: 'idle',
    message: game.texts.msgEmpty,
    sim: { depthY: 198, carried: -1 },
  })
})

test('a refused toy returns to the pile, and the hook finds the refusal lifted', () => {
  const { game, pressAt, grabTarget } = start()
  const seen: boolean[] = []
  game.setForceDeny(true)
  // Records the flag at the moment of the call, so [false] shows one call, made after the flag was
  // cleared.
  game.setDenyHandler(() => seen.push(game._forceDeny))
  grabTarget()
  pressAt(190)
  expect(seen).toEqual([false])
  expect(game).toMatchObject({
    phase: 'idle',
    verified: false,
    taken: -1,
    message: "That's the fox! Find the fox.",
  })
})

test('steering ends at the rail, and a stalled page advances by one short step', () => {
  const { game, play } = start()
  game.dir = 1
  play(3)
  expect(game.sim.x).toBe(334)
  game.action()
  // The jump of almost a minute is cut to 0.04 seconds.
  game.advance(60_000)
  expect(game.sim).toMatchObject({ stage: 'antic', st: 0.04 })
})
