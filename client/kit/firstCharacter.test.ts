import { expect, test } from 'vitest'
import { firstCharacter } from './firstCharacter.ts'

test.each([
  [' 江野', '江'],
  ['👨‍👩‍👧 一家人', '👨‍👩‍👧'],
  ['🇨🇳小红', '🇨🇳'],
  [' ', undefined],
])('"%s" begins with %s', (name, expected) => {
  expect(firstCharacter(name)).toBe(expected)
})
