/*
 * Checks how messages become drawn rows: which reply opens a new group, and how one reply is split
 * into text, actions and pictures.
 */
import { expect, test } from 'vitest'
import { messagesOf } from '../history/privateMessage.ts'
import { buildDisplayRows } from './displayRows.ts'

test('replies less than four seconds apart form a group, which a user message ends', () => {
  // 4999 is 3999 after 1000 and joins; 8999 is exactly 4000 after 4999 and doesn't. 9001 follows
  // the user's message, so it starts anew.
  const times = [1000, 4999, 8999, 9000, 9001]
  const messages = messagesOf(
    times.map((ts) => ({ role: ts === 9000 ? 'user' : 'assistant', content: '嗯', ts })),
  )
  expect(buildDisplayRows(messages, false).map(({ _grpFirst }) => _grpFirst)).toEqual([
    true,
    false,
    true,
    true,
    true,
  ])
})

test('actions get rows of their own in their mode, and pictures follow the text', () => {
  const content = '（抬头）那是(2024)的[照片](/a)(笑)![img](/api/a.png)'
  const messages = messagesOf([{ role: 'assistant', content, images: ['/api/b.png', '/api/a.png'], ts: 1 }])
  // The picture written in the text comes before the attached ones, and its second mention is
  // dropped.
  expect(buildDisplayRows(messages, true).map((row) => [row.content, row._isAction, row.images])).toEqual([
    ['抬头', true, []],
    ['那是(2024)的[照片](/a)', false, []],
    ['笑', true, []],
    ['', false, ['/api/a.png', '/api/b.png']],
  ])
  expect(buildDisplayRows(messages, false)).toHaveLength(2)
})
