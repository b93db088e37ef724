import { expect, test } from 'vitest'
import { factsIn } from './facts.ts'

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
  expect(Object.fromEntries(factsIn(text, monday).map(({ kind, value }) => [kind, value]))).toEqual(expected)
})

test('a plan comes true on the evening of its day', () => {
  const due = (text: string) => new Date(factsIn(text, monday)[0]?.due ?? 0).toLocaleDateString('sv')
  expect(due('明天有场考试')).toBe('2026-01-06')
  expect(due('周五要交报告')).toBe('2026-01-09')
  expect(due('下周一要去体检')).toBe('2026-01-12')
  expect(due('周末打算去爬山')).toBe('2026-01-10')
})
