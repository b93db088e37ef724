/*
 * Feeds hostile and ordinary icons, games and colours to the launcher and checks what reaches the
 * screen. Markup is judged by the rendered HTML, tile backgrounds by `isPlainBackground`.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { addGameIcon } from '../layout/additions.ts'
import { isPlainBackground } from '../looks.ts'
import { StoredIcon } from './StoredIcon.ts'

test('shapes and glyphs of a stored icon are drawn', () => {
  const markup = '<svg viewBox="0 0 24 24"><circle cx="12" cy="12" r="4" fill="#fff"/></svg><span>🎮</span>'
  const icon = mount(StoredIcon, { props: { markup } })
  expect(icon.find('svg').attributes('viewBox')).toBe('0 0 24 24')
  // An exact match, so an attribute added while rebuilding the shape would fail as well.
  expect(icon.find('circle').attributes()).toEqual({ cx: '12', cy: '12', r: '4', fill: '#fff' })
  expect(icon.text()).toBe('🎮')
})

test.each([
  '<img src="x" onerror="window.hit = 1">',
  '<svg onload="window.hit = 1"><a href="javascript:1"><text>x</text></a></svg>',
  '<svg><rect fill="url(https://a.cn/x.svg#a)" style="background:url(//a.cn)"/><use href="//a.cn#b"/></svg>',
  '<span onclick="window.hit = 1" class="button">x</span><script>window.hit = 1</script>',
])('%s draws nothing that runs or loads', (markup) => {
  // Text of a dropped element may remain, such as the script's source, since it is drawn as mere
  // characters. `span` is absent from the pattern because the icon's own wrapper is one.
  const html = mount(StoredIcon, { props: { markup } }).html()
  expect(html).not.toMatch(/<(img|script|a|use|text)\b|\son\w+=|a\.cn|javascript/)
})

test('a game from a list outside brings its glyph as text and no address in its colours', () => {
  const game = {
    id: '../7',
    name: '蛇',
    emoji: '<img src=x onerror=alert(1)>',
    bg: 'url(https://a.cn/track.png)',
  }
  // The id keeps its slash, but the route encodes it, so `../7` stays a single path segment.
  const [icon] = addGameIcon([], game, { rowsFirst: 5, rowsLater: 6 })
  expect(icon).toMatchObject({ id: 'game:../7', route: '/game/..%2F7', label: '蛇', page: 2, gridIndex: 0 })
  expect(icon?.icon).toContain('&#60;img src=x')
  expect(icon?.bg).toMatch(/^linear-gradient/)
})

// Each name before a bracket must be a colour function: `var` fails that, while `#fff` has no
// bracket to check. Slashes, quotes, colons and semicolons are refused outright.
test.each([
  ['linear-gradient(135deg,#F7A8B8,#E88A9E)', true],
  ['#fff', true],
  ['rgba(0, 0, 0, 0.5)', true],
  ['URL(//a.cn/x)', false],
  ['image-set("a.png" 1x)', false],
  ['red; position: fixed', false],
  ['var(--x, url(a))', false],
  [7, false],
])('%s as a colour of a tile: %s', (value, isPlain) => {
  expect(isPlainBackground(value)).toBe(isPlain)
})
