/*
 * Checks that angle brackets are treated by the sender's role: what the user typed stays
 * searchable, while a word inside a reply's tag, such as its title, gives no match.
 */
import { expect, test } from 'vitest'
import { messagesOf } from '../history/privateMessage.ts'
import { buildDisplayRows } from '../list/displayRows.ts'
import { searchRows } from './searchRows.ts'

test('a search finds what the user typed between angle brackets, and no markup of a reply', () => {
  const messages = messagesOf([
    { role: 'user', content: '<3 想你 >_<', ts: 1 },
    { role: 'assistant', content: '<b title="想你">我也是</b>', ts: 2 },
  ])
  const found = searchRows(buildDisplayRows(messages, false), '想你')
  expect(found.map(({ text }) => text)).toEqual(['<3 想你 >_<'])
})
