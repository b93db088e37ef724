/*
 * Checks that leading spaces are skipped and that joined emoji stay whole.
 */
import { expect, test } from 'vitest'
import { firstSign } from './firstSign.ts'

test.each([
  [' 江野', '江'],
  ['👨‍👩‍👧 一家人', '👨‍👩‍👧'],
  ['🇨🇳小红', '🇨🇳'],
  [' ', undefined],
])('"%s" begins with %s', (name, expected) => {
  expect(firstSign(name)).toBe(expected)
})
