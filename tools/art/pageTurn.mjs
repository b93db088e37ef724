// Makes the sound of a turning page. Needs the encoder `lame`: node tools/art/pageTurn.mjs
import { execFileSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'

const RATE = 44_100
const SECONDS = 0.55
const to = fileURLToPath(new URL('../../client/stories/plaza/page-turn.mp3', import.meta.url))

let seed = 11
/** The same noise on every run. */
const noise = () => {
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
  return seed / 2147483648 - 1
}

/** @param {number} time @param {number} peak @param {number} width all in seconds */
const swell = (time, peak, width) => Math.exp(-(((time - peak) / width) ** 2))

let bright = 0
let dull = 0
let crackle = 0
// The sheet slides with a hiss that grows duller, crackles as it bends, and lands with a soft pat
const samples = Int16Array.from({ length: RATE * SECONDS }, (_, index) => {
  const time = index / RATE
  const white = noise()
  bright += (white - bright) * (0.55 - 0.7 * time)
  dull += (white - dull) * 0.05
  crackle = noise() > 0.997 ? Math.abs(noise()) : crackle * 0.985
  const slide = (bright - dull) * (0.2 * swell(time, 0.06, 0.03) + 0.36 * swell(time, 0.19, 0.08))
  const bend = white * crackle * 0.25 * swell(time, 0.14, 0.09)
  const pat = (dull * 1.3 + bright * 0.15) * swell(time, 0.35, 0.025)
  return (slide + bend + pat) * 32_767
})

const format = ['-r', '-s', String(RATE / 1000), '--bitwidth', '16', '--little-endian', '-m', 'm']
execFileSync('lame', ['--quiet', ...format, '-b', '96', '-', to], { input: Buffer.from(samples.buffer) })
