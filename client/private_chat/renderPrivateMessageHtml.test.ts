/*
 * Checks the HTML that a private message is drawn as, for replies and for the user's own text. It
 * compares small samples with their exact output, then tries hostile mixtures and very long
 * inputs.
 */
import { expect, test } from 'vitest'
import { findHarmfulText } from '../testing/hostileText.ts'
import { renderPrivateMessageHtml as render } from './renderPrivateMessageHtml.ts'

/** Pictures as {address}, so that the table stays readable. */
const outline = (html: string) =>
  html
    .replace(/<span class="chat-image-block" data-preview="([^"]*)">.*?<\/span>/g, '{$1}')
    .replace(/<img class="chat-sticker" src="[^"]*\/(s\d+)"[^>]*>/g, '{$1}')

// `[微笑]` and `[表情：微笑]` give the same sticker; an unknown name stays as text in the first form and
// becomes an action in the second.
test.each([
  ['/api/image/generated/ab\ncd.png 好看吗', '{/api/image/generated/abcd.png}好看吗'],
  ['![img](/api/a.png)![img](/api/a.png)', '{/api/a.png}'],
  ['<img alt=x>看<img src="/api/b_*c*(1.png">', '看{/api/b_*c*(1.png}'],
  ['（笑）你好(3 个)', '<i>笑</i>你好(3 个)'],
  ['[微笑][表情：微笑][不存在][表情：开心]', '{s01}{s01}[不存在]<i>开心</i>'],
  ['第一段\n\n第二段\n第三段', '第一段<br>第二段 第三段'],
  ['![图](ftp://a/b.png)[点](javascript:x)', '图点'],
  ['[看](https://a.cn/x*y*)', '<a href="https://a.cn/x*y*" target="_blank" rel="noopener">看</a>'],
  ['语气：温柔\n[voice]晚安', '晚安'],
  ['听这个 [music:歌|人|/a.mp3|]', '听这个'],
  ['```js\nf(x)\ng(y)\n```', '<pre class="chat-code"><code>f(x)\ng(y)</code></pre>'],
])('the reply %j is drawn as %j', (text, html) => {
  expect(outline(render(text))).toBe(html)
})

test("a reply's picture from elsewhere is not fetched, the user's is shown", () => {
  // A plain string counts as a reply, so the same content goes through both ways.
  const content = '![img](https://a.cn/?q=1)'
  expect(render(content)).not.toContain('<img')
  expect(render({ role: 'user', content })).toContain('<img')
})

test("the user's parentheses and line breaks stay", () => {
  // Three line breaks shrink to two, while a single one stays.
  expect(render({ role: 'user', content: '（笑）一\n\n\n二\n三' })).toBe('（笑）一<br><br>二<br>三')
  // In a reply the line about the tone would be removed and the asterisks could become emphasis.
  expect(render({ role: 'user', content: '语气：2*3*4' })).toBe('语气：2*3*4')
})

test('no mixture of hostile pieces leaves markup that is not ours', { timeout: 30_000 }, () => {
  expect(findHarmfulText(render)).toBeUndefined()
})

// These pieces start a match over and over without completing it, where a careless pattern takes
// quadratic time.
test.each(['（', '(a', '![a](', '<img ', '\n ', '`'])(
  'a long row of %j does not freeze the page',
  (piece) => {
    const started = performance.now()
    // Each row is about 100,000 characters long whatever the length of its piece: "(a" is repeated
    // 50,000 times.
    render(`a${piece.repeat(100_000 / piece.length)}a`)
    expect(performance.now() - started).toBeLessThan(1000)
  },
)
