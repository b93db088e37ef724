// The activity centre's sounds are synthesized, and share one switch.
import { deviceStorage } from '../../../kit/storage.ts'
import { synthesizeTone } from '../../../kit/synth.ts'

const SWITCH_KEY = 'rerev_sound'
export const SOUND_CHANGE = 'rerev-sound-change'

/**
 * Only a stored '0' turns sound off, so a device without a stored choice starts with it on.
 */
let isOn = deviceStorage.text(SWITCH_KEY) !== '0'

export const isSoundOn = () => isOn

export function setSoundOn(on: unknown): boolean {
  isOn = Boolean(on)
  deviceStorage.setText(SWITCH_KEY, isOn ? '1' : '0')
  // Listeners run at once, inside this call, so the variable and the storage must already hold the
  // new value.
  window.dispatchEvent(new CustomEvent(SOUND_CHANGE, { detail: isOn }))
  return isOn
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
  // The switch is read when a tone is asked for; a delayed tone isn't checked again here when its
  // time comes.
  if (isOn)
    synthesizeTone({ frequency, duration, waveform, peak, delay, endFrequency, attack: 0.012, tail: 0.03 })
}

export const playTick = () => playTone(2400, 0.028, 'square', 0.045)

/**
 * The second note starts at 0.09 s, before the first ends at 0.14 s, so the two overlap.
 */
export function playWinCommon() {
  playTone(660, 0.14, 'sine', 0.14)
  playTone(880, 0.2, 'sine', 0.12, 0.09)
}

function playWinRare() {
  playTone(523, 0.12, 'sine', 0.15)
  playTone(659, 0.12, 'sine', 0.15, 0.1)
  playTone(784, 0.22, 'sine', 0.15, 0.2)
}

/**
 * Notes start 0.09 s apart and the first three last 0.1 s, so no gap is left; the last one ends at
 * 0.57 s.
 */
function playWinEpic() {
  playTone(523, 0.1, 'sine', 0.14)
  playTone(659, 0.1, 'sine', 0.14, 0.09)
  playTone(784, 0.1, 'sine', 0.14, 0.18)
  playTone(1047, 0.3, 'sine', 0.16, 0.27)
}

export const winSounds = { common: playWinCommon, rare: playWinRare, epic: playWinEpic }
