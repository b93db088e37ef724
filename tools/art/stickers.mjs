// Draws the pack of yellow faces into client/public/stickers/yellow: node tools/art/stickers.mjs && npm run fix
import { mkdirSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * The trailing slash has to stay, because file names are appended to this string directly.
 */
const to = fileURLToPath(new URL('../../client/public/stickers/yellow/', import.meta.url))
const ink = '#4d3b26'

/** @param {string} d @param {string} [more] */
const line = (d, more = '') => `<path d="${d}" ${more}/>`
/** @param {string} d @param {string} colour */
const area = (d, colour) => `<path d="${d}" fill="${colour}"/>`
/** @param {number} x @param {number} y @param {number} r @param {string} colour @param {string} [more] */
const dot = (x, y, r, colour, more = 'stroke="none"') =>
  `<circle cx="${x}" cy="${y}" r="${r}" fill="${colour}" ${more}/>`

/**
 * Shapes share a 100 by 100 canvas and take `fill="none"`, the ink stroke and its width from the
 * root element unless they set their own. Passing an empty last argument to `dot` replaces its
 * default `stroke="none"`, so the whites in `wide` and `up` get an outline. Pupils follow the
 * whites in the string, or they would be hidden.
 */
const eyes = {
  dots: dot(37, 44, 4, ink) + dot(63, 44, 4, ink),
  arcs: line('M30 46q7-8 14 0M56 46q7-8 14 0'),
  shut: line('M30 43q7 7 14 0M56 43q7 7 14 0'),
  wide: dot(37, 43, 8, '#fff', '') + dot(63, 43, 8, '#fff', '') + dot(37, 43, 3, ink) + dot(63, 43, 3, ink),
  hearts:
    area('M36 52l-9-9a5 5 0 0 1 9-6 5 5 0 0 1 9 6Z', '#d9574a') +
    area('M64 52l-9-9a5 5 0 0 1 9-6 5 5 0 0 1 9 6Z', '#d9574a'),
  wink: dot(37, 44, 4, ink) + line('M55 45q8-6 16 0'),
  side: line('M30 40h14M56 40h14') + dot(41, 44, 3.6, ink) + dot(67, 44, 3.6, ink),
  up: dot(37, 43, 8, '#fff', '') + dot(63, 43, 8, '#fff', '') + dot(38, 38.5, 3, ink) + dot(64, 38.5, 3, ink),
  angry: line('M27 34l16 7M73 34l-16 7') + dot(38, 46, 3.6, ink) + dot(62, 46, 3.6, ink),
  sad: line('M28 39l14-5M72 39l-14-5') + dot(37, 46, 3.6, ink) + dot(63, 46, 3.6, ink),
  crosses: line('M31 38l11 11M42 38l-11 11M58 38l11 11M69 38l-11 11'),
  squeezed: line('M30 38l12 6-12 6M70 38l-12 6 12 6'),
  swirls: line('M37 44m-7 0a7 7 0 1 0 7-7a5 5 0 1 0 4 8M63 44m-7 0a7 7 0 1 0 7-7a5 5 0 1 0 4 8'),
  glasses:
    `<path d="M24 36h52l-3 13q-9 8-19 0l-2-7h-4l-2 7q-10 8-19 0Z" fill="${ink}"/>` +
    line('M32 41l5 6', 'stroke="#fff" stroke-width="1.600"'),
  heavy: line('M29 42h16M55 42h16') + dot(37, 45, 3, ink) + dot(63, 45, 3, ink),
}
/**
 * Mouths begin at about y 59, below the eyes, so the two sets combine freely. Inner details such
 * as tooth lines come after the filled shape they lie on, and use a stroke of 1.6 in place of the
 * inherited 3.4 so they don't fill the mouth with ink.
 */
const mouths = {
  smile: line('M35 61q15 14 30 0'),
  small: line('M43 64q7 5 14 0'),
  flat: line('M40 66h20'),
  down: line('M37 69q13-11 26 0'),
  crooked: line('M37 65q14 7 26-6'),
  laugh:
    `<path d="M32 59h36q-3 19-18 19t-18-19Z" fill="#8c3f35"/>` +
    area('M41 73q9-7 18 0-4 4-9 4t-9-4Z', '#e58a7b'),
  grin:
    `<path d="M31 59h38q-3 16-19 16t-19-16Z" fill="#fff"/>` +
    line('M41 59v14M50 59v16M59 59v14M33 66h34', 'stroke-width="1.600"'),
  tongue: `${line('M36 62q14 8 28 0')}<path d="M47 66h13v8q-6 7-13 0Z" fill="#e07b6d"/>`,
  round: `<ellipse cx="50" cy="68" rx="7" ry="9" fill="#8c3f35"/>`,
  wail: `<path d="M35 76q2-16 15-16t15 16Z" fill="#8c3f35"/>`,
  wavy: line('M34 67q5-6 10 0t10 0 10 0'),
  zip: line('M34 66h32M39 62v8M47 62v8M55 62v8M63 62v8'),
  kiss: line('M48 60q8 2 2 6q8 2 0 7'),
  drool: line('M37 62q13 10 26 0') + area('M58 66q6 9 0 13-6-4 0-13Z', '#8fb8d4'),
  sick: `<path d="M42 62h16v16q-8 6-16 0Z" fill="#8fae66"/>`,
  teeth: `<path d="M34 62h32v10H34Z" fill="#fff"/>${line('M42 62v10M50 62v10M58 62v10', 'stroke-width="1.600"')}`,
}
/**
 * The opacity sits on the group, so both cheeks fade alike. They mirror each other around the
 * middle: 26 and 74 are each 24 away from 50.
 */
const blush = `<g opacity=".6">${dot(26, 58, 6, '#e9836b')}${dot(74, 58, 6, '#e9836b')}</g>`
const tear = area('M27 52q7 12 0 16-8-4 0-16Z', '#8fb8d4')
/**
 * Two bars in one path, centred on x 36.5 and 63.5 to fall from under the eyes. Added after the
 * mouth, they cover the corners of `wail`.
 */
const streams = area('M32 51h9v28h-9ZM59 51h9v28h-9Z', '#8fb8d4')
const sweat = area('M78 22q8 13 0 17-9-4 0-17Z', '#8fb8d4')
/**
 * The second letter is smaller and higher, so the pair seems to drift away from the head.
 */
const zzz = line('M70 14h10l-10 11h10M84 4h8l-8 9h8', 'stroke-width="2.400"')
/**
 * Its own stroke attribute overrides the ink colour inherited from the root.
 */
const cross = line('M72 14q3 6-3 9M80 24q-7 0-8 6M84 12q-1 6 5 8', 'stroke="#c9473b"')
/** @param {string} text @param {number} x @param {number} y */
const glyph = (text, x, y) =>
  `<text x="${x}" y="${y}" font-family="serif" font-size="26" font-weight="700" fill="${ink}" stroke="none">${text}</text>`

/**
 * Names pair with `faces` by position alone, 36 of each, and the position also numbers the file.
 * Inserting one in the middle renumbers all later stickers, so a new one belongs at the end of
 * both lists. A doubled space would create an empty name and shift the rest. Names go into the
 * markup unescaped, so they can't contain `<` or `&`.
 */
const names =
  '微笑 撇嘴 色 发呆 得意 流泪 害羞 闭嘴 睡 大哭 尴尬 发怒 调皮 呲牙 惊讶 难过 酷 冷汗 抓狂 吐 偷笑 可爱 白眼 傲慢 饥饿 困 惊恐 流汗 憨笑 大兵 奋斗 咒骂 疑问 嘘 晕 疯了'.split(
    ' ',
  )

/** The faces in the order of their names. */
const faces = [
  eyes.dots + mouths.smile,
  eyes.heavy + mouths.down,
  eyes.hearts + mouths.drool,
  eyes.wide + mouths.flat,
  eyes.side + mouths.crooked,
  eyes.sad + mouths.down + tear,
  eyes.shut + mouths.small + blush,
  eyes.dots + mouths.zip,
  eyes.shut + mouths.round + zzz,
  eyes.squeezed + mouths.wail + streams,
  eyes.side + mouths.wavy + sweat,
  eyes.angry + mouths.teeth + cross,
  eyes.wink + mouths.tongue,
  eyes.arcs + mouths.grin,
  eyes.wide + mouths.round,
  eyes.sad + mouths.down,
  eyes.glasses + mouths.crooked,
  eyes.heavy + mouths.flat + sweat,
  eyes.crosses + mouths.teeth + cross,
  eyes.squeezed + mouths.sick,
  `${eyes.arcs + mouths.small}<path d="M52 78q-2-14 12-16 14 2 12 18Z" fill="#f3c25a"/>${blush}`,
  eyes.dots + mouths.smile + blush,
  eyes.up + mouths.flat,
  eyes.side + mouths.down,
  eyes.sad + mouths.drool,
  eyes.heavy + mouths.round + zzz,
  eyes.wide + mouths.wail + sweat,
  eyes.dots + mouths.wavy + sweat,
  eyes.arcs + mouths.laugh,
  `<path d="M12 34q2-30 38-30t38 30q-38-9-76 0Z" fill="#7d8d5c"/>${eyes.dots}${mouths.flat}`,
  `${eyes.angry + mouths.smile}<path d="M14 22h72v9H14Z" fill="#d0604c"/>`,
  eyes.angry + mouths.wail + glyph('#!', 62, 24),
  eyes.side + mouths.crooked + glyph('?', 78, 24),
  `${eyes.dots + mouths.small}<path d="M46 92V64q4-6 8 0v28Z" fill="#f3c25a"/>`,
  eyes.swirls + mouths.wavy,
  eyes.swirls + mouths.laugh + cross,
]

// Existing files with the same names are overwritten, but nothing is deleted: after the list gets
// shorter, the surplus files remain.
mkdirSync(to, { recursive: true })
for (const [place, face] of faces.entries()) {
  // Numbers start at one and have two digits, so place 0 becomes `s01.svg` and place 35 becomes
  // `s36.svg`, and sorting by name keeps the order.
  const name = `s${String(place + 1).padStart(2, '0')}.svg`
  // The shadow lies between two arcs with the same ends, (14, 62) and (86, 62). The one of radius
  // 43 sags about 19.5 and the flatter one of radius 46 about 17.4, leaving a thin crescent near
  // the chin.
  const body = `<circle cx="50" cy="50" r="43" fill="#f8d274"/><path d="M14 62a43 43 0 0 0 72 0 46 46 0 0 1-72 0Z" fill="#e8b150" stroke="none"/>`
  // The body goes before the face, since later shapes cover earlier ones. The stroke settings here
  // are the defaults that the parts above build on, so changing the width alters every line
  // without a width of its own.
  writeFileSync(
    `${to}${name}`,
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" fill="none" stroke="${ink}" stroke-width="3.400" stroke-linecap="round" stroke-linejoin="round"><title>${names[place]}</title>${body}${face}</svg>\n`,
  )
}
