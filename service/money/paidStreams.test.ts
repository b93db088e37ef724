/*
 * Checks what streamed replies cost when requests are repeated, cut off, broken or followed by
 * clearing the chat. Each test gets its own account with 100 credits from `caller`, sends through
 * the real routes and compares the balance, where one reply costs 2. Tests that need control over
 * the model's pace or failure start a peer and hand its environment to the service.
 */
import { expect, test, vi } from 'vitest'
import { testPeer } from '../engines/testPeer.ts'
import { agents } from '../store/characters/agents.ts'
import { credits } from '../store/money/credits.ts'
import { testService } from '../testService.ts'

const lin = { id: 'lin', name: '小林' }
const card = { role: 'user', content: '⭐ 转账 ⭐5 星币' }

/** Every way of asking for a streamed reply, without the id that the client gives to an ordinary send. */
const streams: [string, string, object][] = [
  ['a group', '/api/groupchat/stream', { groupId: 'g', message: '大家好', agents: [lin] }],
  ['a card reply', '/api/agent/private_chat', { agent: lin, message: '谢谢对方', history: [card] }],
  [
    'an agent held elsewhere',
    '/api/agent/private_chat',
    { agent: { id: 'far', name: '远山' }, message: '你好' },
  ],
  ['a call', '/api/chat/lin/stream_voice', { message: '你好' }],
]

/**
 * Only `lin` is saved as an agent here, so the agent `far` in the streams above is known to the
 * service from the request alone.
 */
function caller(path: string, body: object, environment = {}) {
  const { ask, logIn, store, now } = testService(environment)
  const login = logIn(100)
  store.use(agents).save(login.account, lin, now())
  return {
    balance: () => store.use(credits).balance(login.account),
    clear: () => ask('/api/chat/lin/clear', { method: 'POST', headers: login.headers }),
    /** What a page that comes back shows of a reply under way. */
    pending: async () => (await ask('/api/chat/lin/pending', { headers: login.headers })).text(),
    // Sends with the same key count as repeats of one request, so a test that wants a second reply
    // must pass another key. `more` replaces fields of the body, such as its history.
    send: (key = 'one', more = {}) =>
      ask(path, {
        method: 'POST',
        headers: { ...login.headers, 'idempotency-key': key },
        body: JSON.stringify({ ...body, ...more }),
      }),
  }
}

/**
 * Joins the pieces of a streamed reply. Events of other types don't match, so an answer without
 * words gives an empty string.
 */
const wordsIn = (lines: string) =>
  [...lines.matchAll(/"type":"content","content":"(.*?)"\}/g)].map(([, words]) => words).join('')

test.each(streams)(
  '%s: repeats of one request, at once and later, get one paid reply, also after the chat went on',
  async (_, path, body) => {
    const { send, balance } = caller(path, body)
    const read = async (more?: object) => wordsIn(await (await send('one', more)).text())
    // The same key with a longer history, as a client would send it after the chat went on. It
    // must still get the first reply.
    const later = { history: [{ type: 'user', role: 'user', text: '早', content: '早' }, card] }
    const [first, ...others] = [...(await Promise.all([read(), read(), read()])), await read(later)]
    expect(first).not.toBe('')
    expect(others).toEqual([first, first, first])
    expect(balance()).toBe(98)
  },
)

/** Reads until the first words have come, and hangs up. */
async function cutOff(response: Response) {
  const reader = response.body?.getReader()
  let lines = ''
  // Words are looked for in the whole text so far, since one read may end in the middle of an
  // event.
  while (!wordsIn(lines)) lines += Buffer.from((await reader?.read())?.value ?? []).toString()
  await reader?.cancel()
}

test.each(streams)(
  '%s: a reply that is cut off once it has begun is paid, and a repeat gets it whole; a broken one is free',
  async (_, path, body) => {
    const { peer, environment } = await testPeer()
    const { send, balance } = caller(path, body, environment)
    const words = '灯还亮着，你慢慢走，我在门口等你。'
    const slowly = { chunkSize: 2, latency: 10 }
    // Without the thought, a model's first answer would come in one piece
    peer.onMessage(/./, { content: `<think>嗯</think>${words}` }, { ...slowly, truncateAfterChunks: 14 })
    // Some words did arrive before the stream broke, but the hold is released, so the balance is
    // back at 100.
    expect(wordsIn(await (await send()).text())).not.toBe('')
    expect(balance()).toBe(100)

    peer.clearFixtures()
    peer.onMessage(/./, { content: words }, slowly)
    await cutOff(await send())
    // The reply may still be being written after the reader left, so the repeat is asked until it
    // has the whole text.
    await vi.waitFor(async () => expect(wordsIn(await (await send()).text())).toBe(words))
    // At least three sends led to two requests: the repeat got its reply without asking the model
    // again.
    expect([balance(), peer.getRequests().length]).toEqual([98, 2])
  },
)

test('clearing a chat in the middle of a reply gives nothing back for what was read', async () => {
  const { peer, environment } = await testPeer()
  const { send, clear, balance } = caller(
    '/api/agent/private_chat',
    { agent: lin, message: '你好' },
    environment,
  )
  peer.onMessage(/./, { content: '灯还亮着，你慢慢走，我在门口等你。' }, { chunkSize: 2, latency: 30 })
  // The first words have reached the reader before the chat is cleared, and that is what keeps the
  // 2 credits charged.
  await cutOff(await send())
  expect((await clear()).status).toBe(200)
  expect(balance()).toBe(98)
})

test('a reply that was read while it was written stays paid when its message is taken back', async () => {
  const { peer, environment } = await testPeer()
  const { send, clear, pending, balance } = caller('/api/chat/lin/send', { message: '你好' }, environment)
  peer.onMessage(/./, { content: '灯还亮着，你慢慢走，我在门口等你。' }, { chunkSize: 2, latency: 50 })
  await send('first') // The first answer of a model comes in one piece
  const answer = send('second')
  // Clearing must fall in the middle of the second reply, so the test waits until its first
  // character shows as pending.
  await vi.waitFor(async () => expect(await pending()).toContain('灯'), { interval: 10 })
  await clear()
  await answer
  // Two replies at 2 each: 100 - 2 - 2. The second send is awaited first, so that its charge is
  // final when the balance is read.
  expect(balance()).toBe(96)
})
