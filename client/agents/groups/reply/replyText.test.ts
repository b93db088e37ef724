/*
 * Checks how a reply is cut into bubbles, and how a quoted text is put into words.
 */
import { expect, test } from 'vitest'
import { quotedWords, splitReplyIntoBubbles } from './replyText.ts'

/**
 * It has 30 characters: two of them would exceed the 50 of a joined bubble, while one with a tail
 * of 20 just fits.
 */
const sentence = `${'长'.repeat(29)}。`
/**
 * The question mark in the address would end a sentence if markup weren't masked before the cut.
 */
const picture = `![img](/api/image/${'a'.repeat(50)}?x=1)`
const song = `[music:晴天|歌手|https://a.cn/${'a'.repeat(40)}?id=1]`

test.each([
  ['你好呀！ 吃了没有？', ['你好呀！吃了没有？']],
  [sentence.repeat(3), [sentence, sentence, sentence]],
  [`${sentence}${'短'.repeat(20)}`, [`${sentence}${'短'.repeat(20)}`]],
  ['长'.repeat(80), ['长'.repeat(80)]],
  [`看！${picture}`, ['看！', picture]],
  [`听！${song}`, ['听！', song]],
  [' ', [' ']],
])('%s is cut at sentences, never inside markup', (text, bubbles) => {
  expect(splitReplyIntoBubbles(text)).toEqual(bubbles)
  expect(splitReplyIntoBubbles(text, true)).toEqual([text])
})

test('a quote names pictures and songs, and keeps what a person typed', () => {
  const quote = (name: string, text: string) => quotedWords({ msgIndex: 0, name, text })
  expect(quote('晚', `看${picture}[music:雨停之前|旧车站|/a.mp3|]`)).toBe('看[图片] 🎵 雨停之前')
  expect(quote('你', `![a](b)${picture}`)).toBe('![a](b)[图片]')
})
