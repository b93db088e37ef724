/*
 * Opens chats through a real router that keeps its history in memory, then reads back the stored
 * record and the query the chat was opened with.
 */
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { tabStorage } from '../kit/storage.ts'
import { openPrivateChat } from './openPrivateChat.ts'

const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/private-chat', component: {} }],
})

test('a character that has only a name and one picture is handed over whole', async () => {
  // The blank id is trimmed to nothing, so the name, the last candidate, becomes the id. The one
  // picture fills both picture fields.
  expect(openPrivateChat(router, { id: ' ', name: '小满', avatar: '/a.png', noGreet: true })).toBe(true)
  expect(tabStorage.json('pc_agent')).toMatchObject({ id: '小满', avatar: '/a.png', avatarImage: '/a.png' })
  // `openPrivateChat` returns before the navigation has ended, so the route can't be read until
  // the router is ready.
  await router.isReady()
  expect(router.currentRoute.value.query).toEqual({ aid: '小满', noGreet: '1' })
})

test('without anybody to talk with nothing opens', () => {
  expect(openPrivateChat(router, {})).toBe(false)
  expect(openPrivateChat(router, null)).toBe(false)
})
