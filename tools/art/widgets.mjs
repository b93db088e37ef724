// Draws the pictures of the desk widgets and makes the sound of the wooden fish: node tools/art/widgets.mjs
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'

const inClient = (/** @type {string} */ path) =>
  fileURLToPath(new URL(`../../client/${path}`, import.meta.url))
/**
 * An ES module has no `require` of its own, so one is made to find the package wherever it is
 * installed. `icons` maps a name to its SVG body, which `emoji` scales down from a grid of 32.
 */
const { icons } = JSON.parse(
  readFileSync(createRequire(import.meta.url).resolve('@iconify-json/fluent-emoji-flat/icons.json'), 'utf8'),
)

/** Sketches are 100 units wide. @param {string} sketch @param {number} width */
const drawn = (sketch, width, height = width) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 100 ${(100 * height) / width}" stroke-linecap="round" stroke-linejoin="round">${sketch}</svg>`,
    ),
  )

/** @param {string} path @param {string} colour */
const line = (path, colour, width = 1.5) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`
/** @param {string} path @param {string} colour */
const shape = (path, colour) => `<path d="${path}" fill="${colour}"/>`
/** @param {number} x @param {number} y @param {number} radius @param {string} colour */
const dot = (x, y, radius, colour) => `<circle cx="${x}" cy="${y}" r="${radius}" fill="${colour}"/>`
/** @param {string} name */
const emoji = (name, side = 100, x = 0, y = 0) =>
  `<g transform="translate(${x} ${y}) scale(${side / 32})">${icons[name].body}</g>`

const INK = '#5a3d2b'

/**
 * Later parts cover earlier ones, here and in the other sketches. The head follows the ears to
 * hide their lower edges, and the face follows the head.
 */
const cat = [
  shape('M24 84C14 54 42 36 64 38C88 40 96 62 90 76Q87 85 74 85Z', '#eeae6a'),
  line('M62 40q4 6 2 12M72 42q4 6 1 12M81 48q3 5 0 10', '#d68a45', 3),
  line('M88 72Q90 86 58 83', '#d68a45', 9),
  shape('M11 58L11 36L28 47ZM53 58L53 36L36 47Z', '#f3bd80'),
  shape('M14 52L14 42L22 48ZM50 52L50 42L42 48Z', '#e8938c'),
  '<ellipse cx="32" cy="64" rx="24" ry="19" fill="#f3bd80"/><ellipse cx="32" cy="72" rx="11" ry="8" fill="#fff3e0"/>',
  line('M27 47v5M32 46v7M37 47v5', '#d68a45', 2),
  line('M17 63q4 4 9 0M38 63q5 4 9 0M27 72q3 3 5-1q2 4 5 1', INK),
  dot(32, 69, 1.6, '#d9756d'),
  line('M16 83h7M39 83h7', '#fff3e0', 7),
].join('')

/** @param {number} x @param {number} y */
const fruit = (x, y) =>
  dot(x, y, 7, '#f5962f') +
  dot(x - 2.4, y - 0.5, 0.8, INK) +
  dot(x + 2.4, y - 0.5, 0.8, INK) +
  line(`M${x - 1.5} ${y + 2}q1.5 1.5 3 0`, INK, 0.7)
/**
 * The rim is drawn last: 7 wide around 77, it hides both the foot of the trunk and the upper edge
 * of the pot.
 */
const orange = [
  line('M50 76V48', '#86603f', 5),
  dot(31, 40, 19, '#55894f'),
  dot(69, 40, 19, '#55894f'),
  dot(50, 44, 17, '#55894f'),
  dot(50, 26, 22, '#6a9f5c'),
  fruit(29, 40),
  fruit(52, 21),
  fruit(70, 41),
  fruit(49, 47),
  shape('M34 78H66L62 98H38Z', '#c2714d'),
  line('M33 77H67', '#d68660', 7),
].join('')

/**
 * Twelve rows of twelve characters, each a square of 8 units. A dot stays transparent, and any
 * other letter needs an entry in `pixelColours`.
 */
const monsterRows = [
  '.y........y.',
  '.yy......yy.',
  '..gggggggg..',
  '.gggggggggg.',
  '.ggwkggwkgg.',
  'gggkkggkkggg',
  'ggpggggggpgg',
  'g.ggkwwkgg.g',
  '..gggkkggg..',
  '..gggggggg..',
  '..ggg..ggg..',
  '.ggg....ggg.',
]
/** @type {Record<string, string>} */
const pixelColours = { g: '#5fd3b0', y: '#f4d35e', w: '#ffffff', k: '#16302a', p: '#f59aa8' }
/**
 * Without `crispEdges` the smoothed borders would show as fine seams between squares of the same
 * colour. The grid starts at 2 and ends at 98, so the "y" at column 1 of row 0 begins at 10, 2.
 */
const monster = `<g shape-rendering="crispEdges">${monsterRows
  .flatMap((row, y) =>
    row
      .split('')
      .map((pixel, x) =>
        pixel === '.' ? '' : shape(`M${2 + x * 8} ${2 + y * 8}h8v8h-8z`, pixelColours[pixel] ?? ''),
      ),
  )
  .join('')}</g>`

/**
 * Fins and tail reach under the body, which is drawn over them so that no joint shows.
 */
const fish = [
  shape('M62 50Q80 20 98 24Q88 50 98 76Q80 80 62 50ZM28 32Q44 10 58 36ZM34 68Q44 88 54 66Z', '#f7b267'),
  '<ellipse cx="38" cy="50" rx="34" ry="24" fill="#f07f3c"/>',
  dot(20, 45, 6, '#fff'),
  dot(19, 45, 3, INK),
  line('M38 40q6 10 0 20M49 41q5 9 0 18M8 56q4 3 8 1', '#ffd9a8', 2),
].join('')

/**
 * At 480 × 320 the sketch is only about 66.7 units high. The palette ends at 27 + 38 = 65, just
 * inside.
 */
const paint = [
  '<rect x="8" y="5" width="70" height="52" rx="3" fill="#fffdf8"/>',
  line('M18 46a22 24 0 0 1 44 0', '#e8756a', 4),
  line('M23 46a17 19 0 0 1 34 0', '#f4c95e', 4),
  line('M28 46a12 14 0 0 1 24 0', '#6fb3c9', 4),
  dot(66, 15, 5, '#f4c95e'),
  emoji('artist-palette', 38, 59, 27),
].join('')

const corgi = [
  shape('M16 48L14 6L44 28ZM84 48L86 6L56 28Z', '#e69a4d'),
  shape('M21 36L20 17L35 29ZM79 36L80 17L65 29Z', '#f3c1b4'),
  '<ellipse cx="50" cy="57" rx="38" ry="33" fill="#e69a4d"/>',
  shape('M46 25H54L58 56Q78 62 76 80Q50 100 24 80Q22 62 42 56Z', '#fff6e8'),
  dot(34, 52, 3.5, INK),
  dot(66, 52, 3.5, INK),
  dot(50, 65, 4.5, INK),
  dot(50, 78, 4, '#e8857f'),
  line('M39 72q6 6 11 0q5 6 11 0', INK, 2),
].join('')

/**
 * At 288 × 228 there are about 79 units of height, and the cushion, drawn first to lie underneath,
 * ends at 77.
 */
const woodfish = [
  '<ellipse cx="48" cy="70" rx="38" ry="7" fill="#b5402f"/>',
  shape('M8 48C8 22 30 12 50 14C72 16 78 30 92 36Q98 50 86 56C76 72 8 78 8 48Z', '#a96a3a'),
  line('M9 50Q32 44 52 50', '#4a2a16', 4),
  dot(54, 49, 5, '#4a2a16'),
  line('M24 30q10-9 24-8M66 32q6 8 3 18M75 36q4 6 2 13', '#cf9660', 2.5),
].join('')

/** @type {[name: string, sketch: string, width: number, height?: number][]} */
const stills = [
  ['cat', cat, 512],
  ['orange', orange, 512],
  ['monster', monster, 512],
  ['fish', fish, 480],
  ['paint', paint, 480, 320],
  ['corgi', corgi, 640],
  ['woodfish', woodfish, 288, 228],
]
// Where a height is left out it arrives as `undefined`, so `drawn` falls back to its default and
// makes a square.
for (const [name, sketch, width, height] of stills) {
  // `palette` stores the picture with a limited set of colours to keep the file small. Nothing
  // fills the background, so it stays transparent.
  await drawn(sketch, width, height)
    .png({ palette: true })
    .toFile(inClient(`public/widgets/${name}.png`))
}

/**
 * Four colours for eight cabins: cabins opposite each other match, and that is what lets the loop
 * end after half a turn.
 */
const cabinColours = ['#f08a7e', '#f4d35e', '#7fd1b9', '#8fb8f0']

/** The colours repeat after half a turn, so that is the whole loop. @param {number} share of the loop */
function wheel(share) {
  const cabins = [...cabinColours, ...cabinColours].map((colour, index) => {
    // The cabins are an eighth of a turn apart. At a share of 1 cabin 0 would be at half a turn,
    // exactly where cabin 4 of the same colour started.
    const angle = (index / 4 + share) * Math.PI
    // The centre 50, 44 and the radius 33 are repeated in the rim, the hub and the legs below and
    // must agree with them. As y grows downwards, the wheel turns clockwise.
    const [x, y] = [50 + 33 * Math.cos(angle), 44 + 33 * Math.sin(angle)]
    // Neighbours take turns, and the lights swap eight times a loop, every 6 frames. Eight is even
    // and so is the step from a cabin to its opposite, so the lights also match where the loop
    // starts again.
    const isLit = (index + Math.floor(share * 8)) % 2 === 0
    // Only the positions turn. The cabins are drawn upright around them, as hanging ones would be.
    return [
      line(`M50 44L${x} ${y}`, '#aab3d6', 0.8),
      `<rect x="${x - 4.5}" y="${y + 1}" width="9" height="8" rx="3" fill="${colour}"/>`,
      line(`M${x - 2} ${y + 4}h4`, '#27304f', 2),
      dot(x, y, 1.4, isLit ? '#fff3b0' : '#aab3d6'),
    ].join('')
  })
  // The cabins come after the rim and the hub comes last, to cover the point where the spokes
  // meet.
  return [
    shape('M0 0h100v100H0z', '#27304f'),
    dot(10, 12, 0.7, '#fff'),
    dot(90, 10, 1, '#fff'),
    dot(93, 70, 0.7, '#fff'),
    dot(7, 78, 0.7, '#fff'),
    line('M34 94L50 44L66 94M26 94H74', '#e9e2d2', 2.2),
    '<circle cx="50" cy="44" r="33" fill="none" stroke="#e9e2d2" stroke-width="1.3"/>',
    ...cabins,
    dot(50, 44, 3.5, '#f4d35e'),
  ].join('')
}
/**
 * At 120 milliseconds each, 48 frames make a loop of 5.76 seconds.
 */
const FRAMES = 48
/**
 * The frames are rendered side by side, but `Promise.all` returns them in the order of the list,
 * so the wheel turns evenly.
 */
const frames = await Promise.all(
  Array.from({ length: FRAMES }, (_, frame) =>
    drawn(wheel(frame / FRAMES), 320)
      .png()
      .toBuffer(),
  ),
)
// `join` turns the separate pictures into the pages of one animation, and `loop: 0` repeats it
// endlessly. Few colours without dithering suit the flat areas and keep the file small.
await sharp(frames, { join: { animated: true } })
  .gif({ delay: frames.map(() => 120), loop: 0, colours: 32, dither: 0 })
  .toFile(inClient('public/widgets/wheel.gif'))

/**
 * At 360 × 240 the sketch is about 66.7 units high, so a sky of 67 fills it all. It has to,
 * because a JPEG can't be transparent.
 */
const meadow =
  shape('M0 0h100v67H0z', '#bfe0ea') +
  shape('M0 48Q30 36 60 48T100 44V67H0Z', '#8fbf75') +
  emoji('sun-with-face', 26, 70, 3) +
  emoji('rainbow', 30, 2, 2) +
  emoji('tulip', 26, 4, 37) +
  emoji('rabbit', 34, 40, 28)
await drawn(meadow, 360, 240).jpeg({ quality: 78 }).toFile(inClient('home/widgets/puzzle-cover.jpg'))

// A hollow knock: a few partials that die away quickly, as [hertz, loudness, decay in seconds]
const RATE = 22_050
/** @type {[number, number, number][]} */
const partials = [
  [560, 0.55, 0.045],
  [905, 0.22, 0.025],
  [1730, 0.12, 0.01],
  [3100, 0.08, 0.004],
]
/**
 * 0.3 seconds are 6615 samples. The loudnesses add up to 0.97, so the peak stays under 31,040 and
 * can't wrap around in 16 bits. By the end even the slowest partial is down to about 0.1%, so the
 * cut isn't heard.
 */
const samples = Int16Array.from({ length: RATE * 0.3 }, (_, index) => {
  const time = index / RATE
  return (
    32_000 *
    partials.reduce(
      (sum, [hertz, loudness, decay]) =>
        sum + loudness * Math.sin(2 * Math.PI * hertz * time) * Math.exp(-time / decay),
      0,
    )
  )
})
/**
 * The header of a WAV file with plain samples takes 44 bytes. Its numbers are written low byte
 * first.
 */
const header = Buffer.alloc(44)
header.write('RIFF')
// Counts everything after these first 8 bytes: the other 36 of the header and 13,230 of sound, so
// 13,266.
header.writeUInt32LE(36 + samples.byteLength, 4)
header.write('WAVEfmt ', 8)
// The length of the format block, which is the 16 bytes from 20 to 35.
header.writeUInt32LE(16, 16)
header.writeUInt16LE(1, 20) // Uncompressed
header.writeUInt16LE(1, 22) // Mono
header.writeUInt32LE(RATE, 24)
// Bytes a second, at two bytes for each sample: 44,100.
header.writeUInt32LE(RATE * 2, 28)
// Bytes for one moment of sound, then the bits of one sample. Both follow from `Int16Array` and a
// single channel.
header.writeUInt16LE(2, 32)
header.writeUInt16LE(16, 34)
header.write('data', 36)
header.writeUInt32LE(samples.byteLength, 40)
// The bytes of the array are taken over as they lie in memory, so this counts on a machine that
// stores the low byte first, as WAV wants it.
writeFileSync(inClient('public/sounds/woodfish.wav'), Buffer.concat([header, Buffer.from(samples.buffer)]))
