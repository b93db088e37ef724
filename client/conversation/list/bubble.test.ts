/*
 * Checks how a message's text, role and length decide the way its bubble is drawn. The functions
 * are called directly with literal messages, so the tests share no state and can run in any order.
 */
import { expect, test } from 'vitest'
import { isPictureOnly } from '../chatkit/bubbles/pictureKinds.ts'
import { isAction, starCardOf, voiceWidth } from './bubble.ts'

const reply = (content: string, images?: string[]) => ({ role: 'assistant', content, images })

test.each([
  [0, 71],
  [undefined, 71],
  [7, 113],
  [100, 240],
])('a voice message of %s seconds is %i px wide', (duration, width) => {
  // Zero and undefined count as one second: 64 + 7 = 71. Seven seconds give 64 + 49 = 113; 100 is
  // clamped to 60, whose 484 is cut to 240.
  expect(voiceWidth(duration)).toBe(width)
})

test.each([
  ['（笑）', true],
  [' 好呀(挥手) ', true],
  ['好（的）呀', false],
])('%s is an action: %s', (text, expected) => {
  expect(isAction(reply(text))).toBe(expected)
  expect(isAction({ role: 'user', content: text })).toBe(false)
})

test('only pictures stand without a bubble', () => {
  expect(isPictureOnly(reply('', ['/a.png']))).toBe(true)
  expect(isPictureOnly(reply(' ![img](/a.png) '))).toBe(true)
  expect(isPictureOnly(reply('看 ![img](/a.png)'))).toBe(false)
  expect(isPictureOnly(reply(''))).toBe(false)
  expect(isPictureOnly({ role: 'user', content: '![a](b)' })).toBe(false) // Typed, and shown as text
})

test('a card of star coins is read back from its text', () => {
  // The note runs from the first full-width colon to the end, so the second colon stays in it.
  expect(starCardOf('⭐ 摘星转账 66 星币：请你：喝茶')).toEqual({
    isRedPacket: false,
    amount: '66',
    note: '请你：喝茶',
  })
  expect(starCardOf('✨ 撒星红包 8星币')).toEqual({ isRedPacket: true, amount: '8', note: '' })
})
