/*
 * Checks the texts on a character's card at their edges: the steps of the relationship label, the
 * lines unfit as a self-description, and the days since creation.
 */
import { expect, test } from 'vitest'
import { daysKnown, relationshipLabel, selfDescriptionLine } from './characterCard.ts'

test('the relationship label changes at 500, 1000 and 2000', () => {
  expect([-5, 499, 500, 1000, 2000].map(relationshipLabel)).toEqual([
    '刚认识',
    '刚认识',
    '聊得来',
    '很熟',
    '离不开',
  ])
})

test.each([
  ['人设：\n很可爱\n 凌晨四点起床 ', '凌晨四点起床'],
  ['# 标题\n- 一条\n小满的人物性格\n暂无内容\n背景\n爱笑', '爱笑'],
  ['长'.repeat(25), undefined],
])('the self-description in %j is %j', (text, line) => {
  expect(selfDescriptionLine(text)).toBe(line)
})

test('days are whole, never negative, and missing without a date', () => {
  const now = new Date(2026, 0, 5, 12).getTime()
  // The first date is 47 hours back, which makes one whole day; the second lies a second ahead.
  const since = ['2026-01-03T13:00:00', now + 1000, '很久以前']
  expect(since.map((time) => daysKnown(time, now))).toEqual([1, 0, undefined])
})
