/*
 * Checks which cover wins in the short and the full picker, and that a cover can't bring further
 * CSS along.
 */
import { expect, test } from 'vitest'
import { coverBackground, pickStoryCover, resolveStoryCover } from './plazaCovers.ts'

// "怪谈" beats a known id in the full picker alone; "constructor" mustn't match an inherited
// property.
test.each([
  [{ id: 'ferry', title: '怪谈' }, '/assets/ferry.webp', '/assets/eldritch.webp'],
  [{ cover: '/local.png', id: 'constructor' }, '', ''],
  [{ id: '7', world: { preset_id: 'lighthouse' } }, '', '/assets/lighthouse.webp'],
  [{ title: '二楼的灯塔' }, '', '/assets/lighthouse.webp'],
])('the covers of %j', (story, short, full) => {
  expect([pickStoryCover(story), resolveStoryCover(story)]).toEqual([short, full])
})

test('a cover adds no style of its own', () => {
  // Two addresses have to come out as a single `url()`.
  expect(coverBackground('url("https://a.cn/x"), url("y")')).toMatch(/^url\([^()"]*\)$/)
  expect(coverBackground('url(javascript:alert(1))')).toBe('none')
})
