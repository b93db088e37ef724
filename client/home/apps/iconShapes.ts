/** How a shape comes in when the icon is played. */
type Entrance = 'pop' | 'rise' | 'drop' | 'slide' | 'draw' | 'turn'

/**
 * One layer of an icon. Icons list their layers from back to front, so a later shape covers an
 * earlier one.
 */
export interface Shape {
  /** Outline in a square of 28, made of M, L, C and Z alone. */
  d: string
  /**
   * If this is set, the animation fills the outline and ignores stroke and width.
   */
  fill?: string
  /** Drawn as a round line of this width instead of being filled. */
  stroke?: string
  /**
   * The animation takes 1 when a stroke comes without a width.
   */
  width?: number
  /**
   * With 'draw' the stroke is traced from its start at full opacity; the other entrances fade in,
   * most of them while moving, growing or turning.
   */
  enter: Entrance
}

type Point = [x: number, y: number]

const PAPER = '#FFFFFF'
const INK = '#23221D'

/** The stroke width shared by all icons. */
const PEN = 1.3

/**
 * Writes coordinates as path text: at(0.5, 1.2345) gives "0.5 1.23". Going back through Number
 * drops trailing zeros. The spaces are needed, because the animation code splits the numbers at
 * them.
 */
const at = (...numbers: number[]) => numbers.map((number) => Number(number.toFixed(2))).join(' ')

/** A circle or oval as a hand draws it: not quite even. */
function round(x: number, y: number, across: number, down = across): string {
  // Two edges fall a little short and two reach a little far. For round(10, 10, 5) the left is 5.1
  // and the bottom 14.9, but the top is 4.85 and the right 15.15.
  const [left, top] = [x - across * 0.98, y - down * 1.03]
  const [right, bottom] = [x + across * 1.03, y + down * 0.98]
  // A handle of about 0.55 of the radius makes a cubic curve come close to a quarter circle. The
  // four curves run clockwise from the top and end where they began.
  const [h, v] = [across * 0.55, down * 0.55]
  return [
    `M ${at(x, top)} C ${at(x + h, top, right, y - v, right, y)}`,
    `C ${at(right, y + v, x + h, bottom, x, bottom)}`,
    `C ${at(x - h, bottom, left, y + v, left, y)}`,
    `C ${at(left, y - v, x - h, top, x, top)} Z`,
  ].join(' ')
}

/** Cut out with scissors: straight sides between softened corners. */
function cut(softness: number, ...corners: Point[]): string {
  // Each corner turns into a short curve, and the joining L draws the straight side to the next
  // one. The corners must therefore be given in order around the shape. The softness should stay
  // below half of the shortest side, or neighbouring curves overlap.
  const turns = corners.map(([x, y], place) => {
    // Walks from this corner toward another point by a distance, not by a fraction: from [0, 0]
    // toward [10, 0] with a reach of 2 the share is 0.2 and the result [2, 0]. Neighbouring
    // corners must differ, as a distance of zero yields NaN.
    const toward = ([otherX, otherY]: Point, reach: number): Point => {
      const share = reach / Math.hypot(otherX - x, otherY - y)
      return [x + (otherX - x) * share, y + (otherY - y) * share]
    }
    // Both lookups wrap around: at(-1) gives the first corner the last one as its neighbour, and
    // the remainder leads from the last back to the first. The defaults satisfy the type checker;
    // with at least one corner both lookups succeed.
    const [before = [x, y], after = [x, y]] = [corners.at(place - 1), corners[(place + 1) % corners.length]]
    // The handles sit closer to the corner than the ends of the curve do. With a softness of 2 the
    // curve begins 2 units before the corner, is pulled by handles 0.9 away from it and ends 2
    // units after it.
    const handles = [toward(before, softness * 0.45), toward(after, softness * 0.45)]
    return `${at(...toward(before, softness))} C ${at(...handles.flat(), ...toward(after, softness))}`
  })
  // A square from [0, 0] to [10, 10], listed clockwise with a softness of 2, begins "M 0 2 C 0 0.9
  // 0.9 0 2 0 L 8 0".
  return `M ${turns.join(' L ')} Z`
}

const star = (x: number, y: number, size: number) =>
  cut(
    0.3,
    ...Array.from({ length: 10 }, (_, place): Point => {
      // Even places are the tips and odd ones the notches between them: at size 5 they lie 5 and
      // 2.4 from the centre.
      const reach = place % 2 ? size * 0.48 : size
      // Ten steps of 36 degrees make the full turn. The extra 0.08 radians, under 5 degrees, tilt
      // the star clockwise. Place 0 is the upper tip, since the cosine is subtracted from y.
      const angle = (place * Math.PI) / 5 + 0.08
      return [x + reach * Math.sin(angle), y - reach * Math.cos(angle)]
    }),
  )

/**
 * A stroke, traced along its path when it comes in.
 */
const line = (d: string, stroke = INK, width = PEN): Shape => ({ d, stroke, width, enter: 'draw' })
/**
 * A filled area without an outline of its own.
 */
const spot = (d: string, fill = INK, enter: Entrance = 'pop'): Shape => ({ d, fill, enter })

/** The white fill is offset slightly from the outline, like a two-colour print. */
const lower = (d: string) => d.replace(/[\d.]+/g, (number) => at(Number(number) + 1))
/**
 * The paper comes first and so lies under the outline. The chosen entrance moves the paper alone,
 * while the line is traced. The shift by lower adds 1 to every number, turning "M 5 18.3" into "M
 * 6 19.3". It doesn't see minus signs, so coordinates must not be negative.
 */
const sheet = (d: string, enter: Entrance = 'rise') => [spot(lower(d), PAPER, enter), line(d)]
/**
 * For open paths, which have no area to fill: a white stroke takes the place of the paper.
 */
const wire = (d: string) => [line(lower(d), PAPER), line(d)]
/**
 * Solid ink on shifted paper, for small marks that need no outline.
 */
const stamp = (d: string) => [spot(lower(d), PAPER), spot(d)]

/** It has no colour around it and takes its ink from the theme. */
const bareLine = (d: string) => line(d, 'var(--import-tile-fg, #1A201B)', 1.7)

/** The drawings of the launcher apps: white paper and one ink, the colour is the tile's. */
export const iconShapes = {
  album: [
    ...wire('M 8.4 9 L 13.8 3.4 L 19.6 8.7'),
    ...sheet(cut(2, [2.8, 9], [24.4, 8.4], [24.8, 23.8], [2.6, 24.2])),
    line(
      'M 5.2 21 L 9.8 16 C 10.3 15.5 10.9 15.5 11.4 16 L 13.4 18.2 L 16.9 13.9 C 17.4 13.3 18.1 13.3 18.6 13.9 L 22.4 18.6',
    ),
    spot(round(8.8, 12.6, 1.3)),
  ],
  listen: [
    ...sheet(cut(0.8, [9.4, 6.4], [22.4, 3.2], [22.4, 8.2], [9.4, 11.4])),
    ...wire('M 9.4 6.6 L 9.4 20.6'),
    ...wire('M 22.4 3.6 L 22.4 17.8'),
    ...sheet(
      'M 5 18.3 C 7 17.7 9 18.4 9.5 19.9 C 10 21.4 8.8 23.2 6.8 23.9 C 4.8 24.5 2.8 23.8 2.3 22.3 C 1.8 20.8 3 19 5 18.3 Z',
      'pop',
    ),
    ...sheet(
      'M 18 15.5 C 20 14.9 22 15.6 22.5 17.1 C 23 18.6 21.8 20.4 19.8 21.1 C 17.8 21.7 15.8 21 15.3 19.5 C 14.8 18 16 16.2 18 15.5 Z',
      'pop',
    ),
  ],
  plaza: [
    ...sheet(round(18.8, 8.7, 3.2), 'pop'),
    ...sheet('M 13.6 23.2 C 13.4 17.8 15.2 14.9 18.9 14.9 C 22.8 14.9 25.2 18 25.2 23 Z'),
    ...sheet(round(9.4, 7, 4), 'pop'),
    ...sheet('M 2.2 23.6 C 2 17.2 5 13.9 9.4 13.9 C 13.9 13.9 16.8 17.4 16.7 23.4 Z'),
  ],
  proactive: [
    ...sheet(
      'M 13.6 3.6 C 20 3.4 24.6 7 24.6 12 C 24.6 17.2 19.8 20.4 14 20.4 C 12.4 20.4 11 20.2 9.7 19.8 C 8.4 21.7 6.4 23.2 3.8 23.8 C 5 22.2 5.5 20.4 5.4 18.2 C 3.4 16.6 2.3 14.6 2.3 12 C 2.3 7.2 7 3.8 13.6 3.6 Z',
    ),
    spot(round(8.8, 12.2, 1.2)),
    spot(round(13.6, 12, 1.2)),
    spot(round(18.4, 12.2, 1.2)),
  ],
  pet: [
    ...sheet(
      'M 13.6 13 C 16.8 13 20 16.6 20.2 19.6 C 20.4 22 18.6 23.2 16.6 22.8 C 14.6 22.4 12.6 22.4 10.6 22.8 C 8.6 23.2 6.8 22 7 19.6 C 7.2 16.6 10.4 13 13.6 13 Z',
    ),
    ...sheet(round(4.8, 13, 2, 2.6), 'pop'),
    ...sheet(round(10.2, 7.4, 2.2, 3), 'pop'),
    ...sheet(round(17, 7.2, 2.2, 3), 'pop'),
    ...sheet(round(22.4, 12.8, 2, 2.6), 'pop'),
  ],
  wallet: [
    ...sheet(cut(1.2, [6, 9.4], [18.4, 3], [21.6, 9.6], [7, 12]), 'drop'),
    ...sheet(cut(2.4, [2.6, 9.2], [24.4, 8.7], [24.6, 23.4], [2.9, 23.9])),
    line(
      'M 24.4 13.2 L 19.2 13.3 C 17.4 13.3 16.2 14.5 16.2 16.1 C 16.2 17.7 17.4 18.9 19.2 18.9 L 24.5 18.8',
    ),
    spot(round(19.9, 16.1, 1)),
  ],
  components: [
    ...sheet(cut(2, [2.8, 3.6], [11.8, 3.1], [12.2, 12.1], [3.1, 12.5]), 'pop'),
    ...sheet(cut(2, [17, 1.8], [25.2, 5.4], [21.6, 13.6], [13.5, 10]), 'turn'),
    ...sheet(cut(2, [2.9, 15.6], [11.9, 15.4], [12.2, 24.3], [3.1, 24.5]), 'pop'),
    ...sheet(cut(2, [15.2, 15.7], [24.3, 15.3], [24.5, 24.2], [15.4, 24.5]), 'pop'),
  ],
  memory: [
    ...wire('M 5 20.2 L 10.8 9.8 L 16.6 16.8 L 22.6 6.4'),
    ...sheet(round(5, 20.2, 2.7), 'pop'),
    ...sheet(round(10.8, 9.8, 2.7), 'pop'),
    ...sheet(round(16.6, 16.8, 2.7), 'pop'),
    ...stamp(round(22.4, 6.4, 3.2)),
  ],
  hangar: [
    ...sheet('M 2.8 23.6 L 3 14 C 3.2 7.8 7.8 4.2 13.8 4.2 C 19.8 4.2 24.4 8 24.5 14 L 24.7 23.4 Z'),
    line('M 8 23.4 L 8.2 16.4 C 8.3 12.8 10.6 10.8 13.8 10.8 C 17.2 10.8 19.4 12.8 19.5 16.4 L 19.6 23.2'),
  ],
  moments: [
    ...sheet(cut(2.2, [2.6, 3.8], [24.4, 3.4], [24.6, 8.7], [2.8, 9]), 'slide'),
    ...sheet(cut(2.2, [2.8, 11.3], [24.4, 11.1], [24.6, 16.3], [2.6, 16.5]), 'slide'),
    ...sheet(cut(2.2, [2.6, 18.9], [14.6, 18.6], [14.8, 23.9], [2.8, 24.1]), 'slide'),
    ...stamp(
      'M 21.1 24.6 C 19.3 23.4 17.6 22.2 17.7 20.4 C 17.8 18.5 20.2 18.1 21.1 19.9 C 22 18 24.4 18.4 24.5 20.3 C 24.6 22.1 22.9 23.4 21.1 24.6 Z',
    ),
  ],
  life: [
    ...sheet(round(13.5, 13.6, 10.4), 'pop'),
    line('M 3.6 11.4 C 8.4 11.2 12 9.2 13.8 5.8 C 15.4 8.6 18.8 10.6 23.6 10.8'),
    spot(round(9.6, 14.6, 1.1, 1.5)),
    spot(round(17.4, 14.5, 1.1, 1.5)),
    line('M 10 18.8 C 11.6 20.8 15.6 20.8 17.2 18.6'),
  ],
  diary_letters: [
    ...sheet(cut(1.8, [2.4, 7], [24.2, 5.4], [25, 21.2], [3.2, 22.8])),
    line('M 3.6 8 L 12.4 14.9 C 13.3 15.6 14.3 15.5 15.1 14.7 L 23.2 6.6'),
  ],
  diary: [
    ...sheet(cut(2, [5.8, 3.2], [22.9, 2.8], [23.2, 24], [6, 24.4])),
    line('M 3.4 8.2 L 8.2 8 M 3.4 13.8 L 8.2 13.6 M 3.4 19.4 L 8.2 19.2'),
    line('M 11.8 9 L 19 8.8 M 11.8 13.7 L 19 13.5 M 11.8 18.4 L 15.8 18.3'),
  ],
  badges: [
    ...sheet('M 8.6 15.4 L 6 24.6 L 10.2 22.9 L 12.8 25.6 L 14.2 18 Z', 'drop'),
    ...sheet('M 18.6 15.4 L 21.2 24.4 L 17 22.9 L 14.4 25.6 L 13 18 Z', 'drop'),
    ...sheet(round(13.6, 10.8, 8.3), 'turn'),
    spot(star(13.7, 10.9, 4.5), INK, 'turn'),
  ],
  gamecenter: [
    ...sheet(
      'M 8 6.8 C 11.6 6.4 15.6 6.4 19 6.7 C 22.4 7 24.2 9.2 24.7 12.6 L 25.4 17.4 C 25.8 20.8 22.2 22.2 20.2 19.8 L 18.4 17.7 L 8.6 17.8 L 6.8 20 C 4.8 22.4 1.2 21.2 1.5 17.8 L 2.2 12.8 C 2.8 9.4 4.6 7.2 8 6.8 Z',
    ),
    line('M 8.6 9.6 L 8.7 15 M 6 12.4 L 11.3 12.2'),
    spot(round(17, 13.8, 1.3)),
    spot(round(20.2, 10.8, 1.3)),
  ],
  blackjack: stamp(
    'M 13.6 2.6 C 15 7 23.3 10.4 23.3 15.8 C 23.3 18.6 21.4 20.4 18.9 20.4 C 17 20.4 15.5 19.5 14.5 17.9 C 14.6 20.8 15.8 23 18.4 24.6 L 8.8 24.6 C 11.4 23 12.6 20.8 12.7 17.9 C 11.7 19.5 10.2 20.4 8.3 20.4 C 5.8 20.4 3.9 18.6 3.9 15.8 C 3.9 10.4 12.2 7 13.6 2.6 Z',
  ),
  flip: [
    ...sheet(cut(2.4, [4.9, 2.7], [22, 2.2], [22.4, 24.6], [5.2, 25])),
    spot(round(10, 8.8, 2.3), '#C8503C'),
    spot(round(17.2, 8.6, 2.3), '#3C6EA8'),
    spot(star(13.7, 17.6, 4.6), '#E3A72F', 'turn'),
  ],
  chataccess: [
    ...sheet(
      'M 5.2 3.7 L 21.8 3.3 C 23.6 3.3 24.7 4.4 24.7 6.2 L 24.8 16.4 C 24.8 18.2 23.7 19.3 21.9 19.3 L 19.8 19.3 C 19.9 21.2 20.5 22.6 21.8 24 C 18.8 23.6 16.4 22 14.6 19.4 L 5.3 19.6 C 3.5 19.6 2.4 18.5 2.4 16.7 L 2.3 6.6 C 2.3 4.8 3.4 3.7 5.2 3.7 Z',
    ),
    line('M 7 9.2 L 20.2 8.9 M 7 14 L 15 13.8'),
  ],
  chatimport: [
    bareLine(
      'M 3.6 15.8 L 3.8 21.2 C 3.9 23 5 24.1 6.8 24.1 L 21.2 23.9 C 23 23.9 24.2 22.8 24.2 21 L 24.3 15.6',
    ),
    bareLine('M 13.9 3.2 L 14 17'),
    bareLine('M 8.6 12.1 L 14 17.4 L 19.2 11.9'),
  ],
  story: [
    ...sheet('M 13.6 7 C 10.8 5 6.8 4.6 2.6 5.4 L 2.8 21.8 C 7 20.8 10.8 21.2 13.8 23.2 Z', 'slide'),
    ...sheet('M 13.6 7 C 16.4 5 20.6 4.4 24.6 5.2 L 24.8 21.4 C 20.6 20.6 16.8 21.2 13.8 23.2 Z', 'slide'),
  ],
} satisfies Record<string, Shape[]>

/**
 * The own-property check keeps out inherited names: "constructor" would otherwise return a
 * function instead of a list. An unknown key gives an empty list, so callers can loop over the
 * result without a check.
 */
export const appShapes = (appKey: string): Shape[] =>
  Object.hasOwn(iconShapes, appKey) ? iconShapes[appKey as keyof typeof iconShapes] : []
