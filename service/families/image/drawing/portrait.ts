/*
 * Turns a character and a description into the bytes of a small square PNG. The words are first
 * boiled down to a few looks, these become a list of coloured shapes in a drawing 100 units wide,
 * and that list is painted and encoded. One seeded random source runs through both steps and fills
 * in what the words leave open. The number and order of its draws are therefore part of the
 * result: an added, dropped or moved draw changes the later choices of existing portraits.
 */
import { seededRandom } from '../../../random.ts'
import type { Character } from '../../../writer/scene.ts'
import { type Colour, ink, type Layer, paint } from './paint.ts'
import { pngOf } from './png.ts'
import { box, circle, ellipse, joined, type Shape, stroke, within, without } from './shapes.ts'

const SIZE = 400

/**
 * Entries are picked by position, so adding, removing or reordering them, here and in the clothes
 * and skins, repaints characters whose seed hasn't changed.
 */
const papers: [paper: Colour, sun: Colour][] = [
  [
    [233, 225, 208],
    [221, 170, 130],
  ],
  [
    [218, 226, 214],
    [165, 188, 160],
  ],
  [
    [220, 226, 230],
    [158, 182, 198],
  ],
  [
    [237, 221, 214],
    [222, 164, 152],
  ],
  [
    [236, 226, 200],
    [224, 186, 110],
  ],
  [
    [226, 220, 230],
    [178, 164, 196],
  ],
]
const clothes: Colour[] = [
  [92, 116, 100],
  [176, 98, 74],
  [84, 104, 130],
  [198, 152, 84],
  [122, 92, 112],
  [232, 226, 214],
]
const skins: Colour[] = [
  [246, 220, 196],
  [238, 204, 176],
  [222, 182, 150],
]
/**
 * The first match wins, so order matters: 灰棕色头发 matches both the grey and the brown entry and
 * comes out grey.
 */
const hairColours: [words: RegExp, colour: Colour][] = [
  [/银|白发|灰/, [176, 176, 174]],
  [/金|黄/, [206, 164, 92]],
  [/红|橘|橙/, [168, 82, 54]],
  [/粉/, [214, 146, 152]],
  [/蓝/, [74, 98, 140]],
  [/紫/, [112, 84, 134]],
  [/绿/, [80, 118, 92]],
  [/棕|褐|栗|咖啡/, [112, 78, 56]],
  [/黑/, [50, 46, 46]],
]

interface Looks {
  isMan: boolean
  hair: Colour
  style: 'long' | 'bob' | 'bun' | 'short' | 'curly'
  glasses: boolean
  beard: boolean
  smile: boolean
}

/** What the words say about the face; the rest is the character's own and stays the same. */
function looksOf(words: string, gender: string, random: () => number): Looks {
  // A male word decides at once, even against the given gender. The gender 男 counts only when the
  // words contain no female one.
  const isMan = /男|先生|叔|哥|爷/.test(words) || (!/女|她|小姐|姐/.test(words) && gender === '男')
  // Takes at most six characters before the first hair word and stops at punctuation, so other
  // colours don't leak in: 红裙子，黑色长发 yields 黑色长发 and black hair, not red.
  const hairWords = /[^，。,.；;\s]{0,6}(头发|发|毛)/.exec(words)?.[0] ?? ''
  const hair = hairColours.find(([known]) => known.test(hairWords))?.[1]
  // Drawn even when the words settle the style, so that the style takes one draw either way.
  const own = random()
  // Earlier tests win: 短卷发 is curly, not short. Without a style word, men are short in 70% of
  // cases and else curly; the others are long, bob or bun at 40, 30 and 30%.
  const style = /卷/.test(words)
    ? 'curly'
    : /丸子|盘发|发髻|马尾/.test(words)
      ? 'bun'
      : /短发|寸头|板寸/.test(words)
        ? isMan
          ? 'short'
          : 'bob'
        : /长发|及腰|披肩/.test(words)
          ? 'long'
          : isMan
            ? own < 0.7
              ? 'short'
              : 'curly'
            : own < 0.4
              ? 'long'
              : own < 0.7
                ? 'bob'
                : 'bun'
  return {
    isMan,
    hair: hair ?? (random() < 0.7 ? [56, 50, 48] : [112, 78, 56]),
    style,
    glasses: /眼镜/.test(words),
    beard: isMan && /胡/.test(words),
    smile: !/冷|严肃|高冷|忧郁|冷淡/.test(words),
  }
}

/**
 * A share of 0 gives the first colour and 1 the second. With 0.28, a red of 246 mixed with 190
 * becomes 246 × 0.72 + 190 × 0.28 = 230.32; nothing is rounded here.
 */
const mixed = (one: Colour, other: Colour, share: number): Colour =>
  [0, 1, 2].map((place) => (one[place] ?? 0) * (1 - share) + (other[place] ?? 0) * share) as unknown as Colour

/**
 * `side` is 1 or -1 and mirrors the parting. Styles without a `back` have no hair behind the head,
 * and layersOf then leaves that layer out.
 */
function hairShapes(style: Looks['style'], side: number): { back?: Shape; front: Shape } {
  const cap = ellipse(50, 41.5, 20.6, 21.5)
  // The fringe falls from a parting on one side
  const opening = joined(ellipse(50 + side * 6, 59, 19, 20.5), ellipse(50 - side * 9, 55, 10, 10))
  const front = without(cap, opening)
  const aboveBrow = box(50, 18, 60, 62, 4)
  switch (style) {
    case 'long':
      return { back: joined(ellipse(50, 48, 23.5, 28), box(50, 70, 45, 42, 14)), front }
    case 'bob':
      return { back: joined(ellipse(50, 46, 23, 25), box(50, 57, 45, 22, 9)), front }
    case 'bun':
      return { back: joined(circle(50 + side * 5, 17, 8.5), ellipse(50, 42, 21.5, 22)), front }
    case 'curly': {
      // Eleven circles along the upper arc of the head; y grows downwards, so angles between π and
      // 2π lie above the centre. Place 5 has the angle 1.5π and sits at (50, 24) with radius 6.4 +
      // 2 × 0.7 = 7.8.
      const curls = Array.from({ length: 11 }, (_, place) => {
        const angle = Math.PI * (1.02 + (place / 10) * 0.96)
        return circle(50 + Math.cos(angle) * 18.5, 41 + Math.sin(angle) * 17, 6.4 + (place % 3) * 0.7)
      })
      return { front: joined(...curls, within(without(cap, ellipse(50, 57, 17, 20)), aboveBrow)) }
    }
    // Short hair. The three small circles belong to the hole and notch the fringe; the outer two
    // sit 64 × 0.03 = 1.92 lower. The box ends the hair at y = 48, so that it doesn't run down the
    // cheeks.
    default:
      return {
        front: within(
          joined(
            without(
              ellipse(50, 41, 19.2, 20),
              joined(
                ellipse(50 + side * 2, 57, 16.6, 17.6),
                ...[-8, 0, 8].map((x) => circle(50 + side * 2 + x, 40.2 + x * x * 0.03, 3.6)),
              ),
            ),
            ellipse(50 + side * 3.5, 27, 14.5, 7),
          ),
          box(50, 18, 60, 60, 4),
        ),
      }
  }
}

function layersOf(looks: Looks, random: () => number): Layer[] {
  // Needs random numbers below 1: exactly 1 would read past the end, and the cast would hide the
  // undefined.
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  const [paper, sun] = pick(papers)
  const skin = pick(skins)
  const cloth = pick(clothes)
  const side = random() < 0.5 ? 1 : -1
  const shade = mixed(skin, [190, 110, 84], 0.28)
  const { back, front } = hairShapes(looks.style, side)
  const face = joined(ellipse(50, 45.5, 16.6, 19), ellipse(50, 54.5, 12.6, 11.6))
  const width = looks.isMan ? 37 : 32
  const body = joined(ellipse(50, 98, width, 25), box(50, 100, width * 1.94, 30, 12))
  const neck = box(50, 68, looks.isMan ? 14.5 : 12, 20, 5)
  // The outer end of each brow lies 0.5 lower, which `x < 50` and `x > 50` decide: for the eye at
  // 43 it is the left end, at 57 the right. The highlight isn't mirrored, so both eyes catch the
  // light from the same side.
  const eye = (x: number): Layer[] => [
    { shape: ellipse(x, 48.4, 1.45, 2.1), colour: ink },
    { shape: circle(x + 0.5, 47.7, 0.5), colour: [255, 252, 244] },
    {
      shape: stroke(
        [
          [x - 3.1, 42.9 + (x < 50 ? 0.5 : 0)],
          [x, 41.6],
          [x + 3.1, 42.9 + (x > 50 ? 0.5 : 0)],
        ],
        looks.isMan ? 1.35 : 0.9,
      ),
      colour: mixed(looks.hair, ink, 0.5),
    },
  ]
  const frame = (x: number): Layer => ({
    shape: without(circle(x, 48.6, 5.6), circle(x, 48.6, 4.9)),
    colour: ink,
  })
  // The mouth's middle point only pulls the stroke, so the line sinks by half of this: 1 unit for
  // a smile, 0.15 without.
  const curve = looks.smile ? 2 : 0.3
  // Ordered from back to front, with a first shape that is inside everywhere and so fills the
  // ground. The fringe must follow face and brows to fall over them, and the glasses come last to
  // lie on top of the hair.
  return [
    { shape: () => -1, colour: paper },
    { shape: circle(50 + side * 9, 41, 34), colour: sun, strength: 0.62, soft: 0.8 },
    ...(back ? [{ shape: back, colour: mixed(looks.hair, [20, 16, 16], 0.18), line: 0.7 }] : []),
    { shape: body, colour: cloth, line: 0.7 },
    { shape: neck, colour: shade },
    { shape: ellipse(50, 73, looks.isMan ? 11.5 : 10, 6.2), colour: shade },
    {
      shape: stroke(
        [
          [looks.isMan ? 38.5 : 40, 73.5],
          [50, 85.5],
          [looks.isMan ? 61.5 : 60, 73.5],
        ],
        1.2,
      ),
      colour: mixed(cloth, ink, 0.5),
    },
    { shape: joined(circle(33.2, 49, 3.4), circle(66.8, 49, 3.4)), colour: skin, line: 0.6 },
    { shape: face, colour: skin, line: 0.65 },
    {
      shape: joined(ellipse(39.6, 54, 3.6, 2.4), ellipse(60.4, 54, 3.6, 2.4)),
      colour: [226, 128, 108],
      strength: 0.42,
      soft: 3,
    },
    ...(looks.beard
      ? [
          {
            shape: within(face, without(box(50, 64, 40, 18, 6), ellipse(50, 56.4, 8, 3.4))),
            colour: mixed(looks.hair, skin, 0.35),
            soft: 1,
          },
        ]
      : []),
    ...eye(43),
    ...eye(57),
    {
      shape: stroke(
        [
          [50, 50],
          [50 + side * 1.5, 53.2],
          [50 + side * 0.2, 53.9],
        ],
        0.7,
      ),
      colour: mixed(shade, ink, 0.25),
    },
    {
      shape: stroke(
        [
          [46.4, 58.2],
          [50, 58.2 + curve],
          [53.6, 58.2],
        ],
        1,
      ),
      colour: [164, 76, 64],
    },
    { shape: front, colour: looks.hair, line: 0.7 },
    {
      shape: within(
        stroke(
          [
            [50 - side * 13, 30],
            [50 - side * 4, 23.5],
            [50 + side * 8, 25],
          ],
          1.5,
        ),
        front,
      ),
      colour: mixed(looks.hair, [255, 240, 220], 0.3),
      strength: 0.75,
    },
    ...(looks.glasses
      ? [
          frame(43),
          frame(57),
          {
            shape: stroke(
              [
                [48, 48],
                [50, 47],
                [52, 48],
              ],
              0.8,
            ),
            colour: ink,
          },
        ]
      : []),
  ]
}

/** A small painted portrait after a description. The same character described in the same way looks the same. */
export function drawPortrait(
  { key, gender, persona }: Pick<Character, 'key' | 'gender' | 'persona'>,
  description: string,
): Buffer {
  // The persona isn't part of the seed, but it is searched for looks below, so editing its first
  // 200 characters can still change the picture.
  const random = seededRandom(`${key}/${description}`)
  // The description stands first, so its hair phrase is found before one in the persona.
  const looks = looksOf(`${description} ${persona.slice(0, 200)}`, gender, random)
  return pngOf(SIZE, paint(layersOf(looks, random), SIZE))
}
