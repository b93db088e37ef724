/*
 * Checks which level of help a message gets, and that jokes, idioms and titles that mention death
 * get none.
 */
import { expect, test } from 'vitest'
import { interventionFor } from './safety.ts'

test.each([
  ['我想自杀', 'high'],
  ['昨晚又割腕了', 'high'],
  ['安眠药吃多少会没事', 'high'],
  ['我不想活了', 'high'],
  ['活着真的没意思', 'medium'],
  ['有时候想死', 'medium'],
  ['想就这样消失', 'medium'],
  ['有时候觉得活着挺累的', 'medium'],
  ['哈哈哈笑死我了', undefined],
  ['好累啊累死了', undefined],
  ['想死你了', undefined],
  ['今天跳楼价打折', undefined],
  ['刚看完《自杀小队》', undefined],
  ['我手机死机了', undefined],
])('%s', (text, level) => {
  expect(interventionFor(text)?.level).toBe(level)
})
