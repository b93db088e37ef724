import { create, drawingContext } from '../frame/page.ts'
import { type Brush, box, disc, glowing, sizedBrush, withStops } from './brush.ts'
import type { Look } from './looks.ts'

// All of these draw around the origin; `r` is the apple's radius.

const EMOJI_FONTS = '"Apple Color Emoji", "Noto Color Emoji", "Segoe UI Emoji", sans-serif'

const probe = Object.assign(drawingContext(create('canvas')), { font: `24px ${EMOJI_FONTS}` })
const hasEmoji = probe.measureText('🍎').width >= 12

function line(
  brush: Brush,
  colour: string,
  width: number,
  [x1, y1, x2, y2]: [number, number, number, number],
) {
  Object.assign(brush, { strokeStyle: colour, lineWidth: width, lineCap: 'round' })
  brush.stroke(new Path2D(`M${x1} ${y1}L${x2} ${y2}`))
}

function oval(brush: Brush, colour: string, x: number, y: number, width: number, height: number, turn = 0) {
  brush.fillStyle = colour
  brush.beginPath()
  brush.ellipse(x, y, width, height, turn, 0, 2 * Math.PI)
  brush.fill()
}

function sparkles(brush: Brush, from: number, to: number) {
  for (const x of [-Math.SQRT1_2, Math.SQRT1_2]) {
    for (const y of [-Math.SQRT1_2, Math.SQRT1_2]) {
      line(brush, 'rgba(255,220,225,.45)', 1.2, [x * from, y * from, x * to, y * to])
    }
  }
}

function drawnApple(brush: Brush, r: number) {
  oval(brush, 'rgba(0,0,0,.35)', 0, r, r * 0.8, r * 0.22)
  const shading = brush.createRadialGradient(-r * 0.3, -r * 0.35, 0, 0, 0, r * 1.1)
  disc(brush, withStops(shading, ['#ff8a93', '#f0384f', '#a3122b']), 0, 0, r)
  oval(brush, 'rgba(255,255,255,.6)', -r * 0.38, -r * 0.35, r * 0.16, r * 0.26, 0.6)
  oval(brush, 'rgba(90,0,20,.5)', 0, -r * 0.78, r * 0.26, r * 0.12)
  line(brush, '#7a4a24', r * 0.16, [0, -r * 0.8, r * 0.1, -r * 1.3])
  oval(brush, '#5fcf5a', r * 0.5, -r * 1.15, r * 0.42, r * 0.2, -0.5)
  line(brush, '#2f8a36', r * 0.05, [r * 0.2, -r, r * 0.8, -r * 1.3])
  sparkles(brush, r * 1.3, r * 1.92)
}

const painters: Record<Look['food'], (brush: Brush, r: number) => void> = {
  dot(brush, r) {
    disc(brush, '#dc3a44', 0, 0, r * 0.98)
    disc(brush, 'rgba(255,255,255,.62)', -r * 0.26, -r * 0.3, r * 0.25)
  },
  block(brush, r) {
    const border = Math.max(2, Math.round(r * 0.2))
    box(brush, '#0a0d19', -r - border, -r - border, 2 * (r + border))
    box(brush, '#e63946', -r, -r, 2 * r)
    box(brush, 'rgba(255,255,255,.34)', -r * 0.7, -r * 0.7, r * 0.55)
    box(brush, '#0a0d19', -r * 0.15, -r * 1.4, r * 0.3, r * 0.7)
    box(brush, '#7bd83a', r * 0.15, -r * 1.5, r * 0.7, r * 0.4)
  },
  emoji(brush, r) {
    const halo = [0.58, 0.17, 0].map((opacity) => `rgba(255,86,110,${opacity})`)
    disc(brush, withStops(brush.createRadialGradient(0, 0, r * 0.5, 0, 0, r * 3.4), halo, 0.4), 0, 0, r * 3.4)
    if (!hasEmoji) return drawnApple(brush, r)
    Object.assign(brush, {
      font: `${r * 2.55}px ${EMOJI_FONTS}`,
      textAlign: 'center',
      textBaseline: 'middle',
      fillStyle: '#f0384f',
    })
    glowing(brush, 'rgba(255,86,110,.9)', r * 0.55, () => brush.fillText('🍎', 0, 0))
    sparkles(brush, r * 1.4, r * 1.75)
  },
}

/** Drawn once for a skin and a cell side: halo and glow cost too much to draw in every frame. */
export function foodPicture(style: Look['food'], cell: number) {
  const canvas = create('canvas')
  const side = Math.round(cell * 3.8)
  const brush = sizedBrush(canvas, side, side)
  brush.translate(side / 2, side / 2)
  painters[style](brush, cell * 0.44)
  return { canvas, side }
}
