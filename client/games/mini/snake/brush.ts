import { drawingContext } from '../frame/page.ts'

export type Brush = CanvasRenderingContext2D

/** Sizes and clears a canvas. Its brush then draws in CSS pixels. */
export function sizedBrush(canvas: HTMLCanvasElement, width: number, height: number): Brush {
  const ratio = Math.min(devicePixelRatio, 2.5)
  canvas.width = Math.round(width * ratio)
  canvas.height = Math.round(height * ratio)
  const brush = drawingContext(canvas)
  brush.scale(ratio, ratio)
  return brush
}

export function withStops(gradient: CanvasGradient, colours: string[], middle = 0.5) {
  for (const [index, colour] of colours.entries()) {
    gradient.addColorStop(index === 0 ? 0 : index === colours.length - 1 ? 1 : middle, colour)
  }
  return gradient
}

export function disc(brush: Brush, fill: string | CanvasGradient, x: number, y: number, radius: number) {
  brush.fillStyle = fill
  brush.beginPath()
  brush.arc(x, y, radius, 0, 2 * Math.PI)
  brush.fill()
}

export function box(
  brush: Brush,
  fill: string | CanvasGradient,
  x: number,
  y: number,
  width: number,
  height = width,
) {
  brush.fillStyle = fill
  brush.fillRect(x, y, width, height)
}

export function glowing(brush: Brush, colour: string | undefined, blur: number, draw: () => void) {
  brush.save()
  if (colour && blur) Object.assign(brush, { shadowColor: colour, shadowBlur: blur })
  draw()
  brush.restore()
}
