// Paints the three backdrops of the first-meeting scene: node tools/art/introBackdrops.mjs
import { mkdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'

/**
 * The path keeps its closing slash, which the file names are appended to directly.
 */
const to = fileURLToPath(new URL('../../client/public/intro/zoririduv/', import.meta.url))
/**
 * Twice the 390 by 844 units in which the scenes are drawn, so one unit below becomes two pixels.
 */
const [WIDTH, HEIGHT] = [780, 1688]
/**
 * The single umbrella in both outdoor scenes has this colour, as does the fourth one on the rail
 * indoors.
 */
const NAVY = '#24427c'

/**
 * All random shapes draw on this one number in turn. An extra, missing or moved call of `between`
 * therefore changes the shapes that come after it, also those in later scenes.
 */
let seed = 11
/** The same numbers on every run. @param {number} low @param {number} high */
function between(low, high) {
  // `Math.imul` keeps the product to 32 bits and `>>> 0` makes the sum unsigned, so the seed stays
  // from 0 to 2 ** 32 - 1. The first step leads from 11 to 1032213998, a fraction of about 0.24;
  // the first house, between 30 and 120 high, thus gets a height of about 51.6.
  seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
  return low + (seed / 2 ** 32) * (high - low)
}

/** @param {number} count @param {(index: number) => string} draw */
const repeat = (count, draw) => Array.from({ length: count }, (_, index) => draw(index)).join('')

/** @param {string} id @param {string[]} colours from top to bottom */
const gradient = (id, colours) =>
  `<linearGradient id="${id}" x2="0" y2="1">${repeat(colours.length, (index) => `<stop offset="${index / (colours.length - 1)}" stop-color="${colours[index]}"/>`)}</linearGradient>`

/** @param {number} x @param {number} y @param {number} radius */
const glow = (x, y, radius, opacity = 1) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="url(#glow)" opacity="${opacity}"/>`

/** @param {number} count */
const rain = (count) =>
  repeat(count, () => {
    // Drawn once and used twice, so that the streaks keep the same slant: one 25 long runs 25 down
    // and 4 to the left.
    const length = between(14, 44)
    // The starting points reach beyond the top and the right edge, from where the slanting streaks
    // still fall into the picture.
    return `<path d="M${between(0, 410)} ${between(-20, 760)}l${-length * 0.16} ${length}" stroke="#cfe0f2" stroke-width="${between(0.4, 1)}" opacity="${between(0.1, 0.45)}"/>`
  })

/** Houses with a few lit windows, standing on `ground`. @param {number} ground @param {string} colour */
const town = (ground, colour) =>
  repeat(13, (index) => {
    // Houses are 32 wide but only 31 apart, so no gap shows between them. They start at -6, and
    // the thirteenth ends at 366 + 32 = 398, past the right edge at 390.
    const [x, height] = [index * 31 - 6, between(30, 120)]
    // Called anew for each window, so that the three differ. The limits keep a window inside its
    // house: at least 6 below the roof, 4 above the ground and, starting at most 24 from the left,
    // clear of the right wall.
    const lit = () =>
      `<rect x="${x + between(4, 24)}" y="${ground - between(8, height - 6)}" width="3" height="4" fill="#ffd68f" opacity="${between(0.3, 0.9)}"/>`
    return `<rect x="${x}" y="${ground - height}" width="32" height="${height}" fill="${colour}"/>${repeat(3, lit)}`
  })

/** A furled umbrella, hung by its crook. @param {number} x @param {number} y @param {string} colour */
const umbrella = (x, y, colour, tilt = 0, scale = 1) =>
  `<g transform="translate(${x} ${y}) rotate(${tilt}) scale(${scale})">
    <path d="M-12 8a6 7 0 0 1 12 0v132" fill="none" stroke="#c09a63" stroke-width="2.6" stroke-linecap="round"/>
    <path d="M-12 34l6 4 6-7 6 7 6-4Q9 84 1.5 128h-3Q-9 84-12 34z" fill="${colour}"/>
    <path d="M0 31l6 7 6-4Q9 84 1.5 128H0z" opacity=".25"/><path d="M-9 66l18 4" stroke="#e9dcc0" stroke-width="2" opacity=".6"/>
  </g>`

/** The keeper, seen from behind, with her feet at x, y. @param {number} x @param {number} y */
const keeper = (x, y, scale = 1) =>
  `<g transform="translate(${x} ${y}) scale(${scale})">
    <ellipse rx="34" ry="5" opacity=".35"/>
    <path d="M-12-46h8l-1 46h-8zM4-46h8l1 46H5z" fill="#161b26"/>
    <path d="M-27-44q4-50 9-84h36q5 34 9 84q-27 8-54 0z" fill="#2c3850"/>
    <path d="M-8-178q-15 3-17 18q-5 26-5 54l7 3 6-18-2 9q19 7 38 0l-2-9 6 18 7-3q0-28-5-54q-2-15-17-18z" fill="#cfc5b2"/>
    <path d="M0-210c-15 0-18 13-17 26 0 16-5 32-2 50q19 9 38 0c3-18-2-34-2-50 1-13-2-26-17-26z" fill="#171a24"/>
    <path d="M5-209c10 3 12 14 11 25 0 16 5 32 2 49" fill="none" stroke="#ffd9a0" stroke-width="1.2" opacity=".6"/>
  </g>`

/** @param {number} x @param {number} y */
const lamp = (x, y) =>
  `${glow(x, y + 24, 190, 0.7)}<path d="M${x} 0V${y}" stroke="#0c0e12" stroke-width="2"/>
  <circle cx="${x}" cy="${y + 23}" r="8" fill="#fff3d0"/><path d="M${x - 30} ${y + 22}q4-22 30-24q26 2 30 24z" fill="#27463c"/>`

/** Streaks of light on wet stone. @param {number} x @param {number} top @param {string} colour */
const sheen = (x, top, colour) =>
  repeat(46, (index) => {
    // This is half of a streak's width, and its upper limit grows on the way down: 26 for the
    // first streak, 26 + 45 * 1.6 = 98 for the last. The light so spreads towards the viewer.
    const width = between(8, 26 + index * 1.6)
    return `<ellipse cx="${x + between(-14, 14)}" cy="${top + index * 5}" rx="${width}" ry="${between(0.4, 1.3)}" fill="${colour}" opacity="${between(0.05, 0.32)}"/>`
  })

/** @param {number} x @param {number} width @param {number} top @param {number} foot */
const column = (x, width, top, foot) =>
  `<rect x="${x}" y="${top}" width="${width}" height="${foot - top}" fill="url(#stone)"/>
  ${repeat(4, (index) => `<path d="M${x + (width * (index + 1)) / 5} ${top}V${foot}" stroke="#000" opacity=".16"/>`)}
  <path d="M${x - 6} ${top}h${width + 12}v12H${x - 6}zM${x - 7} ${foot - 16}h${width + 14}v18H${x - 7}z" fill="#343a46"/>`

/**
 * The even-odd rule turns the second outline into an arched hole in the slab, through which the
 * scenery shows. The arch stands from 56 to 334, just where the columns' inner edges are, and the
 * columns begin 6 above the slab's lower edge at 270 so that no seam opens. What an outdoor scene
 * paints before this is hidden around the arch.
 */
const colonnade = `<path fill-rule="evenodd" d="M0 0H390V270H0zM56 270a139 160 0 0 1 278 0z" fill="#161a23"/>
  <path d="M50 270a145 166 0 0 1 290 0" fill="none" stroke="#343a46" stroke-width="12"/>
  ${column(8, 48, 264, 640)}${column(334, 48, 264, 640)}`

/**
 * The five umbrellas indoors take the first five colours. The seven blocks on the shelf above
 * start at the third and wrap round, so the last gets the second; their `% 7` must follow the
 * length of this list.
 */
const umbrellaColours = ['#8c4a42', '#4d6b5a', '#c2a45e', NAVY, '#6e5a7a', '#a9b0ae', '#3e5f6e']
/**
 * Serves as clip, sky and frame, so the three stay aligned. It is closed with z, which lets the
 * frame append its bars as further lines.
 */
const windowShape = 'M150 470V250a105 105 0 0 1 210 0V470z'

/**
 * The keys become file names. Within a scene, later shapes cover earlier ones: indoors the keeper
 * comes before the counter, which hides her feet, while outdoors she follows the colonnade and
 * stands in front of it. The texts are put together here, from top to bottom, which also fixes the
 * order in which the random numbers are used.
 */
const scenes = {
  F_rain_inside: `${gradient('sky', ['#16243a', '#48627f'])}${gradient('wall', ['#15130f', '#3d2f22', '#191410'])}
    <rect width="390" height="844" fill="url(#wall)"/>
    <clipPath id="window"><path d="${windowShape}"/></clipPath>
    <g clip-path="url(#window)"><path d="${windowShape}" fill="url(#sky)"/>${town(472, '#1f2e44')}${rain(520)}</g>
    <path d="${windowShape}M255 145V470M150 260H360M150 365H360" fill="none" stroke="#1b140e" stroke-width="7"/>
    <rect x="140" y="470" width="230" height="10" fill="#5a4229"/>
    ${repeat(7, (index) => `<rect x="${8 + index * 16}" y="${262 - ((index * 7) % 18)}" width="14" height="${38 + ((index * 7) % 18)}" fill="${umbrellaColours[(index + 2) % 7]}" opacity=".6"/>`)}
    <path d="M0 300h128v8H0zM0 340h128v4H0z" fill="#5a4229"/>
    ${repeat(5, (index) => umbrella(20 + index * 24, 336, umbrellaColours[index] ?? NAVY, between(-2, 2)))}
    ${keeper(286, 668, 1.45)}${lamp(112, 170)}
    <rect y="572" width="390" height="272" fill="#22170f"/><path d="M0 556h390v22H0z" fill="#74522f"/>
    <path d="M22 604h160v150H22zM208 604h160v150H208z" fill="none" stroke="#3a2817" stroke-width="3"/>
    ${glow(120, 550, 130, 0.35)}<ellipse cx="130" cy="564" rx="25" ry="4" fill="#cdbf9f"/>
    <path d="M113 538h34q0 25-17 25t-17-25z" fill="#efe4c8"/>
    <path d="M125 531q-7-10 0-19t0-19M136 531q-7-10 0-19" fill="none" stroke="#fff" stroke-width="2" stroke-linecap="round" opacity=".3"/>`,

  G_rain_column: `${gradient('sky', ['#101a2c', '#2b415e', '#5b7691'])}${gradient('floor', ['#33465e', '#0d121b'])}
    <rect width="390" height="530" fill="url(#sky)"/>${town(520, '#2c3f58')}
    <rect y="518" width="390" height="326" fill="url(#floor)"/>
    <path d="M112 530V392" stroke="#151c29" stroke-width="3"/>${glow(112, 388, 80)}<circle cx="112" cy="388" r="6" fill="#fff3d0"/>
    ${sheen(112, 532, '#ffd68f')}${rain(700)}
    ${repeat(22, () => `<ellipse cx="${between(60, 330)}" cy="${between(535, 630)}" rx="${between(5, 14)}" ry="2" fill="none" stroke="#cfe0f2" stroke-width=".6" opacity=".3"/>`)}
    ${colonnade}${lamp(195, 150)}${keeper(240, 655, 1.12)}${umbrella(209, 534, NAVY, 7, 0.86)}`,

  H_rain_stop: `${gradient('sky', ['#1b2848', '#4d5a86', '#b48a96', '#f6c99a'])}${gradient('floor', ['#8b7482', '#2c3048', '#10131e'])}
    <rect width="390" height="530" fill="url(#sky)"/>
    ${repeat(36, () => `<circle cx="${between(50, 340)}" cy="${between(110, 300)}" r="${between(0.3, 1)}" fill="#fff" opacity=".7"/>`)}
    ${glow(250, 215, 70, 0.5)}<path d="M250 197a18 18 0 1 0 17 24a15 15 0 0 1-17-24z" fill="#fff3d0"/>
    <g filter="url(#soft)" fill="#f3c6b4" opacity=".45">${repeat(9, () => `<ellipse cx="${between(20, 370)}" cy="${between(290, 420)}" rx="${between(40, 90)}" ry="${between(4, 10)}"/>`)}</g>
    ${town(520, '#4a4562')}<rect y="518" width="390" height="326" fill="url(#floor)"/>
    ${sheen(160, 524, '#ffdcb0')}${colonnade}
    ${repeat(3, (index) => `<ellipse cx="130" cy="612" rx="${9 + index * 13}" ry="${2 + index * 2.6}" fill="none" stroke="#ffe9cc" opacity="${0.6 - index * 0.2}"/>`)}
    <path d="M130 430q5 9 0 11q-5-2 0-11z" fill="#fff" opacity=".8"/>${keeper(226, 630)}${umbrella(84, 526, NAVY, 12, 0.86)}`,
}

mkdirSync(to, { recursive: true })
for (const [name, scene] of Object.entries(scenes)) {
  // The helpers refer to `glow`, `stone` and `soft` by id, so each picture needs these
  // definitions; `sky`, `wall` and `floor` come with the scene and can differ because every scene
  // is a document of its own. The glow fades to full transparency at its rim, so its circle shows
  // no edge, and `soft` has extra height because blurred clouds spread beyond their flat outlines.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 390 844" width="${WIDTH}" height="${HEIGHT}">
    <radialGradient id="glow"><stop stop-color="#ffd68f" stop-opacity=".75"/><stop offset=".35" stop-color="#ffc470" stop-opacity=".22"/><stop offset="1" stop-color="#ffc470" stop-opacity="0"/></radialGradient>
    <linearGradient id="stone"><stop stop-color="#1b202b"/><stop offset=".5" stop-color="#4a505c"/><stop offset="1" stop-color="#1b202b"/></linearGradient>
    <filter id="soft" y="-50%" height="200%"><feGaussianBlur stdDeviation="5"/></filter>
    ${scene}</svg>`
  // Each picture is written before the next one is begun, and replaces a file of the same name.
  await sharp(Buffer.from(svg)).jpeg({ quality: 84, mozjpeg: true }).toFile(`${to}${name}.jpg`)
}
