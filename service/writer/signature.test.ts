/*
 * Checks that a speaker's own name is taken off a reply, whole or in pieces, and that a group
 * member's text ends where another's begins.
 */
import { expect, test } from 'vitest'
import { ownLines, signatureFilter, unsigned } from './signature.ts'

test.each([
  ['林小满：在呢', '在呢'],
  ['林小满: \n在呢\n林小满：刚下班', '在呢\n刚下班'],
  ['**林小满：** 在呢', '在呢'],
  ['**林小满**：在呢', '在呢'],
  ['【林小满】在呢\n【林小满】：刚下班', '在呢\n刚下班'],
  ['林小满（笑）：在呢\n林小满：刚下班', '（笑）在呢\n刚下班'],
  ['**林小满**（低头）: 在呢', '（低头） 在呢'],
  ['林小满（笑）在呢', '林小满（笑）在呢'],
  ['**林小满**在这里写过', '**林小满**在这里写过'],
  ['林小满在呢', '林小满在呢'],
  ['林小', '林小'],
  ['给你编一段：\n林小满：早\n你：早', '给你编一段：\n林小满：早\n你：早'],
])('%j reads %j, wherever the stream is cut', (reply, shown) => {
  // The cuts at 0 and at the full length make one piece empty. rest() must come last: the filter
  // still holds 林小 then, as it could grow into the name.
  for (let cut = 0; cut <= reply.length; cut++) {
    const { take, rest } = signatureFilter('林小满')
    expect(take(reply.slice(0, cut)) + take(reply.slice(cut)) + rest()).toBe(shown)
  }
})

test.each([
  ['林小满：“在呢。”', '在呢。'],
  ['“在呢”，她说，“刚下班”', '“在呢”，她说，“刚下班”'],
])('the whole text %j reads %j', (text, said) => expect(unsigned(text, '林小满')).toBe(said))

test('a member of a group speaks for nobody else', () => {
  const scene = { group: { name: '茶', members: [{ name: '零雨' }, { name: '苏晚' }] } }
  expect(ownLines('在呢\n苏晚：我也在\n好呀', scene)).toBe('在呢')
  expect(ownLines('在呢\n苏晚（笑）：我也在', scene)).toBe('在呢')
  expect(ownLines('在呢\n苏晚说得对', scene)).toBe('在呢\n苏晚说得对')
})
