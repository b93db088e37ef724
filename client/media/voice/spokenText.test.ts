/*
 * Checks how replies are cleaned and cut before they are spoken: whole texts for a chat, joined
 * sentences for a call, and streamed text whose unfinished rest is carried into the next round.
 */
import { expect, test } from 'vitest'
import { cleanCallText, splitSpeechSegments, splitStreamSentences, withinTurn } from './call/callText.ts'
import { splitChatSpeech, withoutMedia } from './spokenText.ts'

/**
 * 20 characters. Seven make 140, over the limit of 120, so clauses are joined until a piece has at
 * least 60: three, three and one.
 */
const clause = `${'字'.repeat(19)}，`

test.each([
  ['**晚安**～～明天见！！🌙', ['晚安，明天见！']],
  ['🌙 * 👩‍❤️‍👨', []],
  [
    '看![img](/api/image/a.png)这个\n[music:歌|人|https://a.cn/?id=1]好听 https://a.cn/x?y 吧',
    ['看这个', '好听 吧'],
  ],
  [clause.repeat(7), [clause.repeat(3), clause.repeat(3), clause]],
  ['字'.repeat(700), ['字'.repeat(500)]],
])('a chat reads %s in segments', (text, segments) => expect(splitChatSpeech(text)).toEqual(segments))

test('a call joins short sentences and speaks 600 characters at most', () => {
  expect(cleanCallText('![img](/a.png) 🌙')).toBe('')
  expect(splitSpeechSegments('好的。今天我们一起去公园散散步吧好吗！走')).toEqual([
    '好的。今天我们一起去公园散散步吧好吗！',
    '走',
  ])
  // 15 sentences of 70 characters make 1050; eight whole ones take 560, and the ninth is cut to
  // the 40 that are left.
  expect(
    withinTurn(splitSpeechSegments(`${'字'.repeat(69)}。`.repeat(15))).map(({ length }) => length),
  ).toEqual([...Array(8).fill(70), 40])
})

test('streamed text is cut when more follows a mark, or at 40 characters', () => {
  expect(splitStreamSentences('在呢。')).toEqual({ complete: [], rest: '在呢。' })
  expect(splitStreamSentences('在呢。怎')).toEqual({ complete: ['在呢。'], rest: '怎' })
  expect(splitStreamSentences('字'.repeat(40))).toEqual({ complete: ['字'.repeat(40)], rest: '' })
})

test('addresses in a stream are never spoken, however it is cut', () => {
  const long = `https://a.cn/${'x'.repeat(50)}?id=1`
  const reply = `看！![img](${long})好看吗？[music:歌|人|${long}]听 ${long} 吧`
  // The small sizes split brackets and addresses at many different places.
  for (const size of [1, 2, 3, 7, 50]) {
    let spoken = ''
    let buffer = ''
    for (let at = 0; at < reply.length; at += size) {
      const { complete, rest } = splitStreamSentences(buffer + reply.slice(at, at + size))
      spoken += complete.join('')
      buffer = rest
    }
    // The last rest has not been cleaned yet. Two blanks remain where the bare link stood between
    // them.
    expect(spoken + withoutMedia(buffer)).toBe('看！好看吗？听  吧')
  }
})
