// Paper sounds of the plaza's books. They are decoration: where the platform can't play them they stay silent.

import { clamp } from '../../kit/numbers.ts'
import recording from './page-turn.mp3?no-inline'

const MASTER_GAIN = 0.75
const NOISE_SECONDS = 0.7
/** An exponential ramp can't begin or end at zero. */
const SILENT = 0.0001

let synth: { context: AudioContext; master: GainNode; noise: AudioBuffer } | undefined
let isPreloaded = false

function attempt<Result>(action: () => Result): Result | undefined {
  try {
    return action()
  } catch {
    return undefined
  }
}

/** A leaky random walk: noise with its high frequencies damped. */
function makeNoise(context: AudioContext): AudioBuffer {
  const buffer = context.createBuffer(1, Math.floor(context.sampleRate * NOISE_SECONDS), context.sampleRate)
  const samples = buffer.getChannelData(0)
  let value = 0
  for (let index = 0; index < samples.length; index++) {
    value = (value + (2 * Math.random() - 1) * 0.06) * 0.985
    samples[index] = value
  }
  return buffer
}

function openSynth() {
  synth ??= attempt(() => {
    const context = new AudioContext()
    const master = context.createGain()
    master.gain.value = MASTER_GAIN
    master.connect(context.destination)
    return { context, master, noise: makeNoise(context) }
  })
  return synth
}

export const pageAudioContext = () => openSynth()?.context

function envelope(context: AudioContext, start: number, peak: number, attack: number, length: number) {
  const node = context.createGain()
  node.gain.setValueAtTime(SILENT, start)
  node.gain.exponentialRampToValueAtTime(peak, start + attack)
  node.gain.exponentialRampToValueAtTime(SILENT, start + length)
  return node
}

function filter(context: AudioContext, type: BiquadFilterType, frequency: number) {
  const node = context.createBiquadFilter()
  node.type = type
  node.frequency.value = frequency
  return node
}

export function playPaperRustle({
  dur = 0.24,
  gain = 0.056,
  freq = 1350,
  q = 0.55,
  highpass = 520,
  delay = 0,
} = {}) {
  const opened = openSynth()
  if (!opened) return
  const { context, master, noise } = opened
  attempt(() => {
    const start = context.currentTime + delay
    const source = context.createBufferSource()
    source.buffer = noise
    source.loop = true
    const band = filter(context, 'bandpass', freq)
    band.Q.value = q
    source
      .connect(filter(context, 'highpass', highpass))
      .connect(band)
      .connect(envelope(context, start, gain, 0.006, dur))
      .connect(master)
    source.start(start)
    source.stop(start + dur + 0.02)
  })
}

export function playPaperThump() {
  const opened = openSynth()
  if (!opened) return
  const { context, master } = opened
  attempt(() => {
    const start = context.currentTime + 0.02
    const tone = context.createOscillator()
    tone.type = 'triangle'
    tone.frequency.setValueAtTime(210, start)
    tone.frequency.exponentialRampToValueAtTime(140, start + 0.08)
    tone.connect(envelope(context, start, 0.008, 0.008, 0.08)).connect(master)
    tone.start(start)
    tone.stop(start + 0.1)
  })
}

function makeRecording() {
  const audio = new Audio(recording)
  audio.preload = 'auto'
  return audio
}

export function preloadPageRecording() {
  if (isPreloaded) return
  isPreloaded = true
  attempt(() => makeRecording().load())
}

/** Call it from a tap: a suspended context resumes only during a user gesture. */
export function unlockPageAudio() {
  preloadPageRecording()
  const context = pageAudioContext()
  if (context?.state === 'suspended') void attempt(() => context.resume().catch(() => {}))
}

/** False when no audio element could be made. A start that the platform refuses still counts as played. */
export function playPageRecording(volume = 0.5, speed = 1): boolean {
  const audio = attempt(makeRecording)
  if (!audio) return false
  for (const setting of [
    { volume: clamp(volume, 0.01, 1) },
    { playbackRate: speed },
    { preservesPitch: false },
  ]) {
    attempt(() => Object.assign(audio, setting))
  }
  void attempt(() => audio.play().catch(() => {}))
  return true
}

export function playPageTurn() {
  unlockPageAudio()
  if (!playPageRecording(0.54, 1)) playPaperRustle()
  playPaperThump()
}

export function playPageClose() {
  unlockPageAudio()
  playPageRecording(0.22, 1.04)
}
