/*
 * Runs `useRoles` against a fake service that holds back the history of 'a', and checks that the
 * time of 'b' appears anyway.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService, heldAnswer } from '../../testing/fakeService.ts'
import { useRoles } from './useRoles.ts'

test('a conversation that is slow to answer holds up the time of no other', async () => {
  fakeService({
    '*': heldAnswer().answer,
    '/api/skills': ['a', 'b'].map((slug) => ({ slug, last_msg: '在吗' })),
    '/api/agent/profile/list': { agents: [{ id: '1' }] },
    '/api/chat/b/history': [{ ts: new Date(2026, 0, 5).getTime() }],
  })
  const roles = effectScope().run(useRoles)
  // `load` doesn't wait for the times, so it finishes while 'a' is still pending.
  expect(await roles?.load()).toBe(true)
  const timeOf = (slug: string) => roles?.rows.value.find(({ id }) => id === slug)?.timeText
  await vi.waitFor(() => expect(timeOf('b')).toBe('1/5'))
  expect(timeOf('a')).toBe('')
})
