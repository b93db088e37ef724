/** How a shape comes in when the icon is played. */
type Entrance = 'pop' | 'rise' | 'drop' | 'slide' | 'draw' | 'turn'

export interface Shape {
  /** Outline in a square of 28, made of M, L, C and Z alone. */
  d: string
  fill?: string
  /** Drawn as a round line of this width instead of being filled. */
  stroke?: string
  width?: number
  opacity?: number
  enter: Entrance
}

const PAPER = '#FFFFFF'

/** From the middle of a quarter circle to its handle. */
const ROUND = 0.5523

function rect(x: number, y: number, width: number, height: number, radius = 0): string {
  const [right, bottom, near] = [x + width, y + height, radius * (1 - ROUND)]
  return [
    `M ${x + radius} ${y} L ${right - radius} ${y}`,
    `C ${right - near} ${y} ${right} ${y + near} ${right} ${y + radius} L ${right} ${bottom - radius}`,
    `C ${right} ${bottom - near} ${right - near} ${bottom} ${right - radius} ${bottom} L ${x + radius} ${bottom}`,
    `C ${x + near} ${bottom} ${x} ${bottom - near} ${x} ${bottom - radius} L ${x} ${y + radius}`,
    `C ${x} ${y + near} ${x + near} ${y} ${x + radius} ${y} Z`,
  ].join(' ')
}

function oval(x: number, y: number, across: number, down = across): string {
  const [h, v] = [across * ROUND, down * ROUND]
  return [
    `M ${x} ${y - down} C ${x + h} ${y - down} ${x + across} ${y - v} ${x + across} ${y}`,
    `C ${x + across} ${y + v} ${x + h} ${y + down} ${x} ${y + down}`,
    `C ${x - h} ${y + down} ${x - across} ${y + v} ${x - across} ${y}`,
    `C ${x - across} ${y - v} ${x - h} ${y - down} ${x} ${y - down} Z`,
  ].join(' ')
}

const sheet = (d: string, enter: Entrance = 'rise'): Shape => ({ d, fill: PAPER, enter })
const mark = (d: string, fill: string, enter: Entrance = 'pop'): Shape => ({ d, fill, enter })
const line = (d: string, stroke: string, width = 1.8, enter: Entrance = 'draw'): Shape => ({
  d,
  stroke,
  width,
  enter,
})

/** White paper throws a short shadow in the deep tone of its tile, which keeps it apart from a pale one. */
const lifted = (tone: string, shapes: Shape[]): Shape[] =>
  shapes.flatMap((shape) => {
    if (shape.fill !== PAPER && shape.stroke !== PAPER) return shape
    const shadow = { ...shape, d: moved(shape.d, 1.1), opacity: 0.32 }
    return [shape.fill ? { ...shadow, fill: tone } : { ...shadow, stroke: tone }, shape]
  })

/** Every second number of an outline is a height. */
function moved(d: string, down: number): string {
  let isHeight = true
  return d.replace(/-?[\d.]+/g, (number) => {
    isHeight = !isHeight
    return isHeight ? String(Number(number) + down) : number
  })
}

const bubble =
  'M 7.5 4.5 L 20.5 4.5 C 23 4.5 25 6.5 25 9 L 25 15 C 25 17.5 23 19.5 20.5 19.5 L 13.5 19.5 L 8.6 23.6 C 8 24.1 7.2 23.7 7.2 22.9 L 7.2 19.5 C 4.9 19.3 3 17.4 3 15 L 3 9 C 3 6.5 5 4.5 7.5 4.5 Z'

const star = (x: number, y: number, size: number) =>
  `M ${Array.from({ length: 10 }, (_, i) => {
    const reach = i % 2 ? size * 0.48 : size
    const angle = (i * Math.PI) / 5
    return `${(x + reach * Math.sin(angle)).toFixed(2)} ${(y - reach * Math.cos(angle)).toFixed(2)}`
  }).join(' L ')} Z`

const CORAL = '#C0504B'
const VIOLET = '#7D3FB8'
const GREEN = '#1F7D63'
const BLUE = '#2C64A8'
const AMBER = '#A85D00'
const CLAY = '#9A4E1E'
const ROSE = '#AE3565'
const INK = '#2A2630'

/** The drawings of the launcher apps: white paper, one deep tone of the tile's own colour. */
export const iconShapes = {
  album: lifted(CORAL, [
    sheet(rect(3, 5, 22, 18, 4)),
    mark(oval(9, 10.6, 2), CORAL),
    mark(
      'M 5.6 19.4 L 10.4 14.6 C 10.9 14.1 11.6 14.1 12.1 14.6 L 14.4 16.9 L 17 13.6 C 17.5 13 18.3 13 18.8 13.6 L 22.4 18.2 C 23.1 19.1 22.5 20.4 21.4 20.4 L 6 20.4 C 5.4 20.4 5.2 19.8 5.6 19.4 Z',
      CORAL,
      'rise',
    ),
  ]),
  listen: lifted(VIOLET, [
    sheet(
      'M 10 6.9 C 10 6.2 10.5 5.6 11.2 5.5 L 21.4 3.6 C 22.3 3.4 23 4.1 23 4.9 L 23 8.4 L 10 10.8 Z',
      'drop',
    ),
    line('M 11.1 7 L 11.1 20', PAPER, 2.2),
    line('M 21.9 5.4 L 21.9 17.8', PAPER, 2.2),
    mark(oval(8.4, 20.6, 3.9, 3.3), VIOLET),
    sheet(oval(19.2, 18.4, 3.9, 3.3), 'pop'),
  ]),
  plaza: lifted(GREEN, [
    mark(oval(19, 9.2, 3.5), GREEN),
    mark(
      'M 15.5 14.6 C 16.5 14 17.7 13.7 19 13.7 C 22.6 13.7 25.2 16.3 25.2 19.9 C 25.2 20.8 24.5 21.5 23.6 21.5 L 19.6 21.5 C 19.9 18.9 18.3 16.2 15.5 14.6 Z',
      GREEN,
      'slide',
    ),
    sheet(oval(10.6, 9.4, 4.3), 'pop'),
    sheet(
      'M 2.8 21.4 C 2.8 17.6 6.3 15 10.6 15 C 14.9 15 18.4 17.6 18.4 21.4 C 18.4 22.5 17.6 23.3 16.5 23.3 L 4.7 23.3 C 3.6 23.3 2.8 22.5 2.8 21.4 Z',
    ),
  ]),
  proactive: lifted(BLUE, [
    sheet(bubble),
    mark(oval(9, 12, 1.6), BLUE),
    mark(oval(14, 12, 1.6), BLUE),
    mark(oval(19, 12, 1.6), BLUE),
  ]),
  pet: lifted(CORAL, [
    sheet(
      'M 14 13 C 17.4 13 21 16.6 21 20 C 21 22.4 19.2 23.6 17.2 23.2 C 15.1 22.8 12.9 22.8 10.8 23.2 C 8.8 23.6 7 22.4 7 20 C 7 16.6 10.6 13 14 13 Z',
    ),
    sheet(oval(5.6, 13, 2.2, 2.8), 'pop'),
    sheet(oval(10.6, 7.6, 2.4, 3.1), 'pop'),
    sheet(oval(17.4, 7.6, 2.4, 3.1), 'pop'),
    sheet(oval(22.4, 13, 2.2, 2.8), 'pop'),
  ]),
  wallet: lifted(AMBER, [
    mark('M 6 8.4 L 18.6 4.2 C 19.8 3.8 21 4.7 21 5.9 L 21 9 L 6 9 Z', AMBER, 'drop'),
    sheet(rect(3, 7.6, 22, 15.4, 4)),
    mark(
      'M 19.4 12.4 L 25 12.4 L 25 18.2 L 19.4 18.2 C 17.8 18.2 16.5 16.9 16.5 15.3 C 16.5 13.7 17.8 12.4 19.4 12.4 Z',
      AMBER,
      'slide',
    ),
    mark(oval(19.8, 15.3, 1.2), PAPER),
  ]),
  components: lifted(VIOLET, [
    sheet(rect(3.6, 3.6, 9.4, 9.4, 2.8), 'pop'),
    sheet(rect(15, 3.6, 9.4, 9.4, 2.8), 'pop'),
    sheet(rect(3.6, 15, 9.4, 9.4, 2.8), 'pop'),
    mark(rect(15, 15, 9.4, 9.4, 2.8), VIOLET, 'turn'),
  ]),
  memory: lifted(BLUE, [
    line('M 5.4 19.6 L 11 10 L 17 16.4 L 22.8 7', PAPER, 2),
    sheet(oval(5.4, 19.8, 2.9), 'pop'),
    sheet(oval(11, 9.8, 2.9), 'pop'),
    sheet(oval(17, 16.6, 2.9), 'pop'),
    sheet(oval(22.8, 6.8, 3.2), 'pop'),
    mark(oval(5.4, 19.8, 1.3), BLUE),
    mark(oval(11, 9.8, 1.3), BLUE),
    mark(oval(17, 16.6, 1.3), BLUE),
  ]),
  hangar: lifted(BLUE, [
    sheet('M 3 23 L 3 14 C 3 8 8 4.4 14 4.4 C 20 4.4 25 8 25 14 L 25 23 Z'),
    mark('M 7 23 L 7 16 C 7 12.4 10 10.4 14 10.4 C 18 10.4 21 12.4 21 16 L 21 23 Z', BLUE, 'rise'),
  ]),
  moments: lifted(GREEN, [
    line('M 5.4 8 L 22.6 8', PAPER, 3.6),
    line('M 5.4 14.2 L 22.6 14.2', PAPER, 3.6),
    line('M 5.4 20.4 L 14.4 20.4', PAPER, 3.6),
  ]),
  life: lifted(CLAY, [
    sheet(oval(14, 14, 10.8), 'pop'),
    mark(oval(10.2, 12, 1.5, 1.8), CLAY),
    mark(oval(17.8, 12, 1.5, 1.8), CLAY),
    line('M 9.6 17 C 11.6 19.8 16.4 19.8 18.4 17', CLAY, 1.9),
  ]),
  diary_letters: lifted(ROSE, [
    sheet(rect(3, 6, 22, 16.4, 3.4)),
    line('M 4.6 8.4 L 12.6 14.6 C 13.4 15.2 14.6 15.2 15.4 14.6 L 23.4 8.4', ROSE, 1.8),
  ]),
  diary: lifted(BLUE, [
    sheet(rect(5, 3.6, 18.6, 20.8, 3.2)),
    mark(
      'M 8.2 3.6 L 10 3.6 L 10 24.4 L 8.2 24.4 C 6.4 24.4 5 23 5 21.2 L 5 6.8 C 5 5 6.4 3.6 8.2 3.6 Z',
      BLUE,
      'slide',
    ),
    line('M 13.2 9.4 L 20 9.4', BLUE, 1.7),
    line('M 13.2 13.6 L 20 13.6', BLUE, 1.7),
    line('M 13.2 17.8 L 17.4 17.8', BLUE, 1.7),
  ]),
  badges: lifted(AMBER, [
    mark('M 8.4 15.6 L 6 24.4 L 10.6 22.6 L 13.4 25.4 L 15 17 Z', AMBER, 'drop'),
    mark('M 19.6 15.6 L 22 24.4 L 17.4 22.6 L 14.6 25.4 L 13 17 Z', AMBER, 'drop'),
    sheet(oval(14, 11.4, 8.6), 'turn'),
    mark(star(14, 11.5, 5), AMBER, 'turn'),
  ]),
  gamecenter: lifted(VIOLET, [
    sheet(
      'M 8.6 7 L 19.4 7 C 23 7 25 9.6 25.6 13.4 L 26.2 18 C 26.6 21.2 22.8 22.6 20.8 20.2 L 19 18 L 9 18 L 7.2 20.2 C 5.2 22.6 1.4 21.2 1.8 18 L 2.4 13.4 C 3 9.6 5 7 8.6 7 Z',
    ),
    line('M 9.4 9.8 L 9.4 15', VIOLET, 1.9),
    line('M 6.8 12.4 L 12 12.4', VIOLET, 1.9),
    mark(oval(17.2, 13.8, 1.4), VIOLET),
    mark(oval(20.6, 11, 1.4), VIOLET),
  ]),
  blackjack: [
    mark(
      'M 14 3.4 C 15.6 7.4 23.6 10.8 23.6 16 C 23.6 18.8 21.6 20.6 19.2 20.6 C 17.4 20.6 16 19.8 15 18.4 C 15.1 21 16 23 18 24.6 L 10 24.6 C 12 23 12.9 21 13 18.4 C 12 19.8 10.6 20.6 8.8 20.6 C 6.4 20.6 4.4 18.8 4.4 16 C 4.4 10.8 12.4 7.4 14 3.4 Z',
      INK,
    ),
  ],
  flip: [
    mark(rect(5, 2.6, 18, 22.8, 3.6), INK, 'rise'),
    sheet(rect(6.3, 3.9, 15.4, 20.2, 2.4)),
    mark(oval(10.6, 9, 2.2), '#E0524F'),
    mark(oval(17.4, 9, 2.2), '#3D7BD6'),
    mark(star(14, 17.2, 4.2), '#F2B632', 'turn'),
  ],
  chataccess: lifted(GREEN, [
    sheet(bubble),
    line('M 8.4 10 L 19.6 10', GREEN, 1.9),
    line('M 8.4 14.2 L 15.4 14.2', GREEN, 1.9),
  ]),
  chatimport: [
    line(
      'M 4.4 16 L 4.4 20 C 4.4 21.9 5.9 23.4 7.8 23.4 L 20.2 23.4 C 22.1 23.4 23.6 21.9 23.6 20 L 23.6 16',
      'var(--import-tile-fg, #1A201B)',
      2.2,
    ),
    line('M 14 4.4 L 14 16.4', 'var(--import-tile-fg, #1A201B)', 2.2),
    line('M 9 11.8 L 14 16.8 L 19 11.8', 'var(--import-tile-fg, #1A201B)', 2.2),
  ],
  story: lifted(AMBER, [
    sheet('M 14 7 C 11.4 5 7.4 4.6 3 5.4 L 3 21.4 C 7.4 20.6 11.4 21 14 23 Z', 'slide'),
    sheet('M 14 7 C 16.6 5 20.6 4.6 25 5.4 L 25 21.4 C 20.6 20.6 16.6 21 14 23 Z', 'slide'),
    line('M 14 8 L 14 22', AMBER, 1.4),
  ]),
} satisfies Record<string, Shape[]>

export const appShapes = (appKey: string): Shape[] =>
  Object.hasOwn(iconShapes, appKey) ? iconShapes[appKey as keyof typeof iconShapes] : []
