/*
 * Checks what becomes of the price of a turn that gets no reply, because the character is deleted,
 * the process stops or the model runs on. The first two cases accept a turn directly, while the
 * last goes through the send route with a test peer as the model. Each test builds its own service
 * and compares the balance with the 10 credits at the start.
 */
import { expect, test } from 'vitest'
import { testPeer } from '../../engines/testPeer.ts'
import { scheduler } from '../../scheduler.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { MINUTE_MS } from '../../time.ts'
import { conversations } from './conversations.ts'

const BALANCE = 10

async function chats(environment: NodeJS.ProcessEnv = {}) {
  const { service, store, browser, logIn } = testService(environment)
  const login = logIn(BALANCE)
  const call = browser(login)
  await call('/api/skills', { slug: 'skill' })
  await call('/api/agent/profile/save', { agent: { id: 'agent', name: '晚' } })
  const balance = () => store.use(credits).balance(login.account)

  /** A turn that is paid and has no reply yet. */
  function beginTurn(key: string) {
    const character = store.use(characters).findCharacter(login.account, key) as StoredCharacter
    // Accepting takes the price and records the turn but starts no reply, which is the state that
    // a crash leaves behind.
    conversations(service).accept(character, { id: 'turn', text: '你好', search: false, extras: {} })
    // Without this check, a turn that cost nothing would pass the refund tests.
    expect(balance()).toBeLessThan(BALANCE)
  }
  return { service, call, balance, beginTurn }
}

test.each([
  ['skill', '/api/skills/skill', undefined, 'DELETE'],
  ['agent', '/api/agent/profile/delete', { agentId: 'agent' }, 'POST'],
])('deleting the %s before it has answered gives the price back', async (key, path, body, method) => {
  const { call, balance, beginTurn } = await chats()
  beginTurn(key)
  await call(path, body, { method })
  expect(balance()).toBe(BALANCE)
})

// refundLost passes over characters that are not agents; a skill's open turn is resumed by pending
// instead.
test.each([
  ['agent', 'is refunded', true],
  ['skill', 'waits for its chat to be opened', false],
])("after a crash the %s's turn %s", async (key, _outcome, isRefunded) => {
  const { service, balance, beginTurn } = await chats()
  beginTurn(key)
  await scheduler(service).tick()
  expect(balance()).toBeLessThan(BALANCE)
  // Eleven minutes exceed the ten after which a turn counts as lost. At the first tick the turn is
  // still fresh, so it stays paid.
  service.now = () => Date.now() + 11 * MINUTE_MS
  await scheduler(service).tick()
  expect(balance() === BALANCE).toBe(isRefunded)
})

test('a model that never stops is cut off, and its turn is free', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage('你好', { content: '哈'.repeat(50_000) }, { chunkSize: 5000 })
  const { call, balance } = await chats(environment)
  expect(await call('/api/chat/skill/send', { message: '你好' })).toMatchObject({ status: 502 })
  expect(balance()).toBe(BALANCE)
})
