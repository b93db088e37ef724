type Tone = [fromHz: number, toHz: number, seconds: number, wave: OscillatorType, volume: number]

const tones = {
  eat: [620, 980, 0.11, 'triangle', 0.09],
  die: [300, 70, 0.5, 'sawtooth', 0.11],
  start: [420, 560, 0.12, 'sine', 0.06],
} satisfies Record<string, Tone>

let output: AudioContext | undefined

/** Call it from a tap: browsers allow sound only then. */
export function switchSoundOn() {
  try {
    output ??= new AudioContext()
    if (output.state === 'suspended') output.resume().catch(() => {})
  } catch {
    // The game works without sound
  }
}

export function playSound(name: keyof typeof tones) {
  if (!output) return
  const [from, to, seconds, type, volume] = tones[name]
  const now = output.currentTime
  try {
    const oscillator = new OscillatorNode(output, { type })
    const amplifier = new GainNode(output)
    oscillator.frequency.setValueAtTime(from, now).exponentialRampToValueAtTime(to, now + seconds)
    amplifier.gain.setValueAtTime(volume, now).exponentialRampToValueAtTime(0.0001, now + seconds)
    oscillator.connect(amplifier).connect(output.destination)
    oscillator.start(now)
    oscillator.stop(now + seconds + 0.02)
  } catch {
    // The game works without sound
  }
}
