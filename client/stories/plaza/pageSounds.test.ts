/*
 * Checks which sounds a page turn and a close make when audio elements or the whole sound platform
 * are absent. The fakes write a word into `heard` on each start, so both the choice of sound and
 * its order can be compared.
 */
import { beforeEach, expect, test, vi } from 'vitest'

let heard: string[]

function fakeNode(name = '') {
  const param = () => ({ setValueAtTime() {}, exponentialRampToValueAtTime() {} })
  return {
    gain: param(),
    frequency: param(),
    Q: param(),
    // Returning the next node, as the real connect does, lets the chained calls work.
    connect: (next: unknown) => next,
    start: () => heard.push(name),
    stop() {},
  }
}

class FakeContext {
  currentTime = 0
  sampleRate = 100
  createGain = fakeNode
  createBiquadFilter = fakeNode
  createOscillator = () => fakeNode('thump')
  createBufferSource = () => fakeNode('rustle')
  createBuffer = () => ({ getChannelData: () => new Float32Array(70) })
}

class RefusedAudio {
  load = () => heard.push('preload')
  play() {
    heard.push('recording')
    return Promise.reject(new Error('NotAllowedError'))
  }
}

beforeEach(() => {
  heard = []
  // The module remembers its synth and its preload, so each case needs a fresh copy, imported
  // after the globals are stubbed.
  vi.resetModules()
})

test.each([
  {
    platform: 'everything',
    audio: RefusedAudio,
    context: FakeContext,
    sounds: 'preload recording thump recording',
  },
  { platform: 'no audio elements', audio: undefined, context: FakeContext, sounds: 'rustle thump' },
  { platform: 'no sound at all', audio: undefined, context: undefined, sounds: '' },
])('a turn and a close on a platform with $platform', async ({ audio, context, sounds }) => {
  vi.stubGlobal('Audio', audio)
  vi.stubGlobal('AudioContext', context)
  const { playPageClose, playPageTurn } = await import('./pageSounds.ts')
  playPageTurn()
  playPageClose()
  expect(heard.join(' ')).toBe(sounds)
})
