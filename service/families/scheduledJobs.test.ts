/*
 * Checks that scheduled work for one account survives trouble with another: damaged rows, wording
 * that throws and a model that does not answer. Two accounts are set up alike through the API, the
 * first one's rows are broken or its work is left hanging, and the scheduler is then ticked by
 * hand. Time moves only when a test sets the clock, so what is due at a tick is decided by the
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testPeer } from '../engines/testPeer.ts'
import { scheduler } from '../scheduler.ts'
import { characters } from '../store/characters/characters.ts'
import { plannedMessages } from '../store/chats/plannedMessages.ts'
import { lifeDrafts } from '../store/life/lifeDrafts.ts'
import type { Store } from '../store/store.ts'
import { testService } from '../testService.ts'
import { DAY_MS, MINUTE_MS } from '../time.ts'

beforeEach(() => {
  // Only Date is faked. Real timers keep running, which the polling and the requests to the test
  // peer need.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 7, 12) })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** Two accounts that have each sent these requests for an agent; `damage` then breaks the rows of the first. */
async function twoAccounts(requests: [string, object][], environment: NodeJS.ProcessEnv = {}) {
  const { service, store, browser, logIn } = testService(environment)
  const [first, second] = [logIn(), logIn()]
  for (const call of [browser(first), browser(second)]) {
    await call('/api/agent/profile/save', { agent: { id: 'a1', name: '晚' } })
    for (const [path, body] of requests) await call(path, body)
  }
  return {
    first: browser(first),
    second: browser(second),
    store,
    accounts: [first.account, second.account],
    // Builds a scheduler for every call on the same service, so a second tick can start while an
    // earlier one is still waiting.
    tick: (signal?: AbortSignal) => scheduler(service).tick(signal),
    damage: (update: string) =>
      store.db
        .prepare(`${update} where character_id in (select id from character where account_id = ?)`)
        .run(first.account),
  }
}

test("one account's damaged character holds up nobody else's messages and posts", async () => {
  const { second, tick, damage } = await twoAccounts([
    ['/api/proactive/settings', { global_enabled: true, agents: { a1: true } }],
    ['/api/proactive/schedule/a1/task', { time: '09:00', content: '该起床了' }],
    ['/api/moments/enable', { agent_id: 'a1' }],
  ])
  // A lone brace is not valid JSON, so reading this agent's record fails.
  damage("update agent set record = '{'")
  // The clock goes from noon on 7 January to noon on the 8th. The 09:00 task was set after that
  // hour had passed, so its first turn is on the morning in between.
  vi.setSystemTime(Date.now() + DAY_MS)
  await tick()
  expect((await second('/api/proactive/collect')).messages).toMatchObject([{ content: '该起床了' }])
  expect((await second('/api/user/credits/ledger')).log).toContainEqual(
    expect.objectContaining({ category: 'moments' }),
  )
})

test('a life whose wording throws stops generating, and the model is not asked for it again', async () => {
  const { peer, environment } = await testPeer()
  const { first, second, tick, damage } = await twoAccounts([['/api/agent/life/a1/enable', {}]], environment)
  // The state stays valid JSON but lacks its diary, so the failure comes from using the state and
  // not from parsing it.
  damage("update life set state = json_remove(state, '$.diary')")
  await tick()
  for (const call of [first, second]) expect((await call('/api/agent/life/a1')).generating).not.toBe(true)
  // Counted after the first tick rather than written as a fixed number: what matters is that the
  // tick ten seconds later adds nothing.
  const asked = peer.getRequests().length
  vi.setSystemTime(Date.now() + 10_000)
  await tick()
  expect(peer.getRequests()).toHaveLength(asked)
})

test("a failed job's message, which may quote stored data, shows in nobody else's diagnostics", async () => {
  const { second, tick, damage } = await twoAccounts([
    ['/api/proactive/settings', { global_enabled: true, agents: { a1: true } }],
  ])
  // This is not JSON, and the message of a parse error can quote the text it stumbled over, which
  // is how stored data could get into a log.
  damage("update agent set record = '我的秘密'")
  vi.setSystemTime(Date.now() + DAY_MS)
  await tick()
  const { errors } = await second('/api/diagnostics/errors')
  expect(errors).toContainEqual(expect.objectContaining({ source: 'job proactive days' }))
  // The whole list is searched as one string, so the secret would be found in whichever field it
  // turned up.
  expect(JSON.stringify(errors)).not.toContain('我的秘密')
})

test.each([
  {
    work: 'planned chat',
    request: ['/api/proactive/settings', { global_enabled: true, agents: { a1: true } }],
    // Due at the current fake time, so it has to be called after the clock has been moved and
    // before the tick.
    makeDue: (store: Store, account: number) => {
      const id = store.use(characters).findCharacter(account, 'a1')?.id ?? 0
      store.use(plannedMessages).add(id, { kind: 'chat', due_at: Date.now() })
    },
  },
  {
    work: 'diary',
    request: ['/api/agent/life/a1/enable', {}],
    makeDue: (store: Store, account: number) => store.use(lifeDrafts).add(account, 'a1', '2026-01-07'),
  },
] as const)(
  "a hanging model holds up no other account's $work, and is asked once",
  async ({ request, makeDue }) => {
    const { environment } = await testPeer()
    const { store, accounts, tick } = await twoAccounts([[...request]], environment)
    // Runs while the peer still answers, so that work already due from the setup is not counted
    // among the hanging calls below.
    await tick()
    // Stays pending until its signal is aborted and then rejects, like a model that accepts a
    // request and goes silent.
    const hanging = vi.fn<typeof fetch>(
      (_address, init) => new Promise((_answer, fail) => init?.signal?.addEventListener('abort', fail)),
    )
    vi.stubGlobal('fetch', hanging)

    const stopping = new AbortController()
    const ticks: Promise<void>[] = []
    for (const account of accounts) {
      vi.setSystemTime(Date.now() + MINUTE_MS)
      makeDue(store, account)
      // Not awaited here: the tick may not settle before the abort, and the loop would never get
      // to the second account.
      ticks.push(tick(stopping.signal))
      // Expects one call after the first account and two after the second. The second call
      // therefore starts while the first is still hanging.
      await expect.poll(() => hanging.mock.calls.length).toBe(ticks.length)
    }
    stopping.abort()
    await Promise.all(ticks)
    // Had the second tick asked again for the first account's work, there would be three calls.
    expect(hanging).toHaveBeenCalledTimes(2)
  },
)
