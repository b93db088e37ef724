/*
 * Mounts the page on a fake service and follows the button of a locked diary to the right kind of
 * chat.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import DiaryLettersPage from './DiaryLettersPage.vue'

test.each([
  ['林夏', '/chat/林夏'],
  ['a1', '/private-chat'],
])('a locked diary of %s leads to the chat at %s', async (id, path) => {
  // Each id is in just one of the two lists, which decides between the skill's chat and the
  // private one.
  fakeService({
    'GET /api/skills': [{ slug: '林夏', name: '林夏' }],
    'GET /api/agent/profile/list': { agents: [{ id: 'a1', name: '江野' }] },
    'GET /api/agent/life/:id': { success: true, life: { life_enabled: true } },
    'GET /api/agent/life/:id/diary': { diary: [{ date: '1月5日' }], unlocked: false },
    'GET /api/agent/life/:id/letters': { letters: [] },
  })
  sessionStorage.setItem('life_agent', JSON.stringify({ id }))
  const { tap, router } = await mountScreen(DiaryLettersPage)
  await tap('💬 去找 ta 聊天')
  // The router keeps the path percent-encoded, so it is decoded before comparing.
  expect(decodeURI(router.currentRoute.value.path)).toBe(path)
})
