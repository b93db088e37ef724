// Paints the story covers and the pictures of the story plaza: node tools/art/storyCovers.mjs
import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'

/**
 * Resolved from this script's own place, so the working directory doesn't matter. The slash at the
 * end must stay, because file names are simply appended to it.
 */
const to = fileURLToPath(new URL('../../client/public/assets/', import.meta.url))
const [INK, LAMP, RED, PAPER, GILT] = ['#0e1216', '#ffd68f', '#c4452f', '#f3ead6', '#d9bd82']

/**
 * One sequence serves all the pictures, in the order in which `pictures` is written. One more or
 * one fewer call to `between` shifts the random details of everything drawn after it.
 */
let seed = 7
/** The same numbers on every run. @param {number} low @param {number} high */
function between(low, high) {
  // `Math.imul` keeps the low 32 bits and `>>> 0` makes them unsigned, so the seed stays from 0 to
  // 2 ** 32 - 1. The first step takes 7 to 1025555898.
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
  // The seed is divided by one more than its largest value, so `low` can come up but `high` can't.
  // The first share is about 0.239, so `between(0.3, 2)` gives about 0.706.
  return low + (seed / 2 ** 32) * (high - low)
}

// Every picture is drawn on a field of 300 × 400

/** @param {number} count @param {(index: number) => string} draw */
const repeat = (count, draw) => Array.from({ length: count }, (_, index) => draw(index)).join('')
/** @param {string} path */
const shape = (path, fill = INK, opacity = 1) => `<path d="${path}" fill="${fill}" opacity="${opacity}"/>`
/** @param {string} path */
const line = (path, stroke = INK, width = 2, opacity = 1) =>
  `<path d="${path}" fill="none" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round" opacity="${opacity}"/>`
/**
 * Parts beyond the field are cut off by the view box, so `box(0, 316)` is enough to fill
 * everything from 316 down to the lower edge.
 */
const box = (x = 0, y = 0, width = 300, height = 400, fill = INK, opacity = 1) =>
  shape(`M${x} ${y}h${width}v${height}h${-width}z`, fill, opacity)
const disc = (x = 0, y = 0, radius = 10, fill = PAPER) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`
/**
 * The `#glow` gradient is defined by the loop at the end, once in each picture. It fits itself to
 * the circle that uses it, so the light fades to nothing at the edge whatever the radius.
 */
const glow = (x = 0, y = 0, radius = 70) => disc(x, y, radius, 'url(#glow)')
/**
 * The halo is three times as wide as the moon and comes first, so that the solid disc lies on top
 * of it.
 */
const moon = (x = 0, y = 0, radius = 24) => glow(x, y, radius * 3) + disc(x, y, radius)
/**
 * The cord runs from 30 above the centre to 28 below. The body, 16 high each way, is drawn last
 * and hides the middle, which leaves a piece of cord at both ends.
 */
const lantern = (x = 0, y = 0, fill = RED) =>
  line(`M${x} ${y - 30}v58`) +
  glow(x, y, 50) +
  `<ellipse cx="${x}" cy="${y}" rx="13" ry="16" fill="${fill}"/>`
/** Standing on `y`. */
const figure = (x = 0, y = 0, size = 1, fill = INK) =>
  `<g transform="translate(${x} ${y}) scale(${size})">${disc(0, -44, 6, fill)}${shape('M-10 0l2-30q8-12 16 0l2 30z', fill)}</g>`
/**
 * Six curves of 60 units lead from -20 to 340, so both ends lie outside the field. Each control
 * point sits halfway along its curve, 0.3 to 2 times `rise` above `y`, and the joints stay within
 * 0.4 of it. In the ferry picture the first control point is at 190 - 0.706 × 50, about 155.
 */
const hills = (y = 0, rise = 50, opacity = 0.4) =>
  shape(
    `M-20 400V${y}${repeat(6, (index) => `Q${index * 60 + 10} ${y - between(0.3, 2) * rise} ${index * 60 + 40} ${y - between(0, 0.4) * rise}`)}V400z`,
    INK,
    opacity,
  )
/**
 * The dark layer is half transparent, so whatever was added before it shines through below the
 * waterline. Boats therefore come after the water in a scene, or they would be dimmed too.
 */
const water = (y = 0) =>
  box(0, y, 300, 400, INK, 0.45) +
  repeat(46, () =>
    line(`M${between(0, 290)} ${between(y + 4, 400)}h${between(8, 34)}`, PAPER, 0.8, between(0.08, 0.4)),
  )
const rain = () =>
  repeat(110, () => line(`M${between(0, 310)} ${between(0, 400)}l-3 16`, PAPER, 0.6, between(0.1, 0.35)))
const snow = () => repeat(90, () => disc(between(0, 300), between(0, 400), between(0.4, 1.5)))
/**
 * The hull reaches 70 units to each side of `x`, and its bottom lies 6 below `y`. The second part
 * of the path is the cover amidships. The person stands to the right of it, the lamp hangs to the
 * left.
 */
const boat = (x = 0, y = 0) =>
  shape(`M${x - 70} ${y - 14}q70 16 140-4l-20 24h-100zM${x - 36} ${y - 6}q0-30 28-30t28 30z`) +
  figure(x + 40, y - 8, 0.8) +
  glow(x - 52, y - 26, 44) +
  disc(x - 52, y - 26, 4, LAMP)
/** `lit` is the share of windows with a light. */
const house = (x = 0, y = 0, columns = 3, lit = 0.5, pane = 18) =>
  box(x, y, (columns * 1.6 + 0.6) * pane, 400) +
  repeat(columns * 14, (index) =>
    box(
      x + ((index % columns) * 1.6 + 0.6) * pane,
      y + (Math.floor(index / columns) * 1.7 + 0.8) * pane,
      pane,
      pane,
      LAMP,
      between(0, 1) < lit ? 0.85 : 0.06,
    ),
  )
/**
 * The window ends at 316, where the ground begins, so a figure placed at 316 stands right on its
 * lower edge. The last box also hides the foot of the front. `light` colours the window, but the
 * glow keeps the colour of the gradient.
 */
const shop = (light = LAMP) =>
  box(30, 150, 240, 250) +
  shape('M6 156q40-10 56-46h176q16 36 56 46z') +
  box(66, 186, 168, 130, light, 0.85) +
  glow(150, 250, 150) +
  line('M122 186v130M178 186v130', INK, 3) +
  box(0, 316)
/**
 * Order decides the depth: what a scene adds before the table shows only faintly through it, as if
 * behind, and what it adds afterwards stands on it.
 */
const table = (y = 0) => box(0, y, 300, 400, INK, 0.75)
/**
 * The origin is the middle of the foot, so `y` is the height of the surface below the bowl. The
 * rim is 34 above that and the three wisps of steam reach 96. At size 2.2 the steam rises about
 * 211 units, from 280 to 69.
 */
const bowl = (x = 0, y = 0, size = 1) =>
  `<g transform="translate(${x} ${y}) scale(${size})">${shape('M-40-34q2 28 26 34h28q24-6 26-34z', PAPER)}<ellipse cy="-34" rx="38" ry="7" fill="#6e2420"/>${repeat(3, (index) => line(`M${index * 16 - 16}-48q-9-12 0-24t0-24`, PAPER, 2, 0.35))}</g>`
/**
 * The moon's halo has a radius of 39 and so spans 151 to 229 across and 61 to 139 down, just
 * inside the opening. A bigger or shifted moon would shine over the wall. The bars come last, to
 * cross in front of it.
 */
const pane = () =>
  box(70, 60, 160, 150, '#17263d') +
  moon(190, 100, 13) +
  line('M70 60h160v150H70zM150 60v150M70 135h160', INK, 5)
/**
 * Two posts from 330 up to 170, joined by a half circle of radius 60. Both portal pictures fill
 * this same path, so door and frame keep fitting each other.
 */
const arch = 'M90 330V170a60 60 0 0 1 120 0v160z'
/**
 * The frame is a stroke of 26, half of it inside the arch. A scene fills the arch after calling
 * this, which covers the inner half, and the ground from 330 hides the lower edge of the stroke.
 */
const doorway = () =>
  line(arch, INK, 26) + line(arch, GILT, 2) + box(0, 330) + lantern(44, 190) + lantern(256, 190)
/**
 * 25 books of 12 units fill the width of 300 exactly. The rows are 68 apart, and the sixth board
 * falls at 400, on the lower edge of the field.
 */
const shelves = () =>
  repeat(
    6,
    (row) =>
      repeat(25, (index) => {
        // Drawn once and used twice, for the top and for the height, so that books of different
        // sizes all end on their board: in the second row a book of 40 starts at 88 and ends at
        // 128.
        const height = between(34, 54)
        return box(
          index * 12,
          row * 68 + 60 - height,
          10,
          height,
          ['#35503f', '#663336', '#2d4a5e', '#8a6d3b'][Math.floor(between(0, 4))],
          0.6,
        )
      }) + box(0, row * 68 + 60, 300, 6),
  )

/** The colours of the sky from top to bottom, and what stands before it. @type {Record<string, [string, string, string]>} */
const pictures = {
  ferry: ['#16232e', '#7f9aa0', moon(215, 84) + hills(190) + water(215) + boat(140, 232)],
  fanferry: ['#3a2f4a', '#e0a377', moon(90, 150, 30) + hills(200, 30) + water(215) + boat(170, 270)],
  nightshift: [
    '#0f1426',
    '#3b4a73',
    moon(52, 70, 14) +
      house(0, 230, 3, 0.1, 10) +
      house(88, 70, 6, 0.05, 13) +
      glow(155, 110) +
      box(137, 102, 34, 14, LAMP) +
      house(238, 190, 4, 0.1, 10),
  ],
  fannight: [
    '#1a2238',
    '#a77a72',
    house(-10, 140, 4, 0.3, 12) +
      house(200, 90, 5, 0.2, 12) +
      box(0, 330) +
      glow(140, 290, 90) +
      figure(140, 332, 1.4),
  ],
  paper_shop: [
    '#1a0f12',
    '#66282a',
    shop('#d9794a') +
      figure(150, 316, 2, PAPER) +
      lantern(46, 190, PAPER) +
      lantern(254, 190, PAPER) +
      rain(),
  ],
  fanpaper: [
    '#15121f',
    '#4a2c3c',
    moon(150, 90) + water(190) + repeat(8, (index) => lantern(30 + index * 35, between(215, 350), LAMP)),
  ],
  photo_studio: [
    '#2a1a14',
    '#80382a',
    glow(150, 130, 170) +
      line('M0 84q150 30 300 0', INK) +
      box(50, 96, 200, 130, PAPER) +
      box(58, 104, 184, 106, '#b39a70') +
      [80, 108, 164, 220].map((x) => figure(x, 210, 1.3, '#4a3a28')).join('') +
      table(300),
  ],
  sugar_shop: [
    '#38455a',
    '#e3a968',
    hills(130, 60, 0.3) + shop() + bowl(150, 316, 0.8) + lantern(46, 190) + lantern(254, 190),
  ],
  redbean: ['#3a2018', '#a8683a', glow(150, 190, 180) + table(250) + bowl(150, 280, 2.2)],
  escort: [
    '#4c5866',
    '#d8cdb8',
    moon(80, 90, 20) +
      hills(170, 70, 0.25) +
      hills(225, 50, 0.45) +
      box(0, 262, 300, 140, PAPER, 0.7) +
      box(120, 232, 70, 30) +
      disc(155, 264, 15, INK) +
      line('M180 232v-84') +
      shape('M180 148l48 16-48 20z', RED) +
      figure(90, 278) +
      snow(),
  ],
  lighthouse: [
    '#0d1f2b',
    '#3f7482',
    shape('M190 110L0 50v110z', LAMP, 0.3) +
      water(270) +
      shape('M170 280l10-158h20l10 158z', PAPER) +
      box(176, 170, 28, 20, RED) +
      glow(190, 110) +
      box(181, 100, 18, 22, LAMP) +
      shape('M174 100l16-16 16 16zM110 300q50-44 110-28t80 40z'),
  ],
  block: [
    '#2a3446',
    '#c08f6e',
    moon(250, 56, 14) +
      house(44, 96, 2, 0.9, 56) +
      line('M44 204h213M44 299h213', PAPER, 1, 0.4) +
      figure(105, 197) +
      figure(195, 292) +
      figure(195, 197, 0.7),
  ],
  raid_hostel: [
    '#1c1830',
    '#4a3f66',
    box(110, 90, 90, 190, LAMP, 0.8) +
      glow(155, 200, 140) +
      table(280) +
      shape('M110 280h90l70 120H60z', LAMP, 0.2) +
      figure(155, 280, 2.8),
  ],
  night_store: [
    '#0c1a20',
    '#24504c',
    box(24, 130, 252, 190) +
      box(24, 130, 252, 26, '#57b894') +
      box(36, 170, 228, 140, '#e4f3e6', 0.85) +
      line('M112 170v140M188 170v140', INK, 3) +
      figure(72, 310, 1.6) +
      figure(226, 310, 1.7) +
      water(320) +
      rain(),
  ],
  opera_backstage: [
    '#2a1016',
    '#6e3a2c',
    glow(150, 190, 160) +
      disc(150, 170, 62, GILT) +
      disc(150, 170, 56, '#6b5f49') +
      figure(150, 310, 3) +
      table(300) +
      shape('M0 0h120Q90 200 20 260L34 400H0zM300 0H180q30 200 100 260l-14 140h34z', '#8f2528'),
  ],
  clinic_night: [
    '#1d3340',
    '#5b8590',
    pane() +
      table(320) +
      line('M236 330V150h-24v14', PAPER) +
      box(203, 164, 18, 32, PAPER, 0.8) +
      line('M212 196q0 90-56 84', PAPER, 1) +
      figure(140, 330, 2) +
      figure(84, 330, 1.8),
  ],
  half_table: [
    '#2c2420',
    '#7a5c40',
    pane() +
      figure(62, 290, 2.4) +
      figure(238, 290, 2.4) +
      table(286) +
      bowl(120, 290, 0.5) +
      bowl(180, 290, 0.5),
  ],
  eldritch: [
    '#07110f',
    '#2b5a4a',
    moon(150, 130, 46) +
      `<ellipse cx="150" cy="130" rx="8" ry="38" fill="${INK}"/>` +
      repeat(6, (index) =>
        line(
          `M${index * 54 + 14} 320q${between(-50, 50)}-60 0-100t${between(-24, 24)}-${between(30, 70)}`,
          INK,
          9,
        ),
      ) +
      water(290) +
      boat(150, 350),
  ],
  'blank-book': [
    '#46342a',
    '#2a1f18',
    line('M26 26h248v348H26zM34 34h232v332H34z', GILT, 1, 0.6) +
      line('M150 160l30 40-30 40-30-40z', GILT, 1.5, 0.6),
  ],
  'gate-bg': [
    '#0c0a08',
    '#35271e',
    shelves() + box(0, 0, 300, 400, INK, 0.45) + glow(200, 220, 150) + lantern(236, 214, LAMP),
  ],
  'library-bg': ['#0c0a08', '#2a1f18', shelves() + box(0, 0, 300, 400, INK, 0.6) + glow(150, 40, 170)],
  'portal-closed': [
    '#0c0a08',
    '#35271e',
    doorway() +
      shape(arch, '#4a2c20') +
      line('M150 110v220', LAMP, 1.5, 0.8) +
      disc(139, 236, 4, GILT) +
      disc(161, 236, 4, GILT),
  ],
  'portal-open': [
    '#0c0a08',
    '#35271e',
    doorway() + shape(arch, LAMP) + glow(150, 220, 190) + shape('M90 330h120l60 70H30z', LAMP, 0.3),
  ],
}

// Saving a picture doesn't create its folder. `recursive` also lets a later run pass when the
// folder is already there.
mkdirSync(to, { recursive: true })
// The key becomes the file name. The scenes are finished strings by now, so nothing in this loop
// draws random numbers.
for (const [name, [top, bottom, scene]] of Object.entries(pictures)) {
  // The field of 300 × 400 is enlarged 2.4 times. The sky reaches its lower colour at 70% of the
  // height, which is 280, and keeps it from there down.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="720" height="960" viewBox="0 0 300 400">
    <linearGradient id="sky" x2="0" y2="0.7"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
    <radialGradient id="glow"><stop stop-color="${LAMP}" stop-opacity="0.5"/><stop offset="1" stop-color="${LAMP}" stop-opacity="0"/></radialGradient>
    ${box(0, 0, 300, 400, 'url(#sky)')}${scene}</svg>`
  // Waiting here writes the pictures one by one, and makes sure that `ferry.webp` is complete when
  // the step after the loop reads it.
  await sharp(Buffer.from(svg)).webp({ quality: 80 }).toFile(`${to}${name}.webp`)
}

// The 3D book page carries a picture of its own
await sharp(`${to}ferry.webp`)
  .resize(600, 800)
  .webp({ quality: 80 })
  .toFile(`${to}../../stories/book/default-cover.webp`)
