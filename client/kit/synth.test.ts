/*
 * Checks the exact schedule that a tone puts on a fake audio context, whose recorded calls are
 * joined into one string, and that a missing `AudioContext` yields no context. The synth module
 * keeps its context in a variable, so the modules are reset before each test and imported again
 * once the global is stubbed.
 */
import { beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => vi.resetModules())

/** Plays a tone of one second on a suspended context whose clock stands at 10 s. */
async function scheduleOf(tone: object) {
  const steps: string[] = []
  const param = (name: string) => ({
    setValueAtTime: (value: number, time: number) => steps.push(`${name} ${value} at ${time}`),
    exponentialRampToValueAtTime: (value: number, time: number) =>
      steps.push(`${name} to ${value} by ${time}`),
  })
  // Returns its argument as the real `connect` does, which lets the oscillator, envelope and
  // output be chained.
  const connect = (next: unknown) => next
  vi.stubGlobal(
    'AudioContext',
    class {
      state = 'suspended'
      currentTime = 10
      /**
       * A refused resume must neither throw nor stop the scheduling.
       */
      resume = () => Promise.reject(new Error('NotAllowedError'))
      createGain = () => ({ gain: param('gain'), connect })
      createOscillator = () => ({
        frequency: param('pitch'),
        connect,
        start: (time: number) => steps.push(`start ${time}`),
        stop: (time: number) => steps.push(`stop ${time}`),
      })
    },
  )
  const { synthesizeTone } = await import('./synth.ts')
  synthesizeTone({ waveform: 'sine', frequency: 440, duration: 1, peak: 0.1, attack: 0, ...tone })
  return steps.join(', ')
}

// In the second row the start is 10 + 2 = 12, so the peak comes at 12.25, the glide and the fade
// end at 13, and the tail moves the stop to 13.5.
test.each([
  [{}, 'pitch 440 at 10, gain 0.1 at 10, gain to 0.0001 by 11, start 10, stop 11.02'],
  [
    { attack: 0.25, delay: 2, endFrequency: 220, tail: 0.5 },
    'pitch 440 at 12, pitch to 220 by 13, gain 0.0001 at 12, gain to 0.1 by 12.25, gain to 0.0001 by 13, start 12, stop 13.5',
  ],
])('a tone with %j', async (tone, schedule) => {
  expect(await scheduleOf(tone)).toBe(schedule)
})

test('a platform without audio stays silent', async () => {
  vi.stubGlobal('AudioContext', undefined)
  const { soundContext } = await import('./synth.ts')
  expect(soundContext()).toBeUndefined()
})
