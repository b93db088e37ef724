import { soundContext, synthesizeTone } from '../../../kit/synth.ts'

type Tone = [fromHz: number, toHz: number, seconds: number, wave: OscillatorType, volume: number]

const tones = {
  eat: [620, 980, 0.11, 'triangle', 0.09],
  die: [300, 70, 0.5, 'sawtooth', 0.11],
  start: [420, 560, 0.12, 'sine', 0.06],
} satisfies Record<string, Tone>

let isOn = false

/** Call it from a tap: browsers allow sound only then. */
export function switchSoundOn() {
  isOn = soundContext() !== undefined
}

export function playSound(name: keyof typeof tones) {
  const [frequency, endFrequency, duration, waveform, peak] = tones[name]
  if (isOn) synthesizeTone({ frequency, endFrequency, duration, waveform, peak, attack: 0 })
}
