// Paper sounds of the plaza's books. They are decoration: where the platform can't play them they stay silent.

import { clamp } from '../../kit/numbers.ts'
import { envelope, soundContext, synthesizeTone } from '../../kit/synth.ts'
import recording from './page-turn.mp3?no-inline'

const MASTER_GAIN = 0.75
const NOISE_SECONDS = 0.7

/**
 * Made at the first sound and then shared, so the noise is computed once.
 */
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
  // At 48,000 samples a second this makes 33,600 samples on one channel.
  const buffer = context.createBuffer(1, Math.floor(context.sampleRate * NOISE_SECONDS), context.sampleRate)
  const samples = buffer.getChannelData(0)
  let value = 0
  for (let index = 0; index < samples.length; index++) {
    // The factor 0.985 pulls the sum back towards zero. Even if each step were the full 0.06, the
    // value would settle at 0.0591 / 0.015 = 3.94 and not drift on.
    value = (value + (2 * Math.random() - 1) * 0.06) * 0.985
    samples[index] = value
  }
  return buffer
}

function openSynth() {
  const context = soundContext()
  if (!context) return
  // A failed attempt leaves `synth` undefined, so the next sound tries again.
  synth ??= attempt(() => {
    const master = context.createGain()
    master.gain.value = MASTER_GAIN
    master.connect(context.destination)
    return { context, master, noise: makeNoise(context) }
  })
  return synth
}

export const pageAudioContext = () => openSynth()?.context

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
  // Noise passes the highpass, the bandpass and the envelope on its way to the master gain. A node
  // that can't be made just ends the attempt in silence.
  attempt(() => {
    const start = context.currentTime + delay
    const source = context.createBufferSource()
    source.buffer = noise
    // The buffer lasts 0.7 s, so a longer rustle needs the loop.
    source.loop = true
    const band = filter(context, 'bandpass', freq)
    band.Q.value = q
    source
      .connect(filter(context, 'highpass', highpass))
      .connect(band)
      .connect(envelope(context, start, { peak: gain, attack: 0.006, duration: dur }))
      .connect(master)
    source.start(start)
    // The source runs 0.02 s past the envelope: with the defaults it stops 0.26 s after its start.
    source.stop(start + dur + 0.02)
  })
}

export function playPaperThump() {
  const opened = openSynth()
  if (!opened) return
  synthesizeTone(
    {
      waveform: 'triangle',
      frequency: 210,
      endFrequency: 140,
      duration: 0.08,
      peak: 0.008,
      attack: 0.008,
      delay: 0.02,
    },
    opened.master,
  )
}

function makeRecording() {
  const audio = new Audio(recording)
  audio.preload = 'auto'
  return audio
}

export function preloadPageRecording() {
  if (isPreloaded) return
  // Set before the attempt, so a platform without audio elements is not asked again.
  isPreloaded = true
  attempt(() => makeRecording().load())
}

/** Call it from a tap: a suspended context resumes only during a user gesture. */
export function unlockPageAudio() {
  preloadPageRecording()
  pageAudioContext()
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
    // Each setting has its own attempt, so one that the platform rejects doesn't keep the others
    // from being applied.
    attempt(() => Object.assign(audio, setting))
  }
  // Starting can fail in two ways: attempt takes an error thrown at once, and the inner catch
  // takes a rejected promise.
  void attempt(() => audio.play().catch(() => {}))
  return true
}

export function playPageTurn() {
  unlockPageAudio()
  // The rustle stands in for the recording only when no audio element could be made; the thump
  // sounds in both cases.
  if (!playPageRecording(0.54, 1)) playPaperRustle()
  playPaperThump()
}

export function playPageClose() {
  unlockPageAudio()
  // A close has no synthesized substitute, so without audio elements it is silent.
  playPageRecording(0.22, 1.04)
}
