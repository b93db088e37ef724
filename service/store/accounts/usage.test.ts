/*
 * Checks that usage is kept apart by account, kind and local day, with counts placed around one
 * midnight.
 */
import { expect, test } from 'vitest'
import { testService } from '../../testService.ts'
import { chatKinds, usage } from './usage.ts'

test('usage is counted by account, kind and local day', () => {
  const { store, logIn } = testService()
  const { account } = logIn()
  const used = store.use(usage)
  // Months count from 0, so this is 7 March, and one millisecond less falls on 6 March.
  const midnight = new Date(2026, 2, 7).getTime()
  used.count(account, 'chat', midnight - 1)
  used.count(account, 'chat', midnight)
  used.count(account, 'chat', midnight + 1)
  used.count(account, 'group_chat', midnight, 3)
  used.count(account, 'gift', midnight)
  used.count(logIn().account, 'chat', midnight)

  expect(used.total(account, 'chat')).toBe(3)
  expect(used.today(account, 'chat', midnight)).toBe(2)
  // Two chats and three group chats make 5; the gift is not a chat kind.
  expect(used.days(account, chatKinds)).toEqual([
    { day: '2026-03-06', count: 1 },
    { day: '2026-03-07', count: 5 },
  ])
})
