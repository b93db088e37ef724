/*
 * Builds the cabinet's coin, motor, latch and landing sounds from short synthesized tones. Each
 * function layers two or three playTone calls, with small offsets that let the later tones overlap
 * or follow the first.
 */
import { playTone } from '../draws/effects/sounds.ts'

export function playCoinClink() {
  playTone(2100, 0.03, 'square', 0.05)
  playTone(1400, 0.05, 'square', 0.04, 0.02)
  playTone(900, 0.06, 'square', 0.035, 0.045)
}

export function playCoinChime() {
  playTone(880, 0.08, 'sine', 0.1)
  playTone(1320, 0.1, 'sine', 0.08, 0.07)
}

export function playMotorWhirr() {
  playTone(160, 0.12, 'sawtooth', 0.03, 0, 220)
  playTone(220, 0.12, 'sawtooth', 0.02, 0.05, 150)
}

export function playLatchClick() {
  playTone(320, 0.03, 'square', 0.06)
  playTone(240, 0.05, 'square', 0.05, 0.03)
}

export function playThud() {
  playTone(180, 0.14, 'triangle', 0.09, 0, 90)
  playTone(110, 0.18, 'triangle', 0.07, 0.06, 60)
}
