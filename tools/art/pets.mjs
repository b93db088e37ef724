// Draws the five desk pets in all their poses: node tools/art/pets.mjs
// One jointed doll is posed by angles; each pet gives it colours, ears, markings and a tail.
import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'

const INK = '#3a342e'
const SIZE = 480

/** @param {string} d */
const path = (d, fill = 'none', more = '') => `<path d="${d}" fill="${fill}" ${more}/>`
/** @param {number} x @param {number} y @param {number} rx @param {number} ry @param {string} fill */
const oval = (x, y, rx, ry, fill, more = '') =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}" ${more}/>`
const FLAT = 'stroke="none"'
/** The shapes and their mirror image. @param {string} shapes */
const paired = (shapes) => `${shapes}<g transform="scale(-1 1)">${shapes}</g>`
/** An outlined tube along a line. @param {string} d @param {string} colour @param {number} width */
const tube = (d, colour, width) =>
  path(d, 'none', `stroke-width="${width + 4.4}"`) +
  path(d, 'none', `stroke="${colour}" stroke-width="${width}"`)

/** Ears and markings lie around the head's centre, the tail around the belly's. */
const pets = {
  mo: {
    fur: '#4d5060',
    belly: '#74788a',
    scarf: '#e5b94e',
    paws: '#4d5060',
    ears: paired(
      path('M-44-12Q-50-44-41-54Q-24-50-12-35z', '#4d5060') +
        path('M-39-28Q-41-40-38-45Q-30-42-25-36z', '#e9a9ae', FLAT),
    ),
    marks:
      oval(0, 12, 38, 24, '#f3e9da', FLAT) + path('M2-32a8 8 0 1 0 7 11a7 7 0 0 1-7-11', '#e5b94e', FLAT),
    tail: tube('M18 14Q50 18 44-10Q42-20 50-22', '#4d5060', 8),
  },
  shuang: {
    fur: '#fdfaf4',
    belly: '#dff0e8',
    scarf: '#86c9b0',
    paws: '#fdfaf4',
    ears: paired(
      `<g transform="rotate(-12 -18 -30)">${oval(-18, -50, 11, 26, '#fdfaf4')}${oval(-18, -50, 5, 18, '#bfe3d4', FLAT)}</g>`,
    ),
    marks: path('M-6-37q2 8 6 9q0-6 5-9', 'none', 'stroke-width="1.6"'),
    tail: oval(28, 14, 9, 9, '#fdfaf4'),
  },
  chai: {
    fur: '#e6a45c',
    belly: '#fdf1dc',
    scarf: '#cf5f4c',
    paws: '#e6a45c',
    ears: paired(
      path('M-43-16Q-46-42-34-51Q-20-47-13-35z', '#e6a45c') +
        path('M-37-28Q-37-38-33-43Q-27-40-24-35z', '#fdf1dc', FLAT),
    ),
    marks:
      path('M-43 12Q-24-4 0 4Q24-4 43 12Q34 37 0 37Q-34 37-43 12', '#fdf1dc', FLAT) +
      paired(oval(-17, -12, 5, 3, '#fdf1dc', FLAT)),
    tail: tube('M20 12Q44 14 42-2Q38-12 31-4', '#f3cd98', 10),
  },
  lin: {
    fur: '#46607f',
    belly: '#fdfaf4',
    scarf: '#a9cbe6',
    paws: '#eeb04f',
    ears: '',
    marks:
      path('M0-8Q-10-26-27-17Q-42-4-37 18Q-26 37 0 37Q26 37 37 18Q42-4 27-17Q10-26 0-8', '#fdfaf4', FLAT) +
      `<g transform="rotate(14)">${path('M-12-38v-19h24v19z', '#33384a')}${path('M-11-43h22', 'none', 'stroke="#a9cbe6" stroke-width="4"')}${oval(0, -38, 19, 3, '#33384a')}</g>`,
    tail: path('M20 8L38 22L14 24z', '#46607f'),
    beak: path('M-7 10Q0 5 7 10Q0 20-7 10', '#eeb04f', 'stroke-width="1.6"'),
  },
  tai: {
    fur: '#9dbd80',
    belly: '#eef0cb',
    scarf: '#a8845f',
    paws: '#9dbd80',
    ears: paired(
      path('M-32-26Q-38-44-30-53Q-27-42-18-35z', '#f4e6c0') +
        path('M-42-8L-58-12L-52-2L-58 6L-44 10z', '#6f9a63'),
    ),
    marks:
      path('M0-38v-9Q-12-46-12-56Q0-57 0-47Q2-59 14-57Q13-47 0-47', '#6f9a63', 'stroke-width="1.8"') +
      oval(-22, -22, 6, 4, '#82a86d', FLAT) +
      oval(-9, -28, 3, 2, '#82a86d', FLAT) +
      oval(26, -20, 4, 3, '#82a86d', FLAT),
    tail: path('M30 6l3-9 6 6 5-9 4 5', '#6f9a63') + path('M18 2Q38 10 54-8Q52 24 16 24z', '#9dbd80'),
  },
}

const eyeShapes = {
  open: oval(-18, 4, 4.4, 5.6, INK, FLAT) + oval(-18.6, 2, 1.6, 1.6, '#fff', FLAT),
  shut: path('M-24 4q6 5 12 0'),
  glad: path('M-24 6q6-8 12 0'),
  tight: path('M-23 0l9 4-9 4'),
  sad:
    oval(-18, 6, 4, 4.6, INK, FLAT) + path('M-25-1l11-4') + path('M-23 12q-5 7 0 8q5-1 0-8', '#8ec5ea', FLAT),
}
const mouths = {
  calm: path('M-7 15q3.5 4 7-1q3.5 5 7 1', 'none', 'stroke-width="1.8"'),
  open: path('M-6 15h12q0 10-6 10t-6-10', '#e58483', 'stroke-width="1.8"'),
  round: oval(0, 19, 3, 3.6, '#e58483', 'stroke-width="1.8"'),
  down: path('M-5 21q5-6 10 0', 'none', 'stroke-width="1.8"'),
}

/** @param {number} x @param {number} y @param {string} colour */
const ball = (x, y, colour) =>
  `<g transform="translate(${x} ${y})">${oval(0, 0, 14, 14, colour)}${path('M-14 0h28M-7-12q7 12 0 24M7-12q-7 12 0 24', 'none', 'stroke-width="1.4"')}</g>`
/** @param {number} x @param {number} y */
const spark = (x, y) => path(`M${x} ${y - 8}q1 7 8 8q-7 1-8 8q-1-7-8-8q7-1 8-8`, '#e9c15b', FLAT)
/** @param {number} x @param {number} y */
const note = (x, y) =>
  path(`M${x} ${y}v-16l8 3`, 'none', 'stroke="#b287d8"') + oval(x - 3, y, 4, 3, '#b287d8', FLAT)
const swingSeat = path('M-42-138V22M42-138V22', 'none', 'stroke="#a8845f"') + tube('M-46 24H46', '#c9a171', 6)

/**
 * Limb angles are degrees outwards from hanging down, left then right. `behind` and `front` are props around the
 * belly's centre.
 * @typedef {{ arms?: number[], legs?: number[], lean?: number, lift?: number, head?: number, belly?: number,
 *   eyes?: keyof typeof eyeShapes, mouth?: keyof typeof mouths, behind?: string, front?: string }} Pose
 * @type {Record<string, Pose>}
 */
const poses = {
  idle: {},
  blink: { eyes: 'shut' },
  happy: {
    arms: [115, 115],
    legs: [25, 25],
    lift: 4,
    eyes: 'glad',
    mouth: 'open',
    front: spark(-66, -70) + spark(68, -50),
  },
  sad: { arms: [8, 8], head: -7, eyes: 'sad', mouth: 'down' },
  eat: {
    arms: [-70, -70],
    eyes: 'glad',
    mouth: 'open',
    front:
      oval(0, -17, 12, 11, '#dcae6d') +
      oval(-4, -19, 1, 1, INK) +
      oval(4, -14, 1, 1, INK) +
      oval(4, -22, 0.6, 0.6, INK),
  },
  full: { arms: [-20, -20], legs: [40, 40], belly: 34, head: 5, eyes: 'glad' },
  play: { arms: [100, 50], legs: [0, 60], lean: -7, mouth: 'open', front: ball(58, 18, '#e9a9ae') },
  swing: { arms: [100, 100], legs: [35, -25], eyes: 'glad', mouth: 'open', behind: swingSeat },
  swing2: { arms: [100, 100], legs: [-25, 35], head: 6, mouth: 'open', behind: swingSeat },
  sleep: {
    arms: [5, 5],
    legs: [75, 75],
    lift: -10,
    head: 16,
    eyes: 'shut',
    mouth: 'round',
    front: path('M58-84h9l-9 10h9M70-106h13l-13 14h13', 'none', 'stroke="#7f9fc4"'),
  },
  stretch: { arms: [125, 125], legs: [0, 0], lift: 2, head: -4, eyes: 'tight', mouth: 'round' },
  roll: { arms: [70, 70], legs: [50, 50], lean: 32, eyes: 'tight', mouth: 'open' },
  peek: { arms: [20, -110], lean: -12, head: -10, mouth: 'round' },
  run: { arms: [80, 80], legs: [55, 45], lean: 10, lift: 6, mouth: 'open' },
  run_pass1: { arms: [30, 20], legs: [-5, 15], lean: 8, mouth: 'open' },
  run2: { arms: [-55, -40], legs: [-50, -55], lean: 10, lift: 6, mouth: 'open' },
  run_pass2: { arms: [15, 35], legs: [15, -5], lean: 8, mouth: 'open' },
  shoot: {
    arms: [60, 120],
    legs: [5, 25],
    lift: 6,
    head: -8,
    mouth: 'round',
    front: ball(62, -46, '#e58f45'),
  },
  badminton: {
    arms: [55, 105],
    legs: [25, 25],
    lean: -5,
    mouth: 'open',
    front: `<g transform="translate(43 -18) rotate(32)">${tube('M0 4v-24', '#cf5f4c', 2)}${oval(0, -35, 11, 15, '#fdfaf4')}${path('M-4-48v26M4-48v26M-10-40h20M-10-31h20', 'none', 'stroke-width=".8"')}</g>${path('M74-84l-5-15h16l-6 15q-2 4-5 0', '#fdfaf4', 'stroke-width="1.6"')}`,
  },
  dance: {
    arms: [120, 45],
    legs: [-8, 55],
    lean: 9,
    head: -9,
    eyes: 'glad',
    mouth: 'open',
    front: note(-68, -56) + note(62, -72),
  },
  wave: {
    arms: [25, 118],
    head: -7,
    mouth: 'open',
    front: path('M56-34q5 6 3 13M63-39q7 9 4 19', 'none', 'stroke="#c9a171"'),
  },
}

/** A pair of limbs that hang from (∓x, y). @param {number[]} angles @param {[number, number, number]} joint x, y and length @param {string} colour */
const limbs = (angles, [x, y, length], colour) =>
  angles
    .map(
      (angle, right) =>
        `<g transform="scale(${right ? -1 : 1} 1) translate(${-x} ${y}) rotate(${angle})">${tube(`M0 0v${length}`, colour, 12)}</g>`,
    )
    .join('')

/** @param {(typeof pets)['mo'] & { beak?: string }} pet @param {Pose} pose */
function draw(pet, pose) {
  const { arms = [28, 28], legs = [4, 4], lean = 0, lift = 0, head = 0, belly = 27 } = pose
  const { eyes = 'open', mouth = 'calm', behind = '', front = '' } = pose
  const snout = pet.beak ?? oval(0, 11, 3, 2, INK, FLAT) + mouths[mouth]
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE}" height="${SIZE}" viewBox="-100 -146 200 200">
    <g stroke="${INK}" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round" transform="translate(${-lean * 0.7} ${-lift}) rotate(${lean})">
      ${behind}${pet.tail}${limbs(legs, [12, 20, 16], pet.paws)}
      ${oval(0, 0, belly, 28, pet.fur)}${oval(0, 6, belly - 10, 18, pet.belly, FLAT)}
      ${limbs(arms, [belly - 5, -12, 19], pet.fur)}
      ${path('M-23-22Q0-14 23-22L20-14L0-3L-20-14z', pet.scarf)}
      <g transform="rotate(${head} 0 -24) translate(0 -57)">
        ${pet.ears}${oval(0, 0, 46, 38, pet.fur)}${pet.marks}
        ${paired(oval(-29, 15, 6, 3.6, '#f2aaa4', FLAT) + eyeShapes[eyes])}${snout}
      </g>${front}
    </g></svg>`
}

for (const [id, pet] of Object.entries(pets)) {
  const folder = fileURLToPath(new URL(`../../client/public/pets/${id}/`, import.meta.url))
  mkdirSync(folder, { recursive: true })
  await Promise.all(
    Object.entries(poses).map(([name, pose]) =>
      sharp(Buffer.from(draw(pet, pose)))
        .webp({ quality: 78, alphaQuality: 70 })
        .toFile(`${folder}${name}.webp`),
    ),
  )
}
