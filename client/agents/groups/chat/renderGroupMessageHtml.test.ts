/*
 * Checks the markup of group bubbles, first with fixed texts and their exact output, then with a
 * search for harmful mixtures.
 */
import { expect, test } from 'vitest'
import { findHarmfulText } from '../../../testing/hostileText.ts'
import { renderGroupMessageHtml as render } from './renderGroupMessageHtml.ts'

// The second row shows that single stars don't pair across a line break: they stay as typed.
test.each([
  ['<b>**粗** *斜*\n`a*b*`', '&#60;b&#62;<strong>粗</strong> <em>斜</em><br><code>a*b*</code>'],
  ['*一\n二*', '*一<br>二*'],
  ['听[music:晴天|歌手|https://a.cn/1]', '听'],
])('%s', (text, html) => {
  expect(render(text)).toEqual(html)
})

test("the user's own signs are no markup", () => {
  expect(render('2*3*4', true)).toBe('2*3*4')
})

test('pictures need a safe address, and stickers a known name', () => {
  expect(render('![图](javascript:alert`1`)')).not.toContain('<img')
  expect(render('![](/api/a.png)')).toContain('data-preview="/api/a.png"')
  // An https address on another host gives no picture either.
  expect(render('![a](https://a.cn/a.png)')).not.toContain('<img')
  expect(render('[表情：开心]')).toBe('（开心）')
  expect(render('[表情：微笑][没有]')).toMatch(/^<img [^>]*alt="微笑">\[没有\]$/)
})

// `undefined` means that the search found nothing; it may outlast Vitest's usual limit.
test('no mixture of hostile pieces leaves markup that is not ours', { timeout: 30_000 }, () => {
  expect(findHarmfulText(({ content }) => render(content))).toBeUndefined()
})
