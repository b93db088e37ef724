// Draws the posters of four plaza roles into client/public/plaza-posters: node tools/art/plazaPosters.mjs
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { runnerImport } from 'vite'

/**
 * Paths resolve against this module's own URL, so the script gives the same result from any
 * working directory.
 */
const path = (/** @type {string} */ relative) => fileURLToPath(new URL(relative, import.meta.url))

/** @type {{ module: typeof import('../../service/portraits/portrait.ts') }} */
const { module: portraits } = await runnerImport(path('../../service/portraits/portrait.ts'))
/** @type {{ module: typeof import('../../service/seeds/plaza/roles.ts') }} */
const { module: seeds } = await runnerImport(path('../../service/seeds/plaza/roles.ts'))

/** @param {number} count @param {(x: number, y: number, index: number) => string} draw */
const scattered = (count, draw) =>
  Array.from({ length: count }, (_, index) =>
    draw((index * 397) % 1200, (index * index * 131) % 1100, index),
  ).join('')

/** @param {string} wall @param {string} light */
const skyline = (wall, light) =>
  Array.from({ length: 10 }, (_, index) => {
    // Buildings are 116 wide on a step of 124, which leaves gaps of 8. They run from x -10 to 1222
    // and so overhang both edges of the 1200-wide canvas. The remainder staggers the roofs without
    // randomness: index 0 gives y 560, index 1 gives 733, index 2 gives 646.
    const [x, y] = [index * 124 - 10, 560 + ((index * 173) % 260)]
    // One window per floor, in the left or right column by the parity of row plus index, so
    // neighbouring floors and neighbouring buildings alternate.
    const windows = [0, 1, 2, 3].map(
      (row) =>
        `<rect x="${x + 24 + ((row + index) % 2) * 44}" y="${y + 36 + row * 76}" width="22" height="30" fill="${light}"/>`,
    )
    // The wall comes first so that the windows paint over it. With a height of 900 even the
    // highest roof, at 560, reaches 1460, past the bottom of the taller poster.
    return `<rect x="${x}" y="${y}" width="116" height="900" fill="${wall}"/>${windows.join('')}`
  }).join('')

/** The sky from top to bottom, the disc behind the head, and the scenery. @type {Record<string, string[]>} */
const scenes = {
  shenzhaoxue: [
    '#5f7f9c',
    '#dfe9ee',
    '#f6f3e8',
    `<path d="M0 760 170 520 330 720 600 600 900 700 1050 480 1200 680V1400H0Z" fill="#8ea7bb"/><path d="M0 940 200 760 520 960 980 800 1200 900V1400H0Z" fill="#edf3f5"/>${scattered(70, (x, y, index) => `<circle cx="${x}" cy="${y}" r="${3 + (index % 5)}" fill="#fff" opacity=".8"/>`)}`,
  ],
  wenye: [
    '#161c38',
    '#5a4a78',
    '#f2d59a',
    scattered(50, (x, y) => `<circle cx="${x}" cy="${y / 2}" r="3" fill="#f7ecd0"/>`) +
      skyline('#1d2140', '#e9bd6c'),
  ],
  xiazhi: [
    '#f0b9a8',
    '#fbe9cf',
    '#fff7e6',
    scattered(44, (x, y, index) => {
      // Each ellipse touches the origin with its lower tip, so turning it in steps of 72 degrees
      // fans five petals around one point. They carry no fill and take the group's.
      const petals = [0, 72, 144, 216, 288].map(
        (turn) => `<ellipse cy="-24" rx="16" ry="24" transform="rotate(${turn})"/>`,
      )
      // Size cycles through four steps from 0.6 to 1.35 and colour through three, so a pairing
      // returns only after twelve flowers. The centre comes last to cover the point where the
      // petals meet.
      return `<g transform="translate(${x} ${y}) scale(${0.6 + (index % 4) * 0.25})" fill="${['#fff', '#e58f8a', '#a9bf98'][index % 3]}">${petals.join('')}<circle r="10" fill="#e8b654"/></g>`
    }),
  ],
  luzhiwei: [
    '#22393a',
    '#7d968a',
    '#e3dcae',
    skyline('#2c4443', '#b9b47c') +
      scattered(80, (x, y) => `<path d="M${x} ${y}l-14 56" stroke="#dfe9e2" stroke-width="3" opacity=".4"/>`),
  ],
}

// A name links three things: the role with the id `vu-` plus the name, the key in `scenes`, and
// the start of the output file names.
for (const name of seeds.withPoster) {
  const { publicId = '', data = {} } =
    seeds.firstRoles(0).find((role) => role.publicId === `vu-${name}`) ?? {}
  const portrait = portraits.portraitSvg(
    { seed: publicId, gender: data.gender, appearance: data.appearance },
    900,
  )
  // Cuts from the first `<rect ` to the nearest `</g>` after it, once. The dot does not match a
  // line break, so this relies on the portrait's markup keeping that stretch on one line.
  const figure = portrait.replace(/<rect .*?<\/g>/, '') // Without its own background
  const [top, bottom, disc, scenery] = scenes[name] ?? []
  // The disc and figure are measured from the bottom edge and the scenery from the top. Going from
  // 1100 to 1300 moves the disc's centre from y 560 to 760 and the figure's top from 200 to 400,
  // while the scenery stays put.
  for (const [kind, height] of Object.entries({ bg: 1100, stage: 1300 })) {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="${height}">
      <linearGradient id="sky" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
      <rect width="1200" height="${height}" fill="url(#sky)"/><circle cx="600" cy="${height - 540}" r="370" fill="${disc}"/>
      ${scenery}<g transform="translate(150 ${height - 900})">${figure}</g></svg>`
    // Scaling from 1200 to 900 wide keeps the proportions, giving heights of 825 and 975. The
    // target folder has to exist already, because sharp does not create it.
    await sharp(Buffer.from(svg))
      .resize(900)
      .jpeg({ quality: 84, mozjpeg: true })
      .toFile(path(`../../client/public/plaza-posters/${name}-${kind}.jpg`))
  }
}
