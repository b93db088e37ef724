// Plays the characters' tunes into client/public/tunes. Needs the encoder `lame`: node tools/art/tunes.mjs
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * Samples a second. Lengths, start times and the encoder's `-s` all derive from it, but the fades
 * given as plain sample counts, such as 2000 and 4000, would change their duration with it.
 */
const RATE = 24_000
const to = fileURLToPath(new URL('../../client/public/tunes/', import.meta.url))

/** @typedef {(frequency: number, seconds: number) => Float32Array} Instrument */

let seed = 7
/** The same noise on every run. */
const noise = () => {
  // The seed is shared by the plucked strings and the air of the tunes, so a changed note or tune
  // also changes the noise in everything rendered later.
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
  // Half the range of the seed is the divisor, so the result runs from -1 up to, but not
  // including, 1.
  return seed / 2147483648 - 1
}

/**
 * The place in the list is the number of semitones above C. Only sharps are known: a flat isn't
 * found, counts as -1 and gives a wrong pitch without an error.
 */
const names = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B']
/** @param {string} note such as "F#4" */
function frequencyOf(note) {
  // Counts semitones from A4, which is 9 above C4. For "F#4" that is 6 + 0 - 9 = -3, or about 370
  // Hz. The octave is the last character, so it must be a single digit.
  const steps = names.indexOf(note.slice(0, -1)) + (Number(note.slice(-1)) - 4) * 12 - 9
  return 440 * 2 ** (steps / 12)
}

/** A plucked string: noise that runs round a delay and loses its brightness.
 * @param {number} brightness 0 to 1 @param {number} hold close to 1 @returns {Instrument} */
const string = (brightness, hold) => (frequency, seconds) => {
  // The delay needs a whole number of samples: A4 takes 24000 / 440 = 54.5, which becomes 55.
  const period = Math.round(RATE / frequency)
  const ring = Float32Array.from({ length: period }, noise)
  // Each pass averages neighbours and so dulls the attack. A brightness of 0.55 gives 2.7 and thus
  // three passes, 0.3 gives 4.2 and thus five.
  for (let pass = 0; pass < (1 - brightness) * 6; pass++) {
    for (let i = 0; i < period; i++) ring[i] = ((ring[i] ?? 0) + (ring[(i + 1) % period] ?? 0)) / 2
  }
  return Float32Array.from({ length: Math.floor(seconds * RATE) }, (_, i) => {
    const place = i % period
    // Read before the next line overwrites it: what sounds now is the value from one round ago.
    const value = ring[place] ?? 0
    // `hold` is applied once a round, so it must stay below 1 for the string to die away. With a
    // period of 55 there are some 436 rounds a second, and 0.9965 leaves about 22% before the
    // averaging takes its share. Low notes make fewer rounds and ring longer.
    ring[place] = hold * 0.5 * (value + (ring[(place + 1) % period] ?? 0))
    return value
  })
}

/** Struck tones: partials that fade, the higher the sooner.
 * @param {[ratio: number, loudness: number][]} partials @param {number} fade seconds @returns {Instrument} */
const struck = (partials, fade) => (frequency, seconds) =>
  Float32Array.from({ length: Math.floor(seconds * RATE) }, (_, i) => {
    const t = i / RATE
    // The exponent 0.7 shortens the life of high partials. With a fade of 0.9 the first falls to
    // 37% after 0.9 seconds, the one at ratio 2 after about 0.55.
    const sum = partials.reduce(
      (all, [ratio, loudness]) =>
        all + loudness * Math.sin(2 * Math.PI * frequency * ratio * t) * Math.exp((-t * ratio ** 0.7) / fade),
      0,
    )
    // The tone swells over 4 milliseconds, as an instant start would click. Halving makes room for
    // the partials: those of the piano add up to 1.77 at most.
    return sum * Math.min(t / 0.004, 1) * 0.5
  })

const piano = struck(
  [
    [1, 1],
    [2, 0.42],
    [3, 0.2],
    [4.01, 0.1],
    [5.02, 0.05],
  ],
  0.9,
)
const marimba = struck(
  [
    [1, 1],
    [3.93, 0.28],
    [9.2, 0.06],
  ],
  0.32,
)
const guitar = string(0.55, 0.9965)
const zither = string(0.3, 0.9985)

/** @typedef {{ play: Instrument, loud: number, notes: string, ring?: number }} Voice notes: "C4:1 E4+G4:.5 -:2" */
/** @typedef {{ name: string, tempo: number, voices: Voice[], air?: (t: number) => number }} Tune */

const repeated = (/** @type {string} */ text, /** @type {number} */ times) =>
  Array(times).fill(text).join(' ')

/** @type {Tune[]} */
const tunes = [
  {
    name: 'before-the-rain-stops',
    tempo: 72,
    voices: [
      {
        play: piano,
        loud: 0.5,
        ring: 4,
        notes:
          'E5:2 D5:1 C5:2 G4:1 A4:2 C5:1 B4:3 D5:2 C5:1 A4:2 E4:1 G4:2 A4:1 G4:3 E5:2 G5:1 E5:2 C5:1 D5:1 C5:1 A4:1 C5:3 -:1',
      },
      {
        play: piano,
        loud: 0.26,
        ring: 4,
        notes:
          'A3:1 E4:1 C4:1 F3:1 C4:1 A3:1 F3:1 C4:1 A3:1 G3:1 D4:1 B3:1 F3:1 C4:1 A3:1 A3:1 E4:1 C4:1 E3:1 B3:1 G3:1 C3:1 G3:1 E3:1 A3:1 E4:1 C4:1 F3:1 C4:1 A3:1 F3:1 G3:1 A3:1 C3+G3:3',
      },
    ],
    // Called once for each sample. The hiss swells and ebbs every 9 seconds or so, and about 3
    // samples in 10,000 also get a crackle, some 7 a second. Each call draws two or three numbers
    // from the shared noise.
    air: (t) => noise() * 0.018 * (1 + 0.4 * Math.sin(t * 0.7)) + (noise() > 0.9994 ? noise() * 0.14 : 0),
  },
  {
    name: 'first-batch',
    tempo: 126,
    voices: [
      {
        play: marimba,
        loud: 0.55,
        ring: 1,
        notes:
          'G4:.5 B4:.5 D5:1 B4:.5 D5:.5 E5:1 D5:.5 B4:.5 G4:1 A4:1 -:1 C5:.5 E5:.5 G5:1 E5:.5 D5:.5 B4:1 A4:.5 B4:.5 A4:.5 G4:.5 G4:2 G4:.5 B4:.5 D5:1 B4:.5 D5:.5 G5:1 F#5:.5 E5:.5 D5:1 E5:1 -:1 C5:.5 D5:.5 E5:1 D5:.5 B4:.5 G4:1 A4:.5 A4:.5 B4:.5 A4:.5 G4:2 G4:.5 B4:.5 D5:1 B4:.5 D5:.5 E5:1 D5:.5 B4:.5 G4:1 A4:1 -:1 G4:1 G5:2',
      },
      {
        play: guitar,
        loud: 0.34,
        ring: 1.2,
        notes: `${repeated('G3:1 B3+D4:1 G3:1 B3+D4:1 D3:1 A3+D4:1 D3:1 A3+D4:1 C3:1 G3+C4:1 G3:1 B3+D4:1 D3:1 A3+D4:1 G3:1 B3+D4:1', 3)} G3:1 G3+B3+D4:2`,
      },
    ],
  },
  {
    name: 'bamboo-paper',
    tempo: 58,
    voices: [
      {
        play: zither,
        loud: 0.6,
        ring: 6,
        notes:
          'D4:1.5 E4:.5 G4:1 A4:2 G4:.5 E4:.5 D4:2 B3:1 D4:1 E4:3 A4:1.5 B4:.5 D5:1 B4:1 A4:1 G4:1 E4:.5 G4:.5 D4:3 B3:.5 D4:.5 E4:1 D4:4',
      },
      { play: zither, loud: 0.3, ring: 6, notes: 'D3:4 -:1 G3:3 B2:4 E3:2 -:1 A3:3 G3:3 D3:4 -:1 D3+A3:4' },
    ],
  },
  {
    name: 'late-train',
    tempo: 100,
    voices: [
      {
        play: guitar,
        loud: 0.42,
        ring: 2,
        notes: repeated(
          'D3:.5 A3:.5 D4:.5 F#4:.5 A4:.5 F#4:.5 D4:.5 A3:.5 B2:.5 F#3:.5 B3:.5 D4:.5 F#4:.5 D4:.5 B3:.5 F#3:.5 G2:.5 D3:.5 G3:.5 B3:.5 D4:.5 B3:.5 G3:.5 D3:.5 A2:.5 E3:.5 A3:.5 C#4:.5 E4:.5 C#4:.5 A3:.5 E3:.5',
          3,
        ),
      },
      {
        play: piano,
        loud: 0.3,
        ring: 2,
        notes:
          '-:16 F#5:1.5 E5:.5 D5:2 D5:1 B4:1 F#4:2 B4:1.5 D5:.5 G5:2 F#5:1 E5:3 A5:1.5 F#5:.5 D5:2 B4:1 D5:1 F#5:2 G5:1 F#5:1 D5:2 E5:1 C#5:1 D5:2',
      },
    ],
    // Two puffs a beat over a steady hiss: one on the beat, one 0.3 beats later, where adding 0.7
    // makes the remainder start again at 0. The 100 repeats the tempo above and has to change with
    // it.
    air: (t) =>
      noise() *
      (0.012 +
        0.03 * Math.exp(-((t * (100 / 60)) % 1) * 9) +
        0.02 * Math.exp(-((t * (100 / 60) + 0.7) % 1) * 12)),
  },
]

/** @param {Tune} tune */
function played({ tempo, voices, air = () => 0 }) {
  const beat = 60 / tempo
  /** @type {{ at: number, sound: Float32Array, loud: number }[]} */
  const sounds = []
  let end = 0
  for (const { play, loud, notes, ring = 2 } of voices) {
    // Kept in seconds with its fraction and rounded only for each sound, so that rounding errors
    // don't add up and pull the voices apart.
    let at = 0
    for (const word of notes.split(' ')) {
      const [tones = '', beats = '1'] = word.split(':')
      const length = Number(beats) * beat
      // A rest makes no sound but still moves the time on below.
      if (tones !== '-') {
        // The tones of a chord become separate sounds with the same start.
        for (const tone of tones.split('+')) {
          // `ring` is in seconds, not beats, and lets a note sound on under the next ones. At
          // tempo 72 "E5:2" lasts 1.67 seconds, and with a ring of 4 its sound is 5.67 long.
          sounds.push({ at: Math.floor(at * RATE), sound: play(frequencyOf(tone), length + ring), loud })
        }
      }
      at += length
    }
    // The longest voice decides, with 2 seconds for the last notes to fade.
    end = Math.max(end, at + 2)
  }
  const mixed = new Float32Array(Math.floor(end * RATE))
  for (const { at, sound, loud } of sounds) {
    // A long ring may reach past the end of the tune, so the surplus is dropped here.
    const last = Math.min(sound.length, mixed.length - at)
    // A released note dies away instead of breaking off
    for (let i = 0; i < last; i++)
      mixed[at + i] = (mixed[at + i] ?? 0) + (sound[i] ?? 0) * loud * Math.min((sound.length - i) / 4000, 1)
  }
  const samples = Buffer.alloc(mixed.length * 2)
  mixed.forEach((value, i) => {
    // Rises over 2000 samples, a twelfth of a second, and falls over the last 1.6 seconds, which
    // hides the rings cut off at the end. The smallest of the three wins.
    const fade = Math.min(i / 2000, (mixed.length - i) / (1.6 * RATE), 1)
    // `tanh` presses loud sums gently below 1, so no sample exceeds 30,000. That matters because
    // `writeInt16LE` throws above 32,767. The air is added before the fade and so goes silent with
    // the notes.
    samples.writeInt16LE(Math.round(Math.tanh((value + air(i / RATE)) * fade * 1.1) * 30_000), i * 2)
  })
  return samples
}

mkdirSync(to, { recursive: true })
for (const tune of tunes) {
  // The samples arrive without a header, so the encoder has to be told their format: signed 16
  // bits, low byte first, 24 kHz, mono. It must match what `played` writes.
  const raw = ['-r', '--signed', '--little-endian', '--bitwidth', '16', '-s', String(RATE / 1000), '-m', 'm']
  // The `-` makes the encoder read from its input. No shell is involved, so spaces in the path do
  // no harm. A missing encoder or a failed run throws and ends the script.
  execFileSync('lame', ['--quiet', ...raw, '-b', '48', '--noreplaygain', '-', `${to}${tune.name}.mp3`], {
    input: played(tune),
  })
}
