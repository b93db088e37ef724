/*
 * Works out the gradient of each cell and whether its text should be dark. A usable base colour is
 * made lighter at one end and darker at the other; a prize without one takes a ready pair from the
 * palette by its index.
 */
import { brightnessOf, channelsOf, hexOf } from '../../../kit/colours.ts'

type Gradient = readonly [from: string, to: string]

export interface CellColours {
  gradient: Gradient
  /** Light cells get dark text. */
  isLight: boolean
}

const palette: Gradient[] = [
  ['#f8ddd0', '#edb79f'],
  ['#e0ebc8', '#b7cd8f'],
  ['#d6e8ee', '#a3c6d4'],
  ['#f7e9c0', '#e6c97f'],
  ['#e8ddf0', '#c3aed6'],
  ['#f8dadd', '#e9aab2'],
  ['#d3ebe0', '#9fcdb8'],
  ['#dde1f3', '#adb6de'],
]

/**
 * Six hex digits are required, so short forms and colour names count as unusable.
 */
const isUsable = (colour = '') => /^#[\da-f]{6}$/i.test(colour)

/**
 * Moves each channel a share of the way: 155 toward 255 with a share of 0.1 gives 165.
 */
const movedToward = (target: number, colour: string, share: number) =>
  hexOf((channelsOf(colour) ?? []).map((channel) => channel + (target - channel) * share))

const isLight = (colour: string) => (brightnessOf(colour) ?? 0) > 0.6

const shadesOf = (base: string, lighter: number, darker: number): CellColours => ({
  gradient: [movedToward(255, base, lighter), movedToward(0, base, darker)],
  isLight: isLight(base),
})

export function buttonColours(activeColour?: string): CellColours {
  // An unusable colour gets this fixed pair, while a missing one is shaded from the default below.
  if (activeColour && !isUsable(activeColour)) return { gradient: ['#ffd9a8', '#eab873'], isLight: true }
  return shadesOf(activeColour || '#ffce98', 0.08, 0.22)
}

export function prizeColours(index: number, colour = ''): CellColours {
  if (isUsable(colour)) return shadesOf(colour, 0.1, 0.26)
  // Cell 8 starts the palette again.
  const gradient = palette[index % palette.length] as Gradient
  return { gradient, isLight: isLight(gradient[0]) }
}
