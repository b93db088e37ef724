/*
 * Pins down what factsIn reads from a single message: which facts it finds, which similar
 * sentences must yield nothing, and on which day a plan falls due.
 */
import { expect, test } from 'vitest'
import { factsIn } from './facts.ts'

/**
 * Months count from zero, so this is 5 January 2026, 20:00 local time. The dates expected below
 * depend on its being a Monday.
 */
const monday = new Date(2026, 0, 5, 20).getTime()

test.each([
  ['我叫阿宁', { name: '阿宁' }],
  ['你可以叫我小北', { name: '小北' }],
  ['我叫了外卖，还没到', {}],
  ['我叫什么来着？', {}],
  ['我最喜欢手冲咖啡了', { likes: '手冲咖啡' }],
  ['我喜欢你', {}],
  ['我讨厌香菜！我家猫叫豆包', { dislikes: '香菜', pet: '猫叫豆包' }],
  ['我是老师，学生给我画了张贺卡', { job: '老师' }],
  ['我是一名小学老师，住在杭州', { job: '小学老师', place: '杭州' }],
  ['我生日是3月12号', { birthday: '3月12号' }],
  ['明天要去面试，好紧张', { plan: '面试' }],
  ['明天会下雨吗', {}],
])('%s', (text, expected) => {
  // Folding by kind leaves out the due time, and a second fact of one kind would replace the
  // first.
  expect(Object.fromEntries(factsIn(text, monday).map(({ kind, value }) => [kind, value]))).toEqual(expected)
})

test.each(
  '我叫阿宁，你呢 我叫林晚，今年二十四 你好，我叫晨曦 我叫Amy 我的名字叫小雨 以后叫我阿舟吧 喊我小宁就行 我姓陈，叫我老陈 大家好，我是小满'.split(
    ' ',
  ),
)('"%s" gives a name', (text) => {
  // The array must hold exactly one fact, but its value is not compared.
  expect(factsIn(text, monday)).toMatchObject([{ kind: 'name' }])
})

test.each(
  `疼得我叫出声 我叫救护车 我叫救护车了 昨晚水管爆了，我叫张师傅 我叫小王，他没理我 我叫黄焖鸡，你吃什么 我叫滴滴 我叫代驾 我叫保安
  我叫苦连天 我叫停了 我叫两份饭 吓得我叫妈妈 老板叫我加班 叫我起床 以后叫我早点睡 这事叫我心疼 你喊我一声 喊我吃饭 我是小白 我是小狗
  我的名字是我妈取的 我的名字叫起来顺口 我是去看医生 我是怕老师骂 我当时司机就懵了 我是开车来的 我是被警察拦下的 我在北京出差
  我在南京东路逛街 我喜欢过他 我喜欢的歌手来了 我讨厌死了 它叫了一晚上 我家鱼缸漏了 我有鱼尾纹了 我生日在下周`.split(
    /\s+/,
  ),
)('"%s" tells nothing that stays true', (text) => {
  expect(factsIn(text, monday)).toEqual([])
})

test('a plan comes true on the evening of its day', () => {
  const due = (text: string) => new Date(factsIn(text, monday)[0]?.due ?? 0).toLocaleDateString('sv')
  expect(due('明天有场考试')).toBe('2026-01-06')
  expect(due('周五要交报告')).toBe('2026-01-09')
  // From a Monday, "next Monday" is 7 days away, not 0.
  expect(due('下周一要去体检')).toBe('2026-01-12')
  expect(due('周末打算去爬山')).toBe('2026-01-10')
})
