// The activity centre's sounds are synthesized, and share one switch.
import { deviceStorage } from '../../kit/storage.ts'

const SWITCH_KEY = 'rerev_sound'
export const SOUND_CHANGE = 'rerev-sound-change'
/** An exponential ramp can't start from or reach 0. */
const SILENT = 0.0001

let isOn = deviceStorage.text(SWITCH_KEY) !== '0'
let context: AudioContext | undefined

export const isSoundOn = () => isOn

export function setSoundOn(on: unknown): boolean {
  isOn = Boolean(on)
  deviceStorage.setText(SWITCH_KEY, isOn ? '1' : '0')
  window.dispatchEvent(new CustomEvent(SOUND_CHANGE, { detail: isOn }))
  return isOn
}

function soundContext() {
  try {
    context ??= new (window.AudioContext ?? Reflect.get(window, 'webkitAudioContext'))()
  } catch {
    return // A web view without audio stays silent
  }
  // It may refuse to resume before the first tap; the next tone tries again
  if (context.state === 'suspended') context.resume().catch(() => {})
  return context
}

/** Frequencies in Hz, times in seconds. With `endFrequency` the tone glides there. */
export function playTone(
  frequency: number,
  duration: number,
  waveform: OscillatorType = 'sine',
  peak = 0.15,
  delay = 0,
  endFrequency = 0,
) {
  const audio = isOn && soundContext()
  if (!audio) return
  const start = audio.currentTime + delay
  const oscillator = audio.createOscillator()
  oscillator.type = waveform
  oscillator.frequency.setValueAtTime(frequency, start)
  if (endFrequency > 0) oscillator.frequency.exponentialRampToValueAtTime(endFrequency, start + duration)
  const envelope = audio.createGain()
  envelope.gain.setValueAtTime(SILENT, start)
  envelope.gain.exponentialRampToValueAtTime(peak, start + 0.012)
  envelope.gain.exponentialRampToValueAtTime(SILENT, start + duration)
  oscillator.connect(envelope)
  envelope.connect(audio.destination)
  oscillator.start(start)
  oscillator.stop(start + duration + 0.03)
}

export const playTick = () => playTone(2400, 0.028, 'square', 0.045)

export function playWinCommon() {
  playTone(660, 0.14, 'sine', 0.14)
  playTone(880, 0.2, 'sine', 0.12, 0.09)
}

export function playWinRare() {
  playTone(523, 0.12, 'sine', 0.15)
  playTone(659, 0.12, 'sine', 0.15, 0.1)
  playTone(784, 0.22, 'sine', 0.15, 0.2)
}

export function playWinEpic() {
  playTone(523, 0.1, 'sine', 0.14)
  playTone(659, 0.1, 'sine', 0.14, 0.09)
  playTone(784, 0.1, 'sine', 0.14, 0.18)
  playTone(1047, 0.3, 'sine', 0.16, 0.27)
}

export const winSounds = { common: playWinCommon, rare: playWinRare, epic: playWinEpic }
