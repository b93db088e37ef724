import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { friendEntry } from '../recent/roleEntry.ts'
import { openRole } from './openRole.ts'

const friend = { slug: 'zoririduv', name: '零雨', avatar: '', last_msg: '' }
const official = {
  ...friendEntry({ ...friend, updated_at: 0, unread: 0, unread_count: 0 }),
  typeLabel: 'vu',
  pinned: false,
  isOfficial: true,
}

test('who went elsewhere before the first meeting was ready stays there', async () => {
  let answer = (_response: Response) => {}
  const answered = new Promise<Response>((resolve) => {
    answer = resolve
  })
  vi.stubGlobal('fetch', () => answered)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: {} }],
  })
  await router.push('/characters')
  const opening = openRole(router, official)
  await router.push('/')
  answer(Response.json({ done: false }))
  await opening
  expect(router.currentRoute.value.path).toBe('/')
})
