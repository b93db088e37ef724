/*
 * Runs the agent store against a faked service and the browser's storage, checking what fills the
 * list: the service's answer, the agents of earlier versions under `wx_my_agents`, or a change
 * made here. Tests about old agents fill the storage before they load; the shown ids are then
 * compared with the saves that went out. Calling `service` again in the middle of a test changes
 * the answers while the store keeps its state, so a second load mostly has to be forced. The store
 * is shared by the tests and is reset before each one.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type Agent, agentOf } from '../../../contract/characters/agent.ts'
import { type FakeRequest, fakeService, heldAnswer, refused } from '../../testing/fakeService.ts'
import { agentStore } from './agentStore.ts'
import { favoritesStore } from './favourites.ts'

const agent = (id: string, more: object = {}): Agent => ({ id, name: id, ...more })
const ids = () => agentStore.agents.map(({ id }) => id)

/** Answers by the end of the path, and notes what was saved. */
function service(answers: Record<string, () => Response | Promise<Response>>) {
  const saved: unknown[] = []
  // The empty end becomes the pattern `*`, so a request without an answer of its own, such as a
  // save, gets status "ok".
  const routes = Object.entries({ '': () => ({ status: 'ok' }), ...answers }).map(([end, answer]) => [
    `*${end}`,
    ({ path, body }: FakeRequest) => {
      // Noted before the answer is made, so a save counts as sent whatever comes back.
      if (path.endsWith('/save')) saved.push(agentOf(body.agent)?.id)
      return answer()
    },
  ])
  fakeService(Object.fromEntries(routes))
  return saved
}

/**
 * Builds a new `Response` for each request, since a body can be read only once.
 */
const list = (...agents: unknown[]) => ({ '/list': () => Response.json({ agents }) })

beforeEach(() => {
  // Besides emptying the list this raises the store's `owner`, so a load left over from the test
  // before is outdated and can't write into this one.
  agentStore.reset()
  for (const kind of ['info', 'error'] as const) vi.spyOn(console, kind).mockReturnValue()
})

test('the service’s list counts, without nameless records and hidden characters', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('old')]))
  const own = agent('a', { mood: 'calm', tags: '温柔，爱笑' })
  // The list isn't empty, so the user has agents of their own and `old` is neither shown nor
  // moved. `agentOf` drops the blank id and null and makes the number 5 the text "5"; the hidden
  // character falls out later, in `show`.
  const saved = service(list(own, { id: ' ' }, null, agent('zoririduv'), { id: 5 }))
  await agentStore.loadAgents()
  expect(ids()).toEqual(['a', '5'])
  expect(agentStore.getAgentById('a')).toMatchObject({ mood: 'calm', tags: '温柔，爱笑' })
  expect(agentStore.getAgentById(5)?.id).toBe('5')
  expect(saved).toEqual([])
})

test('a list without a sound record is a list all the same: nothing old comes back', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('old')]))
  // `hasOwn` counts the raw entries before the unsound ones are dropped: one entry makes it true,
  // though no agent is left to show.
  service(list({ id: '' }))
  await agentStore.loadAgents()
  expect(agentStore).toMatchObject({ agents: [], loaded: true })
})

test('with an empty service the agents of earlier versions move over, skill characters stay behind', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('a'), agent('skill'), agent('zoririduv')]))
  const saved = service({ ...list(), '/api/skills': () => Response.json({ items: [{ slug: 'skill' }] }) })
  await agentStore.loadAgents()
  expect(ids()).toEqual(['a'])
  // The hidden character is held back by `show` alone, so it moves to the service although the
  // list leaves it out.
  expect(saved).toEqual(['a', 'zoririduv'])
})

test('an agent of an earlier version that was deleted on another device, or by a reset, doesn’t move back', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify(['deleted', 'reset', 'own'].map((id) => agent(id))))
  // Without an answer about ended agents the move fails before its first save: moving them anyway
  // could bring back what the user deleted. The old list is only shown.
  const moved = service({ ...list(), '/deleted': () => refused(500) })
  await agentStore.loadAgents()
  expect(moved).toEqual([])
  // The move leaves out all that is in `ended`, so a reset counts as much as a delete: of three
  // old agents only `own` remains.
  const deleted = { deleted: ['deleted'], ended: ['deleted', 'reset'] }
  const saved = service({ ...list(), '/deleted': () => Response.json(deleted) })
  // Showing the old list has set `loaded`, so without `force` nothing would be asked again.
  await agentStore.loadAgents(true)
  expect(ids()).toEqual(['own'])
  expect(saved).toEqual(['own'])
})

test('a service that can’t tell of deleted agents gets those of earlier versions all the same', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('old')]))
  // A 404 means that the service doesn't know the question, and is read as "none ended"; the 500
  // above stops the move instead.
  const saved = service({ ...list(), '/deleted': () => new Response('Not Found', { status: 404 }) })
  await agentStore.loadAgents()
  expect(saved).toEqual(['old'])
})

test('the agents that every account begins with don’t keep those of earlier versions out', async () => {
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('old'), agent('starter')]))
  // `only_starters` makes a list with entries count as having none of the user's. The old copy of
  // `starter` is dropped by its id, so it is neither saved again nor shown twice.
  const saved = service({ '/list': () => Response.json({ agents: [agent('starter')], only_starters: true }) })
  await agentStore.loadAgents()
  expect(ids()).toEqual(['old', 'starter'])
  expect(saved).toEqual(['old'])
})

test.each([
  ['an error with a body', () => Response.json({ error: '请先登录' }, { status: 500 })],
  ['an answer without a list', () => Response.json({})],
  ['a page that is no answer', () => new Response('<html>')],
])('%s neither empties the list nor moves old agents', async (_what, answer) => {
  // Each answer makes `fetchAgents` throw in its own way: by its status, by the missing array, or
  // because the body isn't JSON.
  const saved = service({ '/list': answer })
  await agentStore.loadAgents()
  expect(agentStore).toMatchObject({ loaded: false, loading: false })
  localStorage.setItem('wx_my_agents', JSON.stringify([agent('old')]))
  // Needs no `force`, since the failed load left `loaded` false. This time there is an old list to
  // fall back on, which is shown but not sent.
  await agentStore.loadAgents()
  expect(ids()).toEqual(['old'])
  expect(saved).toEqual([])

  service(list(agent('a')))
  await agentStore.loadAgents(true)
  // Once a list has come, a failed load passes over the older `wx_my_agents`, so `a` stays and
  // `old` doesn't return.
  service({ '/list': answer })
  await agentStore.loadAgents(true)
  expect(ids()).toEqual(['a'])
})

test('a saved agent takes its old place or the first one, and doesn’t stand for the whole list', async () => {
  service(list(agent('a'), agent('b')))
  // Puts `c` into the list but leaves `loaded` false, so the next load still asks the service,
  // whose two agents then replace it.
  await agentStore.saveAgent(agent('c'))
  await agentStore.loadAgents()
  expect(ids()).toEqual(['a', 'b'])
  await agentStore.saveAgent(agent('b', { remark: '小 b' }))
  await agentStore.saveAgent(agent('d'))
  expect(ids()).toEqual(['d', 'a', 'b'])
  expect(agentStore.getAgentById('b')?.remark).toBe('小 b')
})

test('a refused delete keeps the agent, a done one also drops it from the old list', async () => {
  const old = [agent('a'), agent('b')]
  localStorage.setItem('wx_my_agents', JSON.stringify(old))
  // Comes with HTTP status 200, so nothing is thrown: only the `status` in the body keeps the
  // agent, its favourite and its old record.
  const refusal = { status: 'error', error: '稍后再试' }
  service({ ...list(...old), '/delete': () => Response.json(refusal) })
  await agentStore.loadAgents()
  favoritesStore.add('agent', 'a')
  expect(await agentStore.deleteAgent('a')).toEqual(refusal)
  expect(favoritesStore.has('agent', 'a')).toBe(true)
  expect(ids()).toEqual(['a', 'b'])

  service({})
  await agentStore.deleteAgent('a')
  expect(ids()).toEqual(['b'])
  expect(favoritesStore.has('agent', 'a')).toBe(false)
  expect(JSON.parse(localStorage.getItem('wx_my_agents') ?? '')).toEqual([agent('b')])
})

test.each([
  ['lost', [agent('b')], 'ok'],
  ['never sent', [agent('a'), agent('b')], 'failed'],
])('a delete that was %s is told by what the service still lists', async (_what, left, told) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  service({ ...list(agent('a'), agent('b')) })
  await agentStore.loadAgents()
  service({ ...list(...left), '/delete': () => Promise.reject(new TypeError('Failed to fetch')) })
  // The rejection is caught right away, since it comes while the timers run, before `reply` is
  // awaited, and would otherwise count as unhandled.
  const reply = agentStore.deleteAgent('a').catch(() => ({ status: 'failed' }))
  await vi.advanceTimersByTimeAsync(20_000)
  // After a failed delete the store loads the list again: if `a` is gone from it, only the answer
  // was lost and the delete is done; if it's still there, the failure is passed on.
  expect([await reply, ids()]).toEqual([{ status: told }, left.map(({ id }) => id)])
})

test('the chat of an agent that another device has deleted goes here, too, and no other chat does', async () => {
  const chats = ['a', 'deleted', 'unknown'].map((id) => `rerev_private_chat_${id}`)
  for (const key of chats) localStorage.setItem(key, '[1]')
  favoritesStore.add('agent', 'deleted')
  // The service is asked about chats whose agent isn't listed. It names only `deleted`, so the
  // chat of `unknown` stays: not being listed is no proof of a delete.
  service({ ...list(agent('a')), '/deleted': () => Response.json({ deleted: ['deleted'] }) })
  await agentStore.loadAgents()
  const left = () => chats.filter((key) => localStorage.getItem(key))
  // `loadAgents` doesn't wait for this clearing, so the test has to.
  await vi.waitFor(() => expect(left()).toEqual(['rerev_private_chat_a', 'rerev_private_chat_unknown']))
  expect(favoritesStore.has('agent', 'deleted')).toBe(false)
})

test('a list that comes after another account took over is dropped', async () => {
  let answer = (_response: Response) => {}
  service({ '/list': () => new Promise((resolve) => (answer = resolve)) })
  const loading = agentStore.loadAgents()
  await vi.waitFor(() => expect(agentStore.loading).toBe(true))
  // Raises `owner` while the answer is still out. The late list is then dropped, and the old load
  // no longer touches `loading`, which could by now belong to the next account's load.
  agentStore.reset()
  answer(Response.json({ agents: [agent('of the former user')] }))
  await loading
  expect(agentStore).toMatchObject({ agents: [], loaded: false, loading: false })
})

test('changes to an agent are sent with its whole record, one after another, and shown in the list', async () => {
  const first = heldAnswer()
  const { bodies, answer } = fakeService({
    '*/list': { agents: [agent('a', { setting: '面包师' })] },
    '*/save': first.answer,
  })
  await agentStore.loadAgents()
  const changes = [
    agentStore.patchAgent('a', { remark: '小 a' }),
    agentStore.patchAgent('a', { noGreet: true }),
  ]
  // Only one save is out while its answer is held, since the second patch waits in the queue
  // behind it.
  await vi.waitFor(() => expect(bodies('*/save')).toHaveLength(1))
  // Set before the first answer is given, because the second save goes out as soon as the first is
  // done.
  answer({ '*/save': { status: 'ok' } })
  first.give({ status: 'ok' })
  await Promise.all(changes)
  // The second record already holds the first one's `remark`, as each patch reads the agent when
  // its turn comes. `changed` names just the fields of its own patch.
  expect(bodies('*/save')).toEqual([
    { agent: agent('a', { setting: '面包师', remark: '小 a' }), changed: ['remark'] },
    { agent: agent('a', { setting: '面包师', remark: '小 a', noGreet: true }), changed: ['noGreet'] },
  ])
  expect(agentStore.agents).toEqual([agent('a', { setting: '面包师', remark: '小 a', noGreet: true })])
})

test('an agent whose record is not known is not saved over', async () => {
  // Saving replaces the whole record, so a patch without a known one would leave the agent with a
  // single field. It ends in an error before anything is sent.
  const { sent } = fakeService({ '*/list': refused(500), '*/save': { status: 'ok' } })
  expect(await agentStore.patchAgent('a', { remark: '小 a' })).toMatchObject({ status: 'error' })
  expect(sent('*/save')).toEqual([])
})
