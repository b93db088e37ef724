/*
 * Checks which addresses may become a style value, a sound or a link; refused ones give `none` or
 * undefined.
 */
import { expect, test } from 'vitest'
import { cssUrl, safeAddress } from './addresses.ts'

// In the fourth row `)` becomes %29, so the text can't end the `url(` bracket early.
// `//elsewhere.cn` is refused because it names another host.
test.each([
  ['https://a.cn/b.png?x=1&y=2', 'url(https://a.cn/b.png?x=1&y=2)'],
  ['/api/skills/lin/avatar', 'url(/api/skills/lin/avatar)'],
  ['data:image/png;base64,iVBOR+/=', 'url(data:image/png;base64,iVBOR+/=)'],
  ['/a.png) ; background: red; x: url("b', 'url(/a.png%29%20;%20background:%20red;%20x:%20url%28%22b)'],
  ['javascript:alert(1)', 'none'],
  ['data:text/html,<b>', 'none'],
  ['//elsewhere.cn/a.png', 'none'],
  [undefined, 'none'],
])('%s as a style value is %s', (address, value) => {
  expect(cssUrl(address)).toBe(value)
})

test('a sound may not be a picture or a page', () => {
  expect(safeAddress('data:audio/mp3;base64,AA', 'sound')).toBeDefined()
  expect(safeAddress('data:image/png;base64,AA', 'sound')).toBeUndefined()
  expect(safeAddress(' JavaScript:alert(1)', 'link')).toBeUndefined()
})
