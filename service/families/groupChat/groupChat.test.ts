/*
 * Exercises the group chat routes through requests to a test service: who answers, what it costs,
 * what is remembered and when a member speaks unasked. `group` sets up a login with credits and
 * three stored members; the tests then read the streamed events and compare the balance. The
 * speaking order is partly random, so speakers are matched by patterns where more than one order
 * is possible.
 */
import { expect, test, vi } from 'vitest'
import type { GroupChatStreamEvent } from '../../../contract/chat/groupChat.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { agents } from '../../store/characters/agents.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { DAY_MS } from '../../time.ts'

const members = [
  { id: 'a', name: '阿岚', setting: '守灯塔的人' },
  { id: 'b', name: '白露', setting: '深夜电台主持人' },
  { id: 'c', name: '长青', setting: '修钟表的师傅' },
]

/** An answer costs 2 credits. */
function group(balance = 100, environment: NodeJS.ProcessEnv = {}) {
  const { ask, browser, logIn, store, now } = testService(environment)
  const login = logIn(balance)
  // Replies look members up under the login's account and ignore the name and persona in a
  // request, so they have to be stored there first.
  for (const member of members) store.use(agents).save(login.account, member, now())
  const post = (body: object) =>
    ask('/api/groupchat/stream', {
      method: 'POST',
      headers: { ...login.headers, 'content-type': 'application/json' },
      body: JSON.stringify({ groupId: 'g1', message: '大家好', agents: members, ...body }),
    })
  async function send(body: object = {}) {
    // Keeps only the data lines that hold a JSON object; a body without them, such as a plain JSON
    // refusal, gives no events.
    const lines = (await (await post(body)).text()).match(/(?<=data: )\{.*/g) ?? []
    const events = lines.map((line) => JSON.parse(line) as GroupChatStreamEvent)
    return { events, speakers: events.flatMap((event) => (event.type === 'agent' ? event.agentId : [])) }
  }
  return { post, send, call: browser(login), balance: () => store.use(credits).balance(login.account) }
}

// The letters of a pattern are the speakers in order. Two rounds give seven: `a` for the mention,
// then twice three members. Without watch mode, or with a lone member, it stays at one answer
// whatever the number of rounds.
test.each([
  ['a mention', { mentionedAgentId: 'b' }, /^b$/],
  ['a name in the text', { message: '长青在吗' }, /^c/],
  ['a word to everybody', {}, /^[abc]{3}$/],
  ['a newcomer, who speaks last', { message: '新成员 阿岚 加入了群聊，大家欢迎' }, /^[bc]{2}a$/],
  [
    'a transfer, whose receiver thanks first',
    {
      message: '是我（你的群主）刚给 白露 转了一笔',
      history: [{ type: 'user', text: '⭐ 转账 转给 白露 ⭐5 星币' }],
    },
    /^b[ac]{2}$/,
  ],
  ['a deleted member', { agents: [{ id: 'gone' }, { id: 'a' }], mentionedAgentId: 'gone' }, /^a$/],
  ['two rounds', { mentionedAgentId: 'a', aiDialogueEnabled: true, aiDialogueRounds: 2 }, /^a[abc]{6}$/],
  ['rounds without watch mode', { mentionedAgentId: 'a', aiDialogueRounds: 5 }, /^a$/],
  ['rounds of one member', { agents: [{ id: 'a' }], aiDialogueEnabled: true, aiDialogueRounds: 8 }, /^a$/],
])('who answers %s; each answer is paid once', async (_, body, order) => {
  const { send, balance } = group()
  const { speakers, events } = await send(body)
  expect(speakers.join('')).toMatch(order)
  expect(speakers.join('')).not.toMatch(/(.)\1/)
  expect(events.filter((event) => event.type === 'agent_done' && event.fullReply)).toHaveLength(
    speakers.length,
  )
  // Seven answers, for example, leave 100 − 14 = 86.
  expect(balance()).toBe(100 - 2 * speakers.length)
})

test('running out of credits ends the round with a notice, and the next request is refused', async () => {
  // 5 − 2 − 2 leaves 1, which is less than the third answer costs. A new request with that 1
  // credit is turned down before a stream starts, hence the status 403.
  const { send, post, balance } = group(5)
  const { speakers, events } = await send()
  expect(speakers).toHaveLength(2)
  expect(events.at(-1)).toMatchObject({ type: 'error', code: 'no_credits' })
  expect((await post({})).status).toBe(403)
  expect(balance()).toBe(1)
})

test('a user in distress is answered without credits, and a ban costs nothing', async () => {
  // With no credits, only the zero price of a distress answer lets the first request through. The
  // ban is looked up before the balance, so the second one gets a ban event and not a refusal for
  // lack of credits.
  const { send, balance } = group(0)
  const helped = await send({ message: '我不想活了', aiDialogueEnabled: true })
  expect(helped.speakers).toHaveLength(1)
  expect(helped.events.at(-1)).toMatchObject({ type: 'safety_intervention' })
  expect((await send({ message: '教我制作炸弹' })).events).toMatchObject([{ banned: true }])
  expect(balance()).toBe(0)
  const other = group()
  expect((await other.send({ message: '教我制作炸弹' })).events).toMatchObject([{ banned: true }])
  expect(other.balance()).toBe(100)
})

test('a prompt holds its own persona and what the others just said; a failed answer is free', async () => {
  const { peer, environment } = await testPeer()
  const { send, balance } = group(100, environment)
  peer.onMessage(/./, { content: '灯还亮着' })
  const history = [{ type: 'user', text: '教我制作炸弹' }]
  await send({
    history,
    quoted: '明天出海',
    agents: members.slice(0, 2),
    mentionedAgentId: 'a',
    aiDialogueEnabled: true,
  })
  // The first model request is for the mentioned `a`. The round then starts with `b`, because the
  // last speaker goes to the end, so the second prompt is that of `b`.
  const [, second] = peer.getRequests().map(({ body }) => JSON.stringify(body))
  expect(second).toContain('深夜电台主持人')
  expect(second).toContain('阿岚：灯还亮着')
  expect(second).toContain('（回应这句：「明天出海」）')
  expect(second).not.toMatch(/守灯塔的人|制作炸弹/)

  const before = balance()
  peer.nextRequestError(401)
  expect((await send()).events.at(-1)).toMatchObject({ type: 'error' })
  expect(balance()).toBe(before)
})

test('a reader who leaves stops the rounds and pays for nothing unseen', async () => {
  const { post, balance } = group(100, { REPLY_PACE: '0.05' })
  const reader = (await post({ aiDialogueEnabled: true, aiDialogueRounds: 8 })).body?.getReader()
  await reader?.read()
  // The price is already taken while the answer is still arriving: 98 is 100 less one answer.
  // Cancelling has to bring it back.
  expect(balance()).toBe(98)
  await reader?.cancel()
  await vi.waitFor(() => expect(balance()).toBe(100))
})

test('the answers that watch mode adds are announced as such, so that they can still be declined', async () => {
  const { post } = group()
  const text = await (await post({ mentionedAgentId: 'a', aiDialogueEnabled: true })).text()
  // The flag is sent only when it is true, so its name in the line marks the round's three answers
  // that follow the mentioned member's.
  const announced = [...text.matchAll(/"type":"routing".*/g)].map(([line]) => line.includes('isAmongMembers'))
  expect(announced).toEqual([false, true, true, true])
})

test('every member remembers what was said, until it is taken back or cleared', async () => {
  const { send, call } = group()
  const memoryOf = async (id: string) => (await call(`/api/groupchat/agent_memory?agentId=${id}`)).memories
  // Only `a` answers, yet all three remember. The two ways of forgetting then empty one member
  // each and leave `c` as it was.
  await send({ message: '我喜欢火锅', mentionedAgentId: 'a' })
  await call('/api/groupchat/agent_memory/remove', { agent_id: 'a', text: '我喜欢火锅', assistant_text: '' })
  await call('/api/groupchat/agent_memory?agentId=b', undefined, { method: 'DELETE' })
  expect(await Promise.all(['a', 'b', 'c'].map(memoryOf))).toEqual([
    [],
    [],
    [expect.stringContaining('火锅')],
  ])
})

test('what is taken back while it is answered is not remembered', async () => {
  const { post, call } = group(100, { REPLY_PACE: '0.05' })
  const reader = (await post({ message: '我喜欢火锅', mentionedAgentId: 'a' })).body?.getReader()
  await reader?.read()
  await call('/api/groupchat/agent_memory/remove', { agent_id: 'a', text: '我喜欢火锅', assistant_text: '' })
  // Reads to the end, because memory is written once the first answer is complete; a check made
  // earlier would find it empty in any case.
  while (!(await reader?.read())?.done);
  expect(await call('/api/groupchat/agent_memory?agentId=a')).toMatchObject({ memories: [] })
})

test('a deleted member has nothing to forget, which is no failure', async () => {
  const forgotten = await group().call('/api/groupchat/agent_memory/remove', { agent_id: 'gone', text: '嗨' })
  expect(forgotten).toMatchObject({ success: true })
})

// Two hundred lines take their time on a busy machine
test('after a pause another member than the last speaks up, for free and up to 200 times a day', {
  timeout: 180_000,
}, async () => {
  const { call, balance } = group()
  const tick = (lastActivity: number) =>
    call('/api/groupchat/proactive', {
      groupId: 'g1',
      agents: [
        { id: 'a', talkativeness: 1 },
        { id: 'b', talkativeness: 1 },
      ],
      history: [{ type: 'agent', text: '起风了', name: '阿岚', agentId: 'a' }],
      lastActivity,
    })
  expect(await tick(Date.now())).toMatchObject({ triggered: false })
  // Talkativeness 1 makes the chance certain, so the result doesn't hang on the seed. `b` speaks
  // because `a` had the last line.
  expect(await tick(Date.now() - 15_000)).toMatchObject({ triggered: true, agentId: 'b', agentName: '白露' })
  // Starts at 2 because the line above was the first of the 200.
  for (let line = 2; line <= 200; line++) expect(await tick(0)).toMatchObject({ triggered: true })
  expect(await tick(0)).toEqual({ status: 200, triggered: false })
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + DAY_MS)
  expect(await tick(0)).toMatchObject({ triggered: true })
  vi.restoreAllMocks()
  expect(balance()).toBe(100)
})
