// Our own additions to the portrait set, on its 980 × 980 grid: clothes for the shoulders and a background.

export const INK = '#2e2624'

/** The part of the grid that a portrait shows. */
export const FRAME = { x: -90, y: -10, side: 1160 }

const CREAM = '#f7f2e7'
/**
 * Shared by all outlined shapes, so clothes have one stroke width and ink.
 */
const line = `stroke="${INK}" stroke-width="10" stroke-linejoin="round" stroke-linecap="round"`
const shape = (path: string, fill = 'none') => `<path d="${path}" fill="${fill}" ${line}/>`
/**
 * Lays the same path over itself in thin ink, which gives a darker tone of whatever colour comes
 * in.
 */
const shaded = (path: string, colour: string) =>
  `${shape(path, colour)}<path d="${path}" fill="${INK}" opacity=".14"/>`
const button = (x: number, y: number) => `<circle cx="${x}" cy="${y}" r="9" fill="${INK}"/>`

/** The neckline runs from the right side of the neck back to the left. */
const torso = (neckline: string, colour: string) =>
  shape(
    `M348 772C300 812 205 826 160 886S98 1060 88 1200H862C856 1060 848 940 800 880S660 806 604 770${neckline}Z`,
    colour,
  ) + shape('M236 1040q-8 70-2 160M738 1030q10 70 6 170')

/**
 * Both necklines continue the torso's path from 604,770. This one curves back to its start at
 * 348,772; the pointed one stops at 508,884 and leaves the second edge of the V to the closing Z.
 */
const ROUND = 'C606 880 400 892 348 772'
const POINTED = 'L508 884'
/**
 * Two flaps that meet at 508,880, just above the tip of the pointed neckline.
 */
const collar = (colour: string) =>
  shape('M352 752Q410 836 508 880L436 942Q350 884 322 796Z', colour) +
  shape('M600 756Q574 832 508 880L574 934Q628 870 632 792Z', colour)

/**
 * Each entry returns markup in painting order: what comes later covers what came before, so the
 * torso has to be first.
 */
export const outfits = {
  sweater: (colour: string) =>
    torso(ROUND, colour) +
    shaded('M348 772C400 892 606 880 604 770L640 792C636 932 376 946 314 796Z', colour),
  // The front seam starts at the tip of the neckline and runs 316 down, to the torso's hem at
  // 1200.
  shirt: (colour: string) =>
    torso(POINTED, colour) +
    shape('M508 884q10 150 6 316') +
    collar(CREAM) +
    button(546, 1010) +
    button(548, 1100),
  // The cream torso is the shirt beneath, seen between the two front panels. The panels cover the
  // torso's sleeve lines, so similar ones are drawn again at the end.
  jacket: (colour: string) =>
    torso(ROUND, CREAM) +
    shape('M348 772C300 812 205 826 160 886S98 1060 88 1200H440C440 1020 380 900 348 772Z', colour) +
    shape('M604 770C660 806 752 820 800 880S856 1060 862 1200H590C590 1020 612 900 604 770Z', colour) +
    shaded('M350 760L290 812L296 920L346 918L334 968L432 1090C420 980 380 890 350 760Z', colour) +
    shaded('M602 758L662 804L676 906L638 910L656 958L594 1080C598 980 612 890 602 758Z', colour) +
    shape('M226 1040q-8 70-2 160M748 1030q10 70 6 170'),
  // The band begins above the round neckline and covers its edge.
  turtleneck: (colour: string) =>
    torso(ROUND, colour) + shaded('M352 738Q470 806 602 768L620 846Q480 922 326 818Z', colour),
  hoodie: (colour: string) =>
    torso(POINTED, colour) +
    shaded(
      'M356 730C300 730 250 780 262 832S420 950 512 934C600 936 690 860 684 808S636 756 600 760Q590 836 508 872Q390 836 356 730Z',
      colour,
    ) +
    `<path d="M452 950q-10 60-4 126M566 946q12 56 8 112" stroke="${CREAM}" stroke-width="13" stroke-linecap="round"/>`,
  // The bib overlaps the ends of the straps, and the buttons sit on it where the straps end.
  apron: (colour: string) =>
    torso(ROUND, CREAM) +
    shape('M272 818L322 796L386 1000H332ZM640 792L688 814L680 1000H628Z', colour) +
    shape('M322 984Q500 1004 690 980L712 1200H304Z', colour) +
    button(362, 1028) +
    button(654, 1026),
  /** The lapel from the wearer's left lies on top. */
  robe: (colour: string) =>
    torso('L500 940', colour) +
    shape('M350 750Q400 850 512 916L468 976Q350 900 312 796Z', CREAM) +
    shape('M602 750Q570 850 452 944Q330 1044 262 1200H356Q414 1086 520 1004Q630 916 646 800Z', CREAM),
}

/** Where the small shapes of a pattern lie, clear of the face: x, y and scale. */
const spots = [
  [40, 150, 1],
  [905, 110, 0.8],
  [965, 380, 1.1],
  [-10, 450, 0.7],
  [70, 700, 1],
  [905, 690, 0.75],
  [190, 50, 0.55],
  [1010, 860, 0.6],
]
/**
 * Paths are drawn around 0,0 and scaled before they are moved, so a spot stays the centre at any
 * scale. The raindrop's tip at y -38 lands at 110 - 0.8 × 38 = 79.6 on the second spot.
 */
const scattered = (path: string) =>
  spots
    .map(([x, y, scale]) => `<path transform="translate(${x} ${y}) scale(${scale})" d="${path}"/>`)
    .join('')

/**
 * The shapes carry no fill and take the one of the group around them. looksOf picks by position
 * among the keys, so adding or reordering entries changes the portraits of existing seeds; the
 * same goes for the backgrounds.
 */
export const patterns = {
  plain: '',
  rain: scattered('M0-38C12-16 22-2 22 12a22 22 0 0 1-44 0C-22-2-12-16 0-38Z'),
  sparkles: scattered('M0-40Q5-5 40 0Q5 5 0 40Q-5 5-40 0Q-5-5 0-40Z'),
  leaves: scattered('M-38 34Q-34-34 40-36Q34 34-38 34Z'),
  waves: scattered('M-60 0q15-24 30-6t30 0t30 0t30 0v12q-15 18-30 0t-30 0t-30 0t-30 6Z'),
}

/** Background colours: the paper, and the disc behind the head. */
export const backgrounds = {
  mist: ['#b9ccd6', '#dde8ea'],
  sage: ['#bccdb4', '#e0e8d5'],
  apricot: ['#f0c596', '#fae6c6'],
  rose: ['#e9bdb6', '#f8e0d8'],
  lilac: ['#c9bfdb', '#e7e0ee'],
  sand: ['#dbcba8', '#f1e8d0'],
  lagoon: ['#a5cfc8', '#d7ebe2'],
  butter: ['#ecd792', '#f9efc9'],
} as const

/**
 * The paper fills the frame exactly, and the disc is centred on its width: -90 + 1160 / 2 = 490.
 * The pattern has the disc's colour, so it shows only where it lies on the paper.
 */
export function drawBackground(background: keyof typeof backgrounds, pattern: keyof typeof patterns): string {
  const [paper, disc] = backgrounds[background]
  return `<rect x="${FRAME.x}" y="${FRAME.y}" width="${FRAME.side}" height="${FRAME.side}" fill="${paper}"/><g fill="${disc}"><circle cx="490" cy="500" r="410"/>${patterns[pattern]}</g>`
}
