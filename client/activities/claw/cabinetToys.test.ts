/*
 * Checks that service text cannot break out of a tile's markup, and that only an "auto" machine
 * without a blank prize gets an extra toy for lost games. Both run without a widget.
 */
import { expect, test } from 'vitest'
import { prizesOf } from '../draws/prizes.ts'
import { emojiTile, toysOf } from './cabinetToys.ts'

test('an icon or a colour from the service adds no markup to a tile', () => {
  const svg = decodeURIComponent(emojiTile('</text><image href="x"/>\ud83e', '"/><script>'))
  expect(svg).not.toMatch(/<image|<script/)
  expect(svg).toContain('fill="#f5eee8"')
})

test.each([
  ['auto', 'credit', ['p0', 'p_none']],
  ['auto', 'none', ['p0']],
  ['target', 'credit', ['p0']],
])('mode %s with a prize of type %s has the toys %j', (mode, type, toys) => {
  expect(toysOf(prizesOf([{ name: '奖', type }], 'claw'), mode).map(({ toy }) => toy)).toEqual(toys)
})
