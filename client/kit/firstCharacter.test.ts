/*
 * Checks the first visible character of a name, with and without the browser's `Segmenter`.
 */
import { expect, test, vi } from 'vitest'
import { firstCharacter } from './firstCharacter.ts'

test.each([
  [' 江野', '江'],
  ['👨‍👩‍👧 一家人', '👨‍👩‍👧'],
  ['🇨🇳小红', '🇨🇳'],
  [' ', undefined],
])('"%s" begins with %s', (name, expected) => {
  expect(firstCharacter(name)).toBe(expected)
})

test('a browser that knows no visible characters still starts', async () => {
  vi.stubGlobal('Intl', { ...Intl, Segmenter: undefined })
  // The module reads `Segmenter` once while loading, so only a fresh import sees the stub.
  vi.resetModules()
  const { firstCharacter: first } = await import('./firstCharacter.ts')
  expect(first(' 江野')).toBe('江')
})
