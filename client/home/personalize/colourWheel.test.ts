/*
 * Checks that a colour's place on the wheel leads back to its full-strength hue, or to white, grey
 * or black.
 */
import { expect, test } from 'vitest'
import { pointOfColour, wheelColour } from './colourWheel.ts'

test.each([
  [pointOfColour('#3B82F6'), '#0463ff'],
  [pointOfColour('#f0ece8'), '#ffc992'],
  [{ t: 0, u: 1 }, '#ffffff'],
  [{ t: 0.5, u: 1 }, '#808080'],
  [{ t: 1, u: 0.25 }, '#000000'],
])('the point %j has the colour %s', (point, colour) => {
  expect(wheelColour(point)).toBe(colour)
})
