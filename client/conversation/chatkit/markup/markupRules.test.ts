/*
 * Runs typed text through `writeTyped` and `markupNodes` and compares the text a reader would see,
 * with pictures and stickers written as their address in braces.
 */
import { expect, test } from 'vitest'
import { markupNodes } from './markupNodes.ts'
import { writeTyped } from './markupRules.ts'

function shown(text: string) {
  const box = document.createElement('div')
  box.append(markupNodes(writeTyped(text)))
  for (const picture of box.querySelectorAll('img')) picture.replaceWith(`{${picture.getAttribute('src')}}`)
  return box.textContent
}

// The picture in this list stays text because its words aren't `img` and its address doesn't begin
// with `/api/`, so `isPutIn` turns it down.
test.each([
  '>_<',
  '<3 "好"',
  '^_^ 明天见^_^',
  '2*3*4',
  '[重要](明天九点交材料)',
  '语气：太凶了',
  '`代码` **粗** __线__',
  '<img src=/a.png>',
  '![看](http://a.cn/b.png)',
  'https://music.163.com/song?id=1 好听',
  '/api/image/generated/ 是什么',
])('what a person typed shows as typed: %s', (text) => {
  expect(shown(text)).toBe(text)
})

test.each([
  ['[微笑]好[表情：疯了]', /^\{.*s01\}好\{.*s36\}$/],
  ['![猫猫震惊](/api/market/stickers/download/cats/s1)', /^\{\/api\/market\/.*s1\}$/],
  ['![img](https://a.cn/b.png)', /^\{https:\/\/a.cn\/b.png\}$/],
  ['听这个 [music:夜航|某人|/a.mp3]', /^听这个$/],
])('what the chat put into the message is drawn: %s', (text, drawn) => {
  expect(shown(text)).toMatch(drawn)
})
