/*
 * Checks the pure text steps around a chat message by comparing input with output: tidying what
 * was typed, cutting a reply into bubbles, and lifting picture markup into entries of its own.
 */
import { expect, test } from 'vitest'
import { bubblesOf, liftImageMarkup, splitImageMessages, splitReplyText, tidyInput } from './replyText.ts'

test.each([
  ['a  \n\n\n\nb ', 'a\n\nb'],
  [' \n \n', ''],
  ['一\n二', '一\n二'],
])('%j is sent as %j', (typed, sent) => {
  expect(tidyInput(typed)).toBe(sent)
})

/**
 * Three runs of ten characters and ten more make 40, over the limit of 32. The last comma within
 * the limit is at index 29, so the cut falls after 30 characters.
 */
const longSentence = `${'一二三四五六七八九，'.repeat(3)}一二三四五六七八九十`

test.each([
  ['', []],
  ['今天天气真好！我们去公园吧。', ['今天天气真好！', '我们去公园吧。']],
  ['好的！ok', ['好的！ok']],
  ['嗯嗯。哈哈', ['嗯嗯。', '哈哈']],
  ['一。二。三。四。五。六。', ['一。', '二。', '三。', '四。', '五。']],
  [longSentence, [longSentence.slice(0, 30), '一二三四五六七八九十']],
  ['啊'.repeat(40), ['啊'.repeat(32), '啊'.repeat(8)]],
  ['！！', ['！！']],
])('%s is cut into bubbles', (text, pieces) => {
  expect(splitReplyText(text)).toEqual(pieces)
})

test('the last bubble of a long reply holds all that is left', () => {
  const text = '一。二。\n三。 四。五。 六。ok 七。'
  expect(bubblesOf(text, false)).toEqual(['一。', '二。', '三。', '四。', '五。 六。ok 七。'])
  expect(bubblesOf(text, true)).toEqual([text])
})

test('pictures leave the text and stand in entries of their own', () => {
  const message = {
    liked: true,
    role: 'assistant',
    content: '看![img](/a.png)和![img](/b.png)',
    ts: '20260105_213045_000001',
  }
  const lifted = liftImageMarkup(message)
  expect(lifted).toMatchObject({ content: '看和', images: ['/a.png', '/b.png'] })
  expect(splitImageMessages([lifted])).toEqual([
    { ...message, content: '看和', images: ['/a.png'] },
    { ...message, content: '', images: ['/b.png'] },
  ])
  // A message that already has pictures comes back as it is.
  expect(liftImageMarkup({ ...message, images: ['/c.png'] }).images).toEqual(['/c.png'])
})
