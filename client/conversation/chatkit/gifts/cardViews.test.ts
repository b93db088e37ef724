/*
 * Checks how gift and takeout cards are read back from their message text, alone or together with
 * a stored payload.
 */
import { expect, test } from 'vitest'
import { giftViewOf, takeoutViewOf } from './cardViews.ts'

test.each([
  [
    '🎁 送出了 🌹玫瑰×3：晚安：好梦（给 小雨）',
    { emoji: '🌹', name: '玫瑰', qty: 3, note: '晚安：好梦', receiver: '小雨' },
  ],
  ['🎁 送出了 ❤️‍🔥 真心: 收好', { emoji: '❤️‍🔥', name: '真心', qty: 1, note: '收好', receiver: '' }],
  ['🎁 送出了', { emoji: '🎁', name: '礼物', total: 0 }],
])('%s is read back', (text, view) => {
  // Only the listed fields are compared. In the first case the note keeps its second colon and
  // ends before the receiver's bracket.
  expect(giftViewOf(text)).toMatchObject(view)
})

test('a payload goes before the text, which still names the receiver', () => {
  const view = giftViewOf('🎁 送出了 花（给 小雨）', { kind: 'gift', name: '书', total: 0, price: 30 })
  // The payload's total of 0 gives way to its price of 30.
  expect(view).toMatchObject({ name: '书', total: 30, receiver: '小雨' })
})

// Missing quantities count as one, so the second case adds up to 2 + 1 + 3 = 6.
test.each([
  [
    '🍜 给你点了外卖：🍜面×2（给 小雨）',
    { title: '面', subLine: '2 份', receiver: '小雨', photos: ['/takeout/n.webp', '/n.png'] },
  ],
  [
    '🍜 给你点了外卖:🧋奶茶×2，饭,汤×3',
    { title: '奶茶 等 3 样', subLine: '饭×1 · 等 3 样', count: 6, emoji: '🧋' },
  ],
  ['🍜 给你点了外卖', { title: '一份外卖', subLine: '商家正在准备', emoji: '🍽️' }],
])('%s is read back when the payload lists no dishes', (text, view) => {
  // The text holds no ids, so the photos depend on finding the dish here by name.
  const menu = [{ id: 'n', name: '面', img: '/n.png' }]
  expect(takeoutViewOf(text, { kind: 'takeout', items: [] }, menu)).toMatchObject(view)
})
