import type { Shape } from './shapes.ts'

export type Colour = readonly [red: number, green: number, blue: number]

export interface Layer {
  shape: Shape
  colour: Colour
  /** 1 covers what lies below. */
  strength?: number
  /** Units over which the edge fades; a clean edge when missing. */
  soft?: number
  /** Width of the ink line around it. */
  line?: number
}

export const ink: Colour = [52, 48, 44]

const BLOCK = 10
const clamp = (value: number) => Math.min(Math.max(value, 0), 1)

/** An unsteady hand. */
const wobble = (x: number, y: number) =>
  0.16 * Math.sin(x * 0.9 + y * 0.37) + 0.13 * Math.sin(y * 1.3 - x * 0.5)

/** Paints the layers, lowest first, on a square of so many pixels: red, green and blue of each, row by row. */
export function paint(layers: Layer[], size: number): Uint8Array {
  const pixel = 100 / size
  const colours = new Uint8Array(size * size * 3)

  /** The layers that show within a block; most are far away or hidden there. */
  function near(x: number, y: number): Layer[] {
    const reach = BLOCK * pixel + 0.5
    const touching = layers
      .map((layer) => ({ layer, distance: layer.shape(x, y) }))
      .filter(({ layer, distance }) => distance < reach + (layer.soft ?? 0) + (layer.line ?? 0))
    const lowest = touching.findLastIndex(
      ({ layer, distance }) => distance < -reach && layer.strength === undefined && !layer.soft,
    )
    return touching.slice(Math.max(lowest, 0)).map(({ layer }) => layer)
  }

  function paintPixel(column: number, row: number, shown: Layer[]) {
    const x = (column + 0.5) * pixel
    const y = (row + 0.5) * pixel
    const shift = wobble(x, y)
    const place = (row * size + column) * 3
    let [red, green, blue] = [0, 0, 0]
    const cover = ([r, g, b]: Colour, share: number) => {
      red += (r - red) * share
      green += (g - green) * share
      blue += (b - blue) * share
    }
    for (const { shape, colour, strength = 1, soft = pixel, line = 0 } of shown) {
      const distance = shape(x, y) + shift
      if (distance > soft + line) continue
      cover(colour, strength * clamp(0.5 - distance / soft))
      if (line) cover(ink, 0.85 * clamp((line / 2 - Math.abs(distance)) / pixel + 0.5))
    }
    colours[place] = red
    colours[place + 1] = green
    colours[place + 2] = blue
  }

  for (let top = 0; top < size; top += BLOCK) {
    for (let left = 0; left < size; left += BLOCK) {
      const shown = near((left + BLOCK / 2) * pixel, (top + BLOCK / 2) * pixel)
      for (let row = top; row < top + BLOCK; row++) {
        for (let column = left; column < left + BLOCK; column++) paintPixel(column, row, shown)
      }
    }
  }
  return colours
}
