import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Traits } from './shaping.ts'

/** The recording can't be cloned; the message says why, for the user. */
export class UnusableSample extends Error {}

const LONGEST_SECONDS = 30
/** Enough to find a pitch, and cheap. */
const RATE = 8000
const STEP = RATE / 50
const WINDOW = RATE / 25
const SHORTEST_PERIOD = Math.floor(RATE / 450)
const LONGEST_PERIOD = Math.ceil(RATE / 55)
const FEWEST_VOICED_STEPS = 25
const HIGHEST_MALE_HERTZ = 155

function chunksOf(file: Buffer) {
  const chunks = new Map<string, Buffer>()
  for (let at = 12; at + 8 <= file.length && chunks.size < 32; ) {
    const name = file.toString('latin1', at, at + 4)
    const size = file.readUInt32LE(at + 4)
    if (chunks.has(name)) break
    chunks.set(name, file.subarray(at + 8, at + 8 + size))
    at += 8 + size + (size % 2)
  }
  return chunks
}

/** The first channel of a 16-bit WAV file, averaged down to `RATE`. The client converts whatever it can decode to that. */
function samplesOf(file: Buffer) {
  const chunks = file.toString('latin1', 8, 12) === 'WAVE' ? chunksOf(file) : undefined
  const format = chunks?.get('fmt ')
  const data = chunks?.get('data')
  const isPcm16 = format && format.length >= 16 && format.readUInt16LE(14) === 16
  if (!data || !isPcm16 || !format.readUInt16LE(2) || format.readUInt32LE(4) < RATE)
    throw new UnusableSample('这段录音无法解码，请换成 MP3 或 WAV 再试')

  const frameBytes = format.readUInt16LE(2) * 2
  const ratio = format.readUInt32LE(4) / RATE
  const frames = Math.floor(data.length / frameBytes)
  return Float32Array.from(
    { length: Math.min(Math.floor(frames / ratio), RATE * LONGEST_SECONDS) },
    (_, at) => {
      const from = Math.floor(at * ratio)
      const to = Math.min(frames, Math.floor((at + 1) * ratio))
      let sum = 0
      for (let frame = from; frame < to; frame++) sum += data.readInt16LE(frame * frameBytes)
      return sum / (to - from) / 32768
    },
  )
}

function product(samples: Float32Array, one: number, other: number) {
  let sum = 0
  for (let at = 0; at < WINDOW; at++) sum += (samples[one + at] ?? 0) * (samples[other + at] ?? 0)
  return sum
}

/** The pitch at a place in Hz, by autocorrelation; undefined where the sound isn't periodic. */
function pitchAt(samples: Float32Array, start: number) {
  const energy = product(samples, start, start)
  const likeness = Array.from({ length: LONGEST_PERIOD - SHORTEST_PERIOD }, (_, at) => {
    const later = start + SHORTEST_PERIOD + at
    return product(samples, start, later) / (Math.sqrt(energy * product(samples, later, later)) || 1)
  })
  const best = Math.max(...likeness)
  if (best < 0.6) return
  // Multiples of the period fit as well as the period itself, so the first good peak counts
  const peak = likeness.findIndex((one, at) => one >= best * 0.9 && one >= (likeness[at + 1] ?? 0))
  return RATE / (SHORTEST_PERIOD + peak)
}

const quantile = (values: number[], share: number) =>
  values.toSorted((one, other) => one - other)[Math.floor(values.length * share)] ?? 0

/** Syllables a second, from the rises of loudness; pauses are left out. */
function paceOf(loudness: number[], floor: number) {
  const rises: number[] = []
  let isRising = false
  let extreme = 0
  for (const [step, level] of loudness.entries()) {
    const turns = isRising ? level < extreme * 0.7 : level > Math.max(floor, extreme * 1.4)
    if (turns) isRising = !isRising
    if (turns && isRising) rises.push(step)
    extreme = turns ? level : isRising ? Math.max(extreme, level) : Math.min(extreme, level)
  }
  const gaps = rises.slice(1).map((step, at) => ((step - (rises[at] ?? 0)) * STEP) / RATE)
  const spoken = gaps.filter((seconds) => seconds < 0.6)
  return spoken.length ? spoken.length / spoken.reduce((sum, seconds) => sum + seconds) : undefined
}

/** Measures the pitch and pace of a recording, in slices that let other requests through. */
export async function traitsOfSample(file: Buffer): Promise<Traits> {
  await nextTurn()
  const samples = samplesOf(file)
  const loudness = Array.from({ length: Math.floor(samples.length / STEP) }, (_, step) =>
    Math.sqrt(product(samples, step * STEP, step * STEP) / WINDOW),
  )
  const floor = Math.max(0.003, quantile(loudness, 0.95) * 0.25)
  const pitches: number[] = []
  for (const [step, level] of loudness.entries()) {
    if (step % 50 === 0) await nextTurn()
    const pitch = level > floor && pitchAt(samples, step * STEP)
    if (pitch) pitches.push(pitch)
  }
  if (pitches.length < FEWEST_VOICED_STEPS) throw new UnusableSample('录音里没有听到足够的人声，请换一段再试')

  const hertz = quantile(pitches, 0.5)
  const pace = paceOf(loudness, floor) ?? 4.5
  return { isMale: hertz < HIGHEST_MALE_HERTZ, hertz, rate: 175 + (pace - 3.6) * 45 }
}
