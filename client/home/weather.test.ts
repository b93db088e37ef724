/*
 * Checks which names and glyphs the weather codes lead to, and which lookups a granted permission
 * runs.
 */
import { expect, test, vi } from 'vitest'
import { homeCondition, onLocationPermission, weatherGlyph } from './weather.ts'

test.each([
  [0, '晴', '☀️'],
  [2, '多云', '⛅'],
  [82, '强阵雨', '🌧️'],
  [95, '雷雨', '🌧️'],
  [66, '未知', '⛅'],
])('weather code %i is %s %s', (code, condition, glyph) => {
  expect(homeCondition(code)).toBe(condition)
  expect(weatherGlyph(condition)).toBe(glyph)
})

test('a granted position reaches everyone who still shows the weather', () => {
  const [gone, home, widget] = [vi.fn<() => void>(), vi.fn<() => void>(), vi.fn<() => void>()]
  const ends = [gone, home, widget].map(onLocationPermission)
  ends[0]?.()
  window.__onLocationPermission?.()
  expect([gone, home, widget].map((lookup) => lookup.mock.calls.length)).toEqual([0, 1, 1])
  // The lookups are shared by the whole module and would otherwise outlive this test.
  for (const end of ends) end()
})
