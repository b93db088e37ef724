import { channelsOf, hexOf } from '../../kit/colours.ts'
import { clamp } from '../../kit/numbers.ts'

export const COLUMNS = 16
const ROWS = 9

/** A place on the wheel, both from 0 to 1: `t` runs from light to black, `u` through the hues down to the greys. */
interface WheelPoint {
  t: number
  u: number
}

function hslToHex(hue: number, saturation: number, lightness: number): string {
  const light = clamp(lightness)
  const reach = clamp(saturation) * Math.min(light, 1 - light)
  const channel = (offset: number) => {
    const sector = (offset + hue / 30) % 12
    return 255 * (light - reach * Math.max(-1, Math.min(sector - 3, 9 - sector, 1)))
  }
  return hexOf([channel(0), channel(8), channel(4)])
}

export const wheelColour = ({ t, u }: WheelPoint) =>
  u >= 0.999 ? hslToHex(0, 0, 1 - t) : hslToHex(360 * u, 1, 0.85 * (1 - t))

/** Where the wheel starts for a colour: by its lightness and its hue. */
export function pointOfColour(colour: string): WheelPoint {
  const channels = channelsOf(colour)
  if (!channels) return { t: 0.5, u: 0 }
  const [red, green, blue] = channels
  const [most, least] = [Math.max(...channels), Math.min(...channels)]
  const t = 1 - (most + least) / 2 / 255
  const spread = most - least
  if (spread === 0) return { t, u: 0 }
  if (most === red) return { t, u: (((green - blue) / spread + 6) % 6) / 6 }
  if (most === green) return { t, u: ((blue - red) / spread + 2) / 6 }
  return { t, u: ((red - green) / spread + 4) / 6 }
}

/** Row by row. */
export const wheelCells: WheelPoint[] = Array.from({ length: COLUMNS * ROWS }, (_, index) => ({
  t: (index % COLUMNS) / (COLUMNS - 1),
  u: Math.floor(index / COLUMNS) / (ROWS - 1),
}))

/** The index of the nearest cell; the first one on a tie. */
export function nearestCell({ t, u }: WheelPoint): number {
  const distances = wheelCells.map((cell) => (cell.t - t) ** 2 + (cell.u - u) ** 2)
  return distances.indexOf(Math.min(...distances))
}
