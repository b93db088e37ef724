import { expect, test } from 'vitest'
import { isDeclined } from './declined.ts'

test.each([
  '抱歉，我无法协助完成这个请求。',
  '很抱歉，我不能提供这类内容。',
  '作为一个AI助手，我无法满足这个要求',
  "I'm sorry, but I can't assist with that request.",
  'I cannot help with this.',
])('a model that declines is told from a character: %s', (text) => expect(isDeclined(text)).toBe(true))

test.each([
  '抱歉，我今天不能陪你去看展了，改天好不好？',
  '对不起，昨天的话说重了。',
  '我不能没有咖啡。',
  '我无法忘记那天的雨，什么内容都写不下去。',
  "Sorry, I can't come tonight!",
  '对不起，我不能答应你的要求，我有我的底线。',
  '我没办法拒绝你的请求。',
  "I can't help smiling when I think of you.",
  "I can't continue without you.",
])('a character may apologise: %s', (text) => expect(isDeclined(text)).toBe(false))
