/*
 * Checks when a deletion counts as done and what is forgotten then. A refusal or a failure must
 * leave the local data alone, while a success, or an answer that the character is gone, clears it
 * from the stores and the settings. The slug ../a shows that odd names are encoded in the address
 * and still match their stored keys.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { autoReadStore } from '../shell/stores/autoRead.ts'
import { favoritesStore } from '../shell/stores/favourites.ts'
import { fakeService, offline, refused } from '../testing/fakeService.ts'
import { deleteSkill } from './deleteSkill.ts'

/** Answers the delete; the settings have a switch and a background for the character. */
function serve(answer: () => Response) {
  // Collects the bodies of the POSTs, which show what was saved to the settings.
  const posted: unknown[] = []
  vi.stubGlobal(
    'fetch',
    async (url: string, { method = 'GET', body }: { method?: string; body?: string } = {}) => {
      // Answers only when the slug arrives as one encoded path segment; unencoded, the request
      // would fall through to the settings below.
      if (method === 'DELETE' && url === '/api/skills/..%2Fa') return answer()
      if (method === 'POST') posted.push(JSON.parse(body ?? ''))
      return Response.json(
        method === 'POST'
          ? { status: 'ok' }
          : {
              theme: 'dark',
              chat_nosplit_agents: { '../a': true, b: true },
              chat_background_per_role: { '../a': '/a.jpg', b: '/b.jpg' },
            },
      )
    },
  )
  return posted
}

/**
 * Leaves traces of ../a in the stores, and a remark for b that has to survive.
 */
function remember() {
  localStorage.setItem('zq_remarks', JSON.stringify({ '../a': '阿远', b: '小满' }))
  localStorage.setItem('zq_blocked_../a', '1')
  localStorage.setItem('rerev_unsent_../a', '[]')
  favoritesStore.add('rerev', '../a', '阿远')
  autoReadStore.setAutoReadFor('../a', true, true)
}

test.each([
  ['a refusal', () => Response.json({ success: false, error: '不能删除' })],
  ['a failure of the service', () => new Response('oops', { status: 500 })],
])('%s is no success and forgets nothing', async (_what, answer) => {
  serve(answer)
  remember()
  // Checks done alone, as the text differs between the two cases.
  expect(await deleteSkill('../a')).toMatchObject({ done: false })
  expect(favoritesStore.has('rerev', '../a')).toBe(true)
  expect(localStorage.getItem('zq_blocked_../a')).toBe('1')
})

test.each([
  ['no words', () => new Response(null, { status: 204 })],
  ['words of its own', () => Response.json({ status: 'deleted' })],
  ['words about an earlier one', () => Response.json({ error: '没有这个角色' }, { status: 404 })],
])('after a success with %s nothing is left for a new character of the same name', async (_what, answer) => {
  const posted = serve(answer)
  remember()
  // An empty body can't be read as JSON and still counts as done, and so does a 404 that carries
  // an error.
  expect(await deleteSkill('../a')).toEqual({ done: true })
  expect(favoritesStore.list()).toEqual([])
  expect(autoReadStore.isAutoRead('../a')).toBe(false)
  expect(localStorage.getItem('zq_blocked_../a')).toBeNull()
  expect(localStorage.getItem('rerev_unsent_../a')).toBeNull()
  expect(JSON.parse(localStorage.getItem('zq_remarks') ?? '')).toEqual({ b: '小满' })
  const kept = { chat_nosplit_agents: { b: true }, chat_background_per_role: { b: '/b.jpg' } }
  // Waited for, because deleteSkill returns before the settings are saved.
  await vi.waitFor(() => expect(posted).toEqual([{ theme: 'dark', ...kept }]))
})

test.each([
  ['is gone all the same', refused(404, {}), true],
  ['is still there', { name: '阿远' }, false],
])('a delete without an answer is done when the character %s', async (_what, meta, done) => {
  // Lets the time that the repeated tries take pass at once.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fakeService({ 'DELETE /api/skills/a': offline, 'GET /api/skills/a/meta': meta })
  // Caught before the clock moves, since the call rejects while the character is still there, and
  // nothing else would handle that.
  const deleted = deleteSkill('a').catch(() => ({ done: false }))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await deleted).toEqual({ done })
})
