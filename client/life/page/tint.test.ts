/*
 * Checks the colour picked from a background, the ink over it and the status bar's value, with
 * translucent, short, eight-digit, malformed and missing colours among the cases.
 */
import { expect, test } from 'vitest'
import { tintOf } from './tint.ts'

test.each([
  ['rgb(11, 13, 11)', 'rgb(11, 13, 11)', '#F1EDE3', '#0b0d0b'],
  ['linear-gradient(rgba(0, 0, 0, 0.2), #FFFFFF)', '#FFFFFF', '#1A201B', '#ffffff'],
  ['#abc', '#abc', '#1A201B', '#aabbcc'],
  ['#336699cc', '#336699cc', '#F1EDE3', '#336699'],
  ['#0000000', '#0000000', '#1A201B', undefined],
  ['none', '#F4EFE3', '#1A201B', '#f4efe3'],
])('the bar over %s', (background, bg, ink, status) => {
  expect(tintOf(background)).toMatchObject({ bg, ink, status })
})
