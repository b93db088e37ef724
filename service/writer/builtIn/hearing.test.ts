import { expect, test } from 'vitest'
import { hear } from './hearing.ts'

test.each([
  ['在吗', 'hello'],
  ['刚从图书馆回来', 'back'],
  ['买回来了', undefined],
  ['今天体育课跑了800，差点去世', 'tired'],
  ['老伴前年走了', 'grief'],
  ['她走了五年了', 'grief'],
  ['我妈走了，可以聊了', undefined],
  ['有你陪我聊天感觉没那么孤单了', 'close'],
  ['我昨晚白担心了', 'relief'],
  ['你会不会觉得我很没用', 'selfDoubt'],
  ['从来不问我开不开心', 'remark'],
  ['你怎么老是问问题', 'nosy'],
  ['我问你天空为什么是蓝色的你没回答我', 'missed'],
  ['你说大学怎么比高中还累', 'tired'],
  ['你平时几点睡', 'yourSleep'],
  ['在干嘛', 'doing'],
  ['What are you doing?', 'doing'],
  ['😂😂', 'laugh'],
  ['我妈叫我吃饭了', 'busy'],
  ['我去医院了', 'sick'],
  ['考完了', 'eventOver'],
  ['最后一道大题没写', 'eventBad'],
  ['谢谢你安慰我', 'thanks'],
  ['哈哈哈哈', 'laugh'],
  ['嗯', 'hm'],
])('%s', (text, reading) => {
  expect(hear(text).reads[0]?.reading).toBe(reading)
})

test('somebody else’s trouble is told from the user’s own, and who it is', () => {
  expect(hear('我室友失恋了').reads[0]).toMatchObject({ reading: 'breakup', isTheirs: true, who: '你室友' })
  expect(hear('我妈骂我了').reads[0]).toMatchObject({ reading: 'scolded', isTheirs: false, who: '你妈' })
  expect(hear('爷爷摔了，住院了').reads[0]).toMatchObject({ reading: 'sick', isTheirs: true, who: '你爷爷' })
})

test('a page of anything is read in a moment', () => {
  for (const odd of ['.', '哈', '我', ' a', '今天要', '好', '，']) {
    const begun = performance.now()
    hear(`${odd.repeat(20_000)}x`)
    expect(performance.now() - begun).toBeLessThan(200)
  }
})
