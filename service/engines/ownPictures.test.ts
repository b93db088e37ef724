/*
 * Feeds the picture filter sample replies, both as streams cut at different places and as whole
 * texts. The stream cases expect one result however the pieces fall, the others that neither later
 * removals nor JSON escapes leave a picture behind, and that long runs of unfinished marks stay
 * cheap.
 */
import { expect, test } from 'vitest'
import { wholeText } from './chat.ts'
import { jsonIn } from './checkedJson.ts'
import { ownPicturesOnly, withOwnPictures } from './ownPictures.ts'

async function* cut(...pieces: string[]) {
  yield* pieces
}

test.each([
  ['看 ![img](/pictures/cat.webp) 可爱吧', '看 ![img](/pictures/cat.webp) 可爱吧'],
  ['![微笑](/api/market/stickers/download/a/s1)', '![微笑](/api/market/stickers/download/a/s1)'],
  ['<img alt="a" src="/api/files/a.png">', '![img](/api/files/a.png)'],
  ['看 ![猫](http://a.cn/?q=秘密)！', '看 猫 ！'],
  ['![img](//a.cn/b.png)好', '好'],
  ['好![img](/api/chat/lin/followup)', '好'],
  ["好<IMG alt='' src='https://a.cn/b.png'>", '好'],
  ['[music:晚风|林屿|/tunes/a.mp3|https://a.cn/b.png]', '[music:晚风|林屿|/tunes/a.mp3]'],
  ['[music:晚风|林屿|/tunes/a.mp3|/pictures/a.webp]', '[music:晚风|林屿|/tunes/a.mp3|/pictures/a.webp]'],
  ['Hi! [点我](https://a.cn) 1 < 2 [微笑]', 'Hi! [点我](https://a.cn) 1 < 2 [微笑]'],
])('of %s only pictures of this service stay, wherever a stream is cut', async (text, shown) => {
  // Two pieces for every place, the first of them empty at place 0; the loop adds the text one
  // character at a time.
  const cuts = Array.from(text, (_, place) => [text.slice(0, place), text.slice(place)])
  for (const pieces of [...cuts, text.split('')])
    expect(await wholeText(ownPicturesOnly(cut(...pieces)))).toBe(shown)
})

test.each([
  '![VOICE][x](http://a.cn)',
  '!<think></think>[x](http://a.cn)',
  '!![](http://a.cn)[x](http://a.cn)',
  '![!](http://a.cn)[x](http://a.cn)',
  `![x](http://a.cn/${'a'.repeat(5000)})`,
])('nothing that is taken out later leaves a picture behind: %.40s', (text) => {
  const left = withOwnPictures(text).replace(/\[VOICE\]|<think><\/think>/g, '')
  expect(left).not.toMatch(/!\[[^[\]]*\]\(/)
})

test('JSON cannot hide a picture behind escapes', () => {
  // `String.raw` keeps the backslashes, so the mark shows only once the JSON is parsed. What stays
  // is the label and the blank.
  expect(jsonIn(String.raw`{"text":"\u0021[x](http:\/\/a.cn)"}`)).toEqual({ text: 'x ' })
})

test.each(['![a](', '![', '<img ', '[music:'])('a text of nothing but "%s" is read at once', (piece) => {
  // `cpuUsage` counts microseconds, hence the division to get milliseconds.
  const before = process.cpuUsage()
  withOwnPictures(piece.repeat(8000))
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(200)
})
