/*
 * Checks the markup that renderMd makes from chat text. The tables pair a text with its expected
 * result, with pictures, stickers and links shortened to braces so that the cases stay readable.
 * Later tests cover what differs for the user's own messages, the elements and addresses let
 * through, and the time taken by long repetitive input.
 */
import { expect, test } from 'vitest'
import { findHarmfulText } from '../../testing/hostileText.ts'
import { renderMd } from './renderMd.ts'

/**
 * Passes a whole message with its role, whereas the table below passes bare text; the two treat
 * line breaks differently.
 */
const own = (content: string) => renderMd({ role: 'user', content })

/** The markup with pictures, stickers and links written short. */
const short = (html: string) =>
  html
    .replace(/<span class="chat-image-block" data-preview="([^"]*)"><img [^>]*><\/span>/g, '{$1}')
    .replace(/<img class="chat-sticker" src="[^"]*\/(s\d\d)" alt="([^"]*)">/g, '{$1 $2}')
    .replace(/<a href="([^"]*)" target="_blank" rel="noopener">(.*?)<\/a>/g, '{$2→$1}')

test.each([
  ['plain words', '你好', '你好'],
  ['nothing', '', ''],
  ['markup characters', '<b>1 & 2</b>', '&#60;b&#62;1 &#38; 2&#60;/b&#62;'],
  [
    'strong and emphasis',
    '**重** __重__ *轻* _轻_',
    '<strong>重</strong> <strong>重</strong> <em>轻</em> <em>轻</em>',
  ],
  ['emphasis in strong text', '**很_很_重**', '<strong>很<em>很</em>重</strong>'],
  ['inline code', '用 `a*b*c`', '用 <code>a*b*c</code>'],
  [
    'a code block',
    '看：\n```js\na = 1\nb_c_d\n```',
    '看： <pre class="chat-code"><code>a = 1\nb_c_d</code></pre>',
  ],
  ['a picture with underscores', '![img](/a_b_c.png)', '{/a_b_c.png}'],
  ['a bare address with underscores', 'http://a.cn/b_c_d', 'http://a.cn/b_c_d'],
  ['an HTML picture', '看<img width="3" src=\'/a.png\'>', '看{/a.png}'],
  ['a link', '[点_我_](https://a.cn/?a=1&b=2)', '{点<em>我</em>→https://a.cn/?a=1&#38;b=2}'],
  ['a link to another host without its scheme', '[点我](//a.cn)', '点我'],
  ['a script for a picture', '![图](javascript:alert(1))', '图)'],
  ['a picture address with a quote', "![图](/a'b.png)", '图'],
  ['a picture address with a written quote', '![图](/a&#x22;b.png)', '图'],
  ['stickers', '[微笑][表情：疯了][不存在]', '{s01 微笑}{s36 疯了}[不存在]'],
  ['imagined pictures', '[图片：窗台上的猫][sticker:happy]', '（窗台上的猫）（happy）'],
  ['made-up stickers', '[表情：开心][表情:微笑]', '（开心）{s01 微笑}'],
  [
    'a picture from elsewhere, not fetched',
    '![海](https://a.cn/?q=1)',
    '<span class="chat-image-block" data-preview="https://a.cn/?q=1"><span class="chat-image-away">外部图片，点开查看</span></span>',
  ],
  [
    'a generated picture',
    '画好了 /api/image/generated/a/b.png 好看吗',
    '画好了{/api/image/generated/a/b.png}好看吗',
  ],
  [
    'a broken generated path',
    '画好了`/api/image/generated/ab\ncd .png`，好看吗',
    '画好了{/api/image/generated/abcd.png}，好看吗',
  ],
  [
    'a generated picture with words of its own',
    '![海](/api/image/generated/a.png)',
    '{/api/image/generated/a.png}',
  ],
  ['a generated path without a file', '看 /api/image/generated/', '看'],
  ['quotes at the ends', '"晚安" >_<', '&#34;晚安&#34; &#62;_&#60;'],
  ['a song', '听[music:夜航|某人|/a.mp3]', '听'],
  ['a voice mark', '[VOICE]晚安', '晚安'],
  ['two paragraphs', '一\n\n二\n三', '一<br>二 三'],
])('%s', (_, text, html) => {
  // {/a.png} stands for a picture block, {s01 微笑} for a sticker and {text→address} for a link.
  // Markup of any other shape is not shortened, so a changed attribute order or a missing rel
  // shows up as a difference.
  expect(short(renderMd(text))).toBe(html)
})

test("the user's own line breaks all count, and texts sent as one stand on lines of their own", () => {
  // The same text as bare input gives 一<br>二 三 in the table above: there a blank line makes one
  // break and a single line end becomes a space.
  expect(own('一\n\n二\n三')).toBe('一<br><br>二<br>三')
  // The line of === is the joint that useSending puts between texts submitted within a moment; it
  // shows as a single break.
  expect(own('在吗\n===\n看这个')).toBe('在吗<br>看这个')
  // Asterisks between digits remain as typed and do not turn the 3 into emphasis.
  expect(own('2*3*4')).toBe('2*3*4')
})

test('no mixture of hostile pieces leaves an element, an attribute or an address that is not ours', () => {
  // The renderer itself is handed over, and undefined is the result that passes; anything else
  // appears in the failure message.
  expect(findHarmfulText(renderMd)).toBeUndefined()
})

// The number is the length of the whole text in characters, not the count of repetitions: 5,000 of
// a ten-character piece are 500 copies.
test.each([
  ['<img src="', 5_000],
  ['![a](', 100_000],
  ['[', 100_000],
  ['[music:', 100_000],
  ['https://music.163.com/', 100_000],
  ['/api/image/generated/a ', 100_000],
])('a long row of %s does not freeze the page', (piece, length) => {
  const started = performance.now()
  // Unclosed openings are the costly case for patterns that search ahead for an end: if each start
  // scanned the rest of the text, the time would grow with the square of the length. Where the
  // division leaves a fraction, repeat drops it.
  renderMd(piece.repeat(length / piece.length))
  expect(performance.now() - started).toBeLessThan(500)
})
