/*
 * Fills the storage after saving a chat, then checks that `eraseOwner` removes the chat although
 * no mark fits and its database step fails.
 */
import { expect, test } from 'vitest'
import { fillStorage } from '../../testing/fullStorage.ts'
import { eraseOwner } from './changeOwner.ts'

test('a deleted account leaves its chats on no device, also on one without room for a mark', async () => {
  localStorage.setItem('rerev_private_chat_a', '[1]')
  fillStorage()
  await eraseOwner().catch(() => {}) // There is no database here
  expect(localStorage.getItem('rerev_private_chat_a')).toBeNull()
})
