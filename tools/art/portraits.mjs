// Draws the portraits of the first characters into service/seeds/portraits: node tools/art/portraits.mjs
// They are kept as files because an account is seeded in one synchronous transaction.
import { fileURLToPath } from 'node:url'
import sharp from 'sharp'
import { runnerImport } from 'vite'

const path = (/** @type {string} */ relative) => fileURLToPath(new URL(relative, import.meta.url))

/** Wide enough for the home card on a dense screen. */
const SIZE = 1024

/** @type {Record<string, import('../../service/portraits/looks.ts').Looks>} */
const cast = {
  lingyu: {
    head: 2,
    hair: 23,
    eyes: 11,
    eyebrows: 7,
    nose: 2,
    mouth: 1,
    glasses: 0,
    earrings: false,
    freckles: false,
    hairColour: '#30354a',
    skinColour: '#fde7d6',
    outfit: 'shirt',
    outfitColour: '#44608a',
    background: 'mist',
    pattern: 'rain',
  },
  xiaoman: {
    head: 2,
    hair: 42,
    eyes: 21,
    eyebrows: 5,
    nose: 6,
    mouth: 1,
    glasses: 0,
    earrings: false,
    freckles: true,
    hairColour: '#8d5837',
    skinColour: '#fde3cf',
    outfit: 'apron',
    outfitColour: '#c9694a',
    background: 'butter',
    pattern: 'sparkles',
  },
  guyan: {
    head: 3,
    hair: 12,
    eyes: 4,
    eyebrows: 12,
    nose: 5,
    mouth: 2,
    glasses: 1,
    earrings: false,
    freckles: false,
    hairColour: '#332e33',
    skinColour: '#fbe0c9',
    outfit: 'turtleneck',
    outfitColour: '#4c6357',
    background: 'sand',
    pattern: 'leaves',
  },
  azhou: {
    head: 3,
    hair: 20,
    eyes: 2,
    eyebrows: 7,
    nose: 4,
    mouth: 1,
    glasses: 0,
    earrings: false,
    freckles: false,
    hairColour: '#54392d',
    skinColour: '#f3cfae',
    outfit: 'hoodie',
    outfitColour: '#dba04a',
    background: 'lagoon',
    pattern: 'waves',
  },
}

/** An agent's portrait travels inside its record, so it is no larger than a cropped avatar. */
const AGENT_SIZE = 400

/** @type {typeof cast} */
const agents = {
  suwan: {
    head: 2,
    hair: 35,
    eyes: 23,
    eyebrows: 9,
    nose: 4,
    mouth: 2,
    glasses: 0,
    earrings: true,
    freckles: false,
    hairColour: '#4a2f33',
    skinColour: '#fde7d6',
    outfit: 'jacket',
    outfitColour: '#7f5a72',
    background: 'rose',
    pattern: 'plain',
  },
  chengyuan: {
    head: 3,
    hair: 4,
    eyes: 12,
    eyebrows: 7,
    nose: 4,
    mouth: 1,
    glasses: 0,
    earrings: false,
    freckles: false,
    hairColour: '#35394a',
    skinColour: '#fbe0c9',
    outfit: 'sweater',
    outfitColour: '#4d6a92',
    background: 'lilac',
    pattern: 'sparkles',
  },
}

/** @type {{ module: typeof import('../../service/portraits/portrait.ts') }} */
const { module } = await runnerImport(path('../../service/portraits/portrait.ts'))
for (const [name, looks] of Object.entries({ ...cast, ...agents })) {
  const svg = Buffer.from(module.portraitSvg({ seed: name, looks }, name in agents ? AGENT_SIZE : SIZE))
  await sharp(svg)
    .webp({ quality: 92, smartSubsample: true })
    .toFile(path(`../../service/seeds/portraits/${name}.webp`))
}
