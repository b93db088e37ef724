// Synthesized sound effects. They are decoration: where the platform can't play them they stay silent.

/** An exponential ramp can't begin or end at zero. */
const SILENT = 0.0001

/** Times are in seconds. */
interface Loudness {
  peak: number
  /** Time to reach the peak; with 0 the sound begins there. */
  attack: number
  /** Time to fade out, counted from the start. */
  duration: number
}

export interface Tone extends Loudness {
  waveform: OscillatorType
  /** In Hz. */
  frequency: number
  /** When above 0, the pitch glides there over the duration. */
  endFrequency?: number
  delay?: number
  /** How long the oscillator runs on after the fade. */
  tail?: number
}

let context: AudioContext | undefined

/** The page's one context for effects, resumed if suspended. Browsers allow that only once the user has tapped. */
export function soundContext(): AudioContext | undefined {
  try {
    context ??= new (globalThis.AudioContext ?? Reflect.get(globalThis, 'webkitAudioContext'))()
    if (context.state === 'suspended') context.resume().catch(() => {}) // The next call tries again
  } catch {
    // No audio on this platform
  }
  return context
}

/** A gain that rises to the peak and fades out. */
export function envelope(audio: AudioContext, start: number, { peak, attack, duration }: Loudness) {
  const node = audio.createGain()
  node.gain.setValueAtTime(attack > 0 ? SILENT : peak, start)
  if (attack > 0) node.gain.exponentialRampToValueAtTime(peak, start + attack)
  node.gain.exponentialRampToValueAtTime(SILENT, start + duration)
  return node
}

/** Plays into `output`, or straight to the loudspeaker. */
export function synthesizeTone(tone: Tone, output?: AudioNode) {
  const audio = soundContext()
  if (!audio) return
  const { waveform, frequency, endFrequency = 0, duration, delay = 0, tail = 0.02 } = tone
  try {
    const start = audio.currentTime + delay
    const oscillator = audio.createOscillator()
    oscillator.type = waveform
    oscillator.frequency.setValueAtTime(frequency, start)
    if (endFrequency > 0) oscillator.frequency.exponentialRampToValueAtTime(endFrequency, start + duration)
    oscillator.connect(envelope(audio, start, tone)).connect(output ?? audio.destination)
    oscillator.start(start)
    oscillator.stop(start + duration + tail)
  } catch {
    // A missing sound must not stop the game that asked for it
  }
}
