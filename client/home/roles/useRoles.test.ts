import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useRoles } from './useRoles.ts'

test('a conversation that is slow to answer holds up the time of no other', async () => {
  const answers: Record<string, unknown> = {
    '/api/skills': ['a', 'b'].map((slug) => ({ slug, last_msg: '在吗' })),
    '/api/agent/profile/list': { agents: [{ id: '1' }] },
    '/api/chat/b/history?limit=1': [{ ts: new Date(2026, 0, 5).getTime() }],
  }
  vi.stubGlobal('fetch', (url: string) =>
    url in answers ? Promise.resolve(Response.json(answers[url])) : new Promise(() => {}),
  )
  const roles = effectScope().run(useRoles)
  expect(await roles?.load()).toBe(true)
  const timeOf = (slug: string) => roles?.rows.value.find(({ id }) => id === slug)?.timeText
  await vi.waitFor(() => expect(timeOf('b')).toBe('1/5'))
  expect(timeOf('a')).toBe('')
})
