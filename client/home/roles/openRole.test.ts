/*
 * Checks that opening an official character gives up its navigation when the route changed while
 * the service was still being asked.
 */
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { friendEntry } from '../recent/roleEntry.ts'
import { openRole } from './openRole.ts'

const friend = { slug: 'zoririduv', name: '零雨', avatar: '', last_msg: '' }
/**
 * Being official makes `openRole` ask for the intro first, which opens the gap this test needs.
 */
const official = {
  ...friendEntry({ ...friend, updated_at: 0, unread: 0, unread_count: 0 }),
  typeLabel: 'vu',
  pinned: false,
  isOfficial: true,
}

test("a user who navigated away before the first meeting loaded isn't pulled back", async () => {
  const { answer, give } = heldAnswer()
  fakeService({ '*': answer })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: {} }],
  })
  await router.push('/characters')
  const opening = openRole(router, official)
  await router.push('/')
  // This answer would lead to the intro, so staying on "/" shows that the route check stopped it.
  give({ done: false })
  await opening
  expect(router.currentRoute.value.path).toBe('/')
})
