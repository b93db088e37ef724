/*
 * Checks how single messages are understood: which intent ranks first, which feeling prevails,
 * whose trouble it is and how long parsing takes. Each text is heard with no message before it, so
 * context carried over from earlier messages plays no part.
 */
import { expect, test } from 'vitest'
import { feelingAtLast } from './feeling.ts'
import { hear } from './hearing.ts'

/** The intent of a text; for everyday news, which has its own replies, its feeling. */
function heardAs(text: string) {
  // Only the top-ranked read counts, so a row can also break when the ranking changes while its
  // pattern still matches.
  const [first] = hear(text).reads
  return first?.told?.feeling ?? first?.reading
}

test.each([
  ['在吗', 'hello'],
  ['大家好', 'hello'],
  ['你们好呀', 'hello'],
  ['大家晚上好', 'hello'],
  ['嗨大家', 'hello'],
  ['有人在吗', 'hello'],
  ['大家早上好', 'morning'],
  ['刚从图书馆回来', 'back'],
  ['买回来了', undefined],
  ['今天体育课跑了800，差点去世', 'tired'],
  ['老伴前年走了', 'grief'],
  ['她走了五年了', 'grief'],
  ['我妈走了，可以聊了', undefined],
  ['有你陪我聊天感觉没那么孤单了', 'close'],
  ['我昨晚白担心了', 'good'],
  ['你会不会觉得我很没用', 'selfDoubt'],
  ['从来不问我开不开心', 'sad'],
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
  ['最后一道大题没写', 'bad'],
  ['谢谢你安慰我', 'thanks'],
  ['哈哈哈哈', 'laugh'],
  ['嗯', 'hm'],
  ['我妈要是在就好了', 'sad'],
  ['外面有人跑了六层楼', undefined],
  ['睡了睡了', 'night'],
  ['你觉得我很冷血吗', 'selfDoubt'],
  ['孩子醒了我先去看看', 'busy'],
  ['等我回来', 'busy'],
  ['不跟你说了，我去泡脚', 'busy'],
  ['好吧，不早了', 'night'],
  ['骗人', 'doubted'],
  ['真的', 'insisted'],
  ['跟你聊天挺舒服的', 'praise'],
  ['好吧忘了你是AI', 'youAreAi'],
  ['算了，还是走路去吧', 'decided'],
  ['你在做什么好吃的', 'doing'],
  // Not good news about coming first; and the next is illness, not an outing
  ['考第一名也就嗯一声', undefined],
  ['我去医院', 'sick'],
])('%s', (text, reading) => {
  expect(heardAs(text)).toBe(reading)
})

test.each([
  ['我没觉得高兴', 'bad'],
  ['终于到了，还少了一双筷子', 'bad'],
  ['旁边的人也笑了', undefined],
])('“%s” feels %s', (text, feeling) => {
  // The last clause with a feeling decides: 还少了一双筷子 outweighs the arrival before it.
  expect(feelingAtLast(hear(text).clauses, text)).toBe(feeling)
})

test('somebody else’s trouble is told apart from the user’s own, and the person is identified', () => {
  expect(hear('我室友失恋了').reads[0]).toMatchObject({ reading: 'breakup', isTheirs: true, who: '你室友' })
  // The clause opens with 我妈, but the 我 left after it makes the trouble the user's own.
  expect(hear('我妈骂我了').reads[0]).toMatchObject({ reading: 'scolded', isTheirs: false, who: '你妈' })
  expect(hear('爷爷摔了，住院了').reads[0]).toMatchObject({
    told: { feeling: 'sad' },
    isTheirs: true,
    who: '你爷爷',
  })
})

test('a page of any text is parsed quickly', () => {
  for (const odd of ['.', '哈', '我', ' a', '今天要', '好', '，']) {
    const begun = performance.now()
    // Clipping cuts these 20,001 or more characters to 300 (99, a 。 and the last 200) before the
    // patterns run.
    hear(`${odd.repeat(20_000)}x`)
    expect(performance.now() - begun).toBeLessThan(200)
  }
})
