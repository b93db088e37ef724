/*
 * Compares the node tree of `markupNodes` with the browser's own parse of the same `renderMd`
 * output, then checks by serialized HTML what is left of forged markup.
 */
import { expect, test } from 'vitest'
import { renderMd } from '../../list/renderMd.ts'
import { markupNodes } from './markupNodes.ts'

function built(markup: string) {
  const box = document.createElement('div')
  box.append(markupNodes(markup))
  return box.innerHTML
}

test.each([
  '<b>"1" & \'2\'</b> &#60; &amp;\n\n**很_很_重** `a<b`',
  '看：\n```js\na = 1\nb\n```[微笑][点_我_](https://a.cn/?a=1&b=2)[设置](/#/settings)',
  '![海](/pictures/sea.webp)![点](data:image/png;base64,AAAA)![远](https://a.cn/a.png?w=1&h=2)',
])('what a renderer wrote is built as a browser would read it: %s', (text) => {
  const parsed = document.createElement('div')
  parsed.innerHTML = renderMd(text)
  const box = document.createElement('div')
  box.append(markupNodes(renderMd(text)))
  // Each text token becomes its own text node, and `isEqualNode` compares child by child, so
  // neighbouring text nodes must be merged first.
  box.normalize()
  expect(box.isEqualNode(parsed)).toBe(true)
})

/**
 * `createElement` sets `target` and `rel` on each link, even when its `href` was refused.
 */
const deadLink = '<a target="_blank" rel="noopener">点</a>'

// Character references are decoded before an address is checked, so `&#74;avascript:` is refused
// too. In text they are decoded after the tags were split, so `&#60;img&#62;` stays text. Of 20
// nested tags the 16 that `DEEPEST` allows remain.
test.each([
  ['<img src="/a.png" onerror="alert(1)" style="top:0">', '<img src="/a.png">'],
  ['<img src=x onerror=alert(1)>', '<img>'],
  ['<a href="javascript:alert(1)">点</a>', deadLink],
  ['<a href="&#74;avascript:alert(1)">点</a>', deadLink],
  ['<span data-preview="javascript:alert(1)">点</span>', '<span>点</span>'],
  ['<script>alert(1)</script><iframe src="/"></iframe>', 'alert(1)'],
  ['<a href="/\t/evil.cn">点</a>', deadLink],
  ['<a target="_top" rel="opener">点</a>', deadLink],
  ['<img src="/\\evil.cn/a.png">', '<img>'],
  ['<span class="button" href="/" constructor="x">点</span>', '<span>点</span>'],
  ['<em>'.repeat(20), '<em>'.repeat(16) + '</em>'.repeat(16)],
  ['</em>&#60;img&#62;<', '&lt;img&gt;&lt;'],
])('markup from a tricked renderer stays harmless: %s', (markup, shown) => {
  expect(built(markup)).toBe(shown)
})

test('a tag that never ends does not freeze the page', () => {
  const started = performance.now()
  markupNodes(`<${'a'.repeat(200_000)}`)
  expect(performance.now() - started).toBeLessThan(500)
})
