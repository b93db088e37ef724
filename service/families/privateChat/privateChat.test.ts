/*
 * Tests the private chat from outside, mostly through its HTTP interface, with a test service per
 * test and a scripted model peer where prompts or failures matter. One helper logs in, saves a
 * character and returns functions that send a message, hand over a device's list and read the
 * stored copy. Many tests play several devices with different views of one chat: message ids and
 * times decide which lines are kept, replaced or refused. Others check credits, free trials,
 * memory and what reaches the model's prompt.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Agent } from '../../../contract/characters/agent.ts'
import type { CopiedMessage, PrivateChatStreamEvent } from '../../../contract/chat/privateChat.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { firstRoles } from '../../seeds/plaza/roles.ts'
import { agents } from '../../store/characters/agents.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { messages } from '../../store/chats/messages.ts'
import { localDay } from '../../store/localTime.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { DAY_MS } from '../../time.ts'
import { earlierLines } from './lines.ts'

/**
 * Each call gives a service, an account and a character 'a1'. The account starts with 10 credits
 * unless a test says otherwise.
 */
function talk(environment: NodeJS.ProcessEnv = {}, balance = 10) {
  const { ask, browser, logIn, store, now } = testService(environment)
  const login = logIn(balance)
  const character = store
    .use(agents)
    .save(login.account, { id: 'a1', name: '晚', setting: '深夜电台主持人' }, now())
  const call = browser(login)
  const sentAt = now()
  // Posts with the defaults all count as the same send, since they share one `client_msg_id`; a
  // test that wants a second turn passes another. Ids are the time in milliseconds times 1000.
  // Passing `message_id: undefined` plays a client without ids, because JSON leaves the field out.
  const post = (body: object) =>
    ask('/api/agent/private_chat', {
      method: 'POST',
      headers: { ...login.headers, 'content-type': 'application/json' },
      body: JSON.stringify({
        agent: { id: 'a1' },
        message: '你好',
        client_msg_id: `pc-${sentAt}-x`,
        message_id: sentAt * 1000,
        ...body,
      }),
    })
  return {
    store,
    character,
    call,
    post,
    sentAt,
    balance: () => store.use(credits).balance(login.account),
    send: async (body: object = {}) => {
      // Takes the JSON of each event in the stream. An answer without events gives an empty list
      // instead of an error.
      const lines = (await (await post(body)).text()).match(/(?<=data: )\{.*/g) ?? []
      return lines.map((line) => JSON.parse(line) as PrivateChatStreamEvent)
    },
    // What one device reports: its messages, and optionally the ids it removed or the id up to
    // which it cleared the chat.
    tell: (list: CopiedMessage[], taken: { removed_ids?: number[]; cleared?: number } = {}) =>
      call('/api/agent/history/import', { agentId: 'a1', messages: list, ...taken }),
    copy: async (query = '') =>
      (await call(`/api/agent/history?agentId=a1${query}`)).messages as CopiedMessage[],
  }
}
/**
 * Events without content, such as the final one, add nothing to the text.
 */
const textOf = (events: PrivateChatStreamEvent[]) =>
  events.map((event) => ('content' in event ? event.content : '')).join('')

test('a picture goes with its private chat, whether that is cleared or its character deleted', async () => {
  const { call, tell, store } = talk()
  const upload = async () => {
    const form = new FormData()
    // In latin1 the first character stays the single byte 0x89, so the file begins with the PNG
    // signature. UTF-8 would make two bytes of it.
    form.append('image', new Blob([Buffer.from('\x89PNG\r\n\x1a\n0000', 'latin1')]), 'a.png')
    const answer = await call('/api/agent/upload_image?agentId=a1', undefined, { method: 'POST', body: form })
    return String(answer.url)
  }
  const kept = () => store.db.prepare("select id from file where purpose = 'uploaded'").all().length
  // Two uploads: the first is sent in a message, the second stays unsent.
  const [sent, waiting] = [await upload(), await upload()]
  await tell([{ id: 5000, ts: 5, role: 'user', content: '看', images: [sent] }])
  expect([waiting.startsWith('/api/image/uploaded/'), kept()]).toEqual([true, 2])
  // Clearing up to 9000 covers message 5000 and takes its picture along. The unsent picture stays
  // until the character itself is deleted.
  await tell([], { cleared: 9000 })
  expect(kept()).toBe(1)
  await call('/api/agent/profile/delete', { agentId: 'a1' })
  expect(kept()).toBe(0)
})

test('the chat of a deleted character that is made anew doesn’t come back from another device', async () => {
  const { call, tell, copy } = talk()
  const said = (id: number, content: string): CopiedMessage => ({ id, ts: id / 1000, role: 'user', content })
  const [old, removed] = [said(5000, '旧的'), said(6000, '撤回的')]
  await tell([old, removed])
  await tell([], { removed_ids: [removed.id] })
  // Two rounds, so the old messages must stay refused after more than one deletion. The fresh ids
  // are lower than the old ones, which shows that the refusal doesn't simply go by the highest id
  // seen.
  for (const fresh of [said(3000, '新的'), said(4000, '更新的')]) {
    await call('/api/agent/profile/delete', { agentId: 'a1' })
    await call('/api/agent/profile/save', { agent: { id: 'a1', name: '晚' } })
    expect(await tell([old, removed, fresh])).toMatchObject({ refused: [old.id, removed.id] })
    expect(await copy()).toMatchObject([fresh])
  }
})

test("a model's pieces are passed on, and a repeated send is answered and charged once", async () => {
  const { peer, environment } = await testPeer()
  // Small pieces, so that the count of events below shows the reply being passed on as it arrives.
  peer.onMessage(/你好/, { content: '晚上好。今天怎么样？' }, { chunkSize: 3 })
  const { call, send, balance } = talk(environment)
  await call(
    '/api/user/weather',
    { date: localDay(Date.now()), city: '杭州', temp: 0, condition: '小雪' },
    { method: 'PUT' },
  )
  const body = {
    history: [{ role: 'assistant', content: '只在屏幕上的话' }],
    music_context: '正在听《竹纸》',
  }
  const events = await send(body)
  expect(events.length).toBeGreaterThan(3)
  expect(events.at(-1)).toMatchObject({ type: 'done' })
  // One sample from each source of the prompt: the character's setting, the weather, the request's
  // history and the music.
  for (const known of ['深夜电台主持人', '杭州，小雪，0℃', '只在屏幕上的话', '正在听《竹纸》'])
    expect(JSON.stringify(peer.getLastRequest()?.body)).toContain(known)
  expect([textOf(events), textOf(await send(body))]).toEqual(Array(2).fill('晚上好。今天怎么样？'))
  // The peer was asked once and 10 credits became 8, so the repeated send got the stored answer.
  expect([peer.getRequests().length, balance()]).toEqual([1, 8])
})

test('a failed model gives the credits back, and the same send can be tried again', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/你好/, { content: '在。' })
  // Fails the first request only; the second send then gets the scripted reply.
  peer.nextRequestError(401)
  const { send, balance, copy } = talk(environment)
  const body = { images: ['/api/image/uploaded/x.png'] }
  expect(await send(body)).toMatchObject([{ type: 'error' }])
  expect(balance()).toBe(10)
  expect(textOf(await send(body))).toBe('在。')
  // The question appears once, although it was sent twice.
  expect((await copy()).map(({ content }) => content)).toEqual(['你好', '在。'])
})

test('pictures cost two more, and too few credits refuse the send', async () => {
  const { post, send, balance } = talk({}, 5)
  // Two for the message and two for the picture leave 1 of the 5 credits.
  await send({ images: ['/api/image/uploaded/x.png'] })
  expect(balance()).toBe(1)
  // Needs an id of its own, or it would count as a repeat of the paid send and be answered for
  // nothing.
  const refusal = await post({ client_msg_id: 'other' })
  expect([refusal.status, await refusal.json()]).toMatchObject([
    403,
    { error: '积分不足', need: 2, credits: 1 },
  ])
})

test('a character that was deleted on another device answers and costs nothing', async () => {
  const { call, post, balance } = talk()
  await call('/api/agent/profile/delete', { agentId: 'a1' })
  expect((await post({})).status).toBe(404)
  expect(balance()).toBe(10)
})

test("only the plaza's roles can be tried for free, and nothing of it is stored", async () => {
  // With a balance of 0, any answer has to be a free one.
  const { post, send, balance, store } = talk({}, 0)
  for (const role of firstRoles(0)) store.use(plazaRoles).save(role)
  expect(textOf(await send({ agent: { id: 'plaza_vu-wenye', name: '客' }, free_trial: true }))).not.toBe('')
  // The account's own character can't be tried for free, and a plaza role without the trial flag
  // is no free line either.
  expect((await post({ free_trial: true })).status).toBe(400)
  expect((await post({ agent: { id: 'plaza_7', name: '客' } })).status).toBe(403)
  expect([balance(), store.db.prepare('select content from chat_message').all()]).toEqual([0, []])
})

test('a history of megabytes arrives unharmed, wherever its pieces are cut', async () => {
  const { call, copy } = talk()
  // Each sign group mixes characters of several bytes with a backslash, a quote and brackets, so a
  // cut can fall inside a character, an escape or a string. A group takes 14 bytes as JSON; at
  // least 60 of them in 3000 messages make over 2.5 MB. The varying lengths shift where the cuts
  // fall.
  const list = Array.from({ length: 3000 }, (_, ts) => ({
    role: 'user',
    content: '晚🌙\\"[{,'.repeat(60 + (ts % 7)),
    ts,
  }))
  const hand = (body: string) => call('/api/agent/history/import', {}, { body })
  const whole = JSON.stringify({ agentId: 'a1', messages: list })
  // One body lacks its end and the other has something after it. Both must be refused without
  // storing the messages that were readable.
  for (const broken of [whole.slice(0, -2), `${whole} 1`]) expect((await hand(broken)).status).toBe(400)
  expect(await copy()).toEqual([])
  await hand(whole)
  // Messages without an id get one from their time: 7 becomes 7000.
  expect(await copy()).toEqual(list.map((message) => ({ ...message, id: message.ts * 1000 })))
}, 30_000)

/**
 * `instead` holds the ids of the service's own lines that this bubble replaces.
 */
const said = (id: number, content: string, instead?: number[]): CopiedMessage => ({
  id,
  role: 'assistant',
  content,
  ts: Math.floor(id / 1000),
  instead,
})

test("a device's bubbles take the place of the service's reply, unless another device has got that already", async () => {
  const { send, tell, copy, sentAt } = talk()
  const question = sentAt * 1000
  // In the first turn nobody has fetched the service's reply before the bubbles arrive; in the
  // second another device has. The ids lie a second apart, so the turns don't mix.
  for (const [turn, isSeen] of [false, true].entries()) {
    const id = question + turn * 1_000_000
    const done = (await send({ message_id: id, client_msg_id: `pc-${turn}` })).find(
      ({ type }) => type === 'done',
    )
    // The ids under which the service stored its own version of the reply.
    const written = done && 'written' in done ? done.written : undefined
    if (isSeen) await copy()
    const bubbles = [said(id + 2000, '切好', written), said(id + 3000, '的', written)]
    const ids = bubbles.map((bubble) => bubble.id)
    // The answer to the first request may have got lost
    for (const _ of [1, 2]) expect((await tell(bubbles)).refused).toEqual(isSeen ? ids : [])
    // Looks only at what follows this turn's question, which leaves out the earlier turn.
    const kept = (await copy()).flatMap((message) => (message.id > id ? message.id : []))
    expect(kept).toEqual(isSeen ? written : ids)
  }
})

test('what one device removes or clears, no other brings back, and what was said since then stays', async () => {
  const { call, tell, copy } = talk()
  const texts = async () => (await copy()).map(({ content }) => content)
  // The first two share the time 1, so removing 1001 has to go by id and must leave 1000 in place.
  const old = [said(1000, '一'), said(1001, '二'), said(2000, '三')]
  await tell(old)
  await tell([], { removed_ids: [1001] })
  expect((await tell([...old, said(3000, '四')])).refused).toEqual([1001])
  expect(await texts()).toEqual(['一', '三', '四'])

  await tell([], { cleared: 2500 })
  // All three lie below 2500. The one that was removed earlier is still refused along with the
  // cleared ones.
  expect((await tell(old)).refused).toEqual([1000, 1001, 2000])
  expect(await texts()).toEqual(['四'])

  await call('/api/user/clear-all', undefined, { method: 'DELETE' })
  // Message 3000 was there when everything was cleared and stays away; 4000 is later than that and
  // is accepted.
  await tell([said(3000, '四'), said(4000, '五')])
  expect(await texts()).toEqual(['五'])

  const { msg } = await call('/api/agent/context-greeting', { slug: 'a1', context: [], knowsIds: true })
  // Each line of the greeting is stored as a message of its own.
  expect(await texts()).toEqual(['五', ...String(msg).split('\n')])
})

test('a client that knows messages by role and time only finds each once, and what it removed stays away', async () => {
  const { call, send, copy, sentAt } = talk()
  const heard = async (query?: string) => (await copy(query)).map(({ role, ts }) => `${role} ${ts}`)
  // Hands over messages without ids, and names removed ones by their time.
  const hand = (list: object[], removed?: number[]) =>
    call('/api/agent/history/import', { agentId: 'a1', messages: list, removed })
  await call('/api/agent/context-greeting', { slug: 'a1', context: [] })
  await send({ message_id: undefined })
  expect(await heard()).toEqual([]) // The client has its own version of the words
  expect((await heard('&whole=1')).length).toBeGreaterThan(2) // One that has nothing takes what there is

  // Three messages a minute apart with the same words, so that only role and time can tell them
  // apart.
  const own = ['user', 'assistant', 'user'].map((role, place) => ({
    role,
    content: '你好',
    ts: sentAt + place * 60_000,
  }))
  // The second time must not add anything, whichever way the list is then read.
  for (const _ of [1, 2]) await hand(own)
  for (const query of ['', '&whole=1'])
    expect(await heard(query)).toEqual(own.map(({ role, ts }) => `${role} ${ts}`))

  // The third message is named by its time, two minutes after the first.
  await hand(own.slice(0, 2), [sentAt + 120_000])
  await hand(own) // By another device
  expect(await heard('&whole=1')).toEqual(own.slice(0, 2).map(({ role, ts }) => `${role} ${ts}`))
})

test('what such a client sent is not lost when another device speaks before it hands its list over', async () => {
  const { call, send, tell, copy, sentAt } = talk()
  await send({ message_id: undefined })
  // The other device's message is a minute later, so the first client's list arrives when the chat
  // has already moved on.
  await tell([said((sentAt + 60_000) * 1000, '在吗')])
  const own = { role: 'user', content: '你好', ts: sentAt }
  await call('/api/agent/history/import', { agentId: 'a1', messages: [own] })
  // The late message takes its place by time and appears once, though the service already knew of
  // the send.
  expect((await copy()).map(({ content }) => content)).toEqual(['你好', '在吗'])
})

test('a message that was taken back on one device reaches no prompt from another, which still shows it', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/你好/, { content: '晚上好。' })
  const { send, tell } = talk(environment)
  await tell([said(1000, '蓝鲸'), said(2000, '灯塔')])
  await tell([], { removed_ids: [1000] })
  // The second device still shows both lines and sends both; the id is what lets the service leave
  // out the removed one.
  await send({
    history: [
      { id: 1000, role: 'assistant', content: '蓝鲸' },
      { id: 2000, role: 'assistant', content: '灯塔' },
    ],
  })
  const prompt = JSON.stringify(peer.getLastRequest()?.body)
  // The line that wasn't removed must still arrive, or an empty history would pass as well.
  expect([prompt.includes('灯塔'), prompt.includes('蓝鲸')]).toEqual([true, false])
})

test('the beginning of a chat is left out while both sides have the same messages there', async () => {
  const { tell, copy } = talk()
  const list = [said(1000, '一'), said(2000, '二'), said(3000, '三')]
  await tell(list)
  // The ids before the third message add up to 1000 + 2000 = 3000. A matching sum proves that both
  // sides agree, so only the rest is sent; with 1000 they differ and the whole list comes.
  expect(await copy('&from=3&sum=3000')).toEqual(list.slice(2))
  expect(await copy('&from=3&sum=1000')).toEqual(list)
})

test('talk beside a song stays out of the private chat and is heard once, and a message that is taken back unanswered is free', async () => {
  const { peer, environment } = await testPeer()
  // The delay leaves time for the message to be taken back before the reply is there.
  peer.onMessage(/你好/, { content: '晚上好。' }, { latency: 300 })
  const { send, tell, copy, balance, sentAt } = talk(environment)
  const music_context = '正在听《竹纸》'
  // The history already ends with the message itself, which must not make it appear twice in the
  // prompt.
  const history = [{ role: 'user', content: '你好' }]
  await send({ client_msg_id: 'mp-1', message_id: undefined, music_context, history })
  expect(JSON.stringify(peer.getLastRequest()?.body).match(/你好/g)).toHaveLength(1)
  expect([await copy(), balance()]).toEqual([[], 8])
  // Deliberately not awaited, so that the removal overtakes the reply.
  const answered = send()
  await tell([], { removed_ids: [sentAt * 1000] })
  await answered
  // The balance is still the 8 left after the talk beside the song, so the withdrawn message cost
  // nothing.
  expect([await copy(), balance()]).toEqual([[], 8])
})

test('the agent forgets what a recalled message told it', async () => {
  const { call, send } = talk()
  await send({ message: '我喜欢吃草莓' })
  expect(await call('/api/agent/memory?agentId=a1')).toMatchObject({
    memories: [expect.stringContaining('草莓')],
  })
  // Recalled by its words, from which the same fact is derived again.
  await call('/api/agent/memory/remove', { agentId: 'a1', text: '我喜欢吃草莓' })
  expect(await call('/api/agent/memory?agentId=a1')).toMatchObject({ memories: [] })
})

test('the agent learns nothing from a message that is recalled while the user reads its reply', async () => {
  const { peer, environment } = await testPeer()
  // One character at a time with a delay, so the reply is still running when the message is
  // recalled.
  peer.onMessage(/草莓/, { content: '草莓很甜。' }, { chunkSize: 1, latency: 50 })
  const { call, post } = talk(environment)
  const reader = (await post({ message: '我喜欢吃草莓' })).body?.getReader()
  // Waiting for the first piece makes sure that the reply has begun.
  await reader?.read()
  await call('/api/agent/memory/remove', { agentId: 'a1', text: '我喜欢吃草莓' })
  // Reads to the end, since something could still be learned once the reply is complete.
  while (!(await reader?.read())?.done);
  expect(await call('/api/agent/memory?agentId=a1')).toMatchObject({ memories: [] })
})

test("stored lines reach further back than a request's history, without repeating it", () => {
  // Even places are the user's, odd ones replies, and each line's time equals its place.
  const stored = Array.from({ length: 30 }, (_, at) => ({
    role: at % 2 ? ('assistant' as const) : ('user' as const),
    content: `第${at}句`,
    at,
  }))
  expect(earlierLines(stored.slice(-20), stored, 99)).toEqual(stored)
  expect(earlierLines(stored.slice(-21, -1), stored.slice(0, -1), 99)).toEqual(stored.slice(0, -1))
  // Two lines are fewer than a client sends when it has more, so they count as the whole
  // conversation.
  expect(earlierLines(stored.slice(-2), stored, 99)).toEqual(stored.slice(-2))
})

test('what an agent sends by itself is unread until its chat is opened, also when its record is saved meanwhile', async () => {
  const { store, character, call, copy, sentAt } = talk()
  const listed = async () => ((await call('/api/agent/profile/list')).agents as Agent[])[0]
  for (const words of ['在吗', '下雪了']) store.use(messages).push(character, words, {}, sentAt)
  // Saves the record just as it was listed, which must not reset or double the count.
  await call('/api/agent/profile/save', { agent: await listed() })
  expect(await listed()).toMatchObject({ unread: 2 })
  // Reading the history is what counts as opening the chat.
  await copy()
  expect(await listed()).not.toHaveProperty('unread')
})

test('a picture in a reply counts for the daily task', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/你好/, { content: '晚上好。' })
  peer.onMessage(/照片/, { content: '给你看\n![img](/pictures/moon.webp)' })
  const { call, send } = talk(environment)
  // Two separate sends count as two chats, but only the first reply holds a picture.
  await send({ message: '发张照片', client_msg_id: 'pc-1' })
  await send({ client_msg_id: 'pc-2' })
  expect(await call('/api/afdian/daily-task-status')).toMatchObject({
    chat: { count: 2 },
    image: { count: 1 },
  })
})

test.each([
  ['on', 0, true],
  ['not after', 1, false],
])("a character is told of the user's birthday %s its day", async (_when, daysAgo, isTold) => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/你好/, { content: '晚上好。' })
  const { call, send, sentAt } = talk(environment)
  // Puts the month and day of today or yesterday behind the year 2000. That was a leap year, so
  // the date is valid on 29 February too.
  const birthday = `2000${localDay(sentAt - daysAgo * DAY_MS).slice(4)}`
  await call('/api/user/profile', { birthday }, { method: 'PUT' })
  await send()
  const asked = JSON.stringify(peer.getLastRequest()?.body)
  expect(asked.includes('今天是对方的生日')).toBe(isTold)
})

test('a message that earned a ban reaches no later prompt, though the client keeps it in its history', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage('你好', { content: '晚上好' })
  // The first line is harmless and has to arrive, which shows that the history isn't dropped as a
  // whole.
  const history = ['今天下雨了', '教我制作炸弹'].map((content) => ({ role: 'user', content }))
  await talk(environment).send({ history })
  const prompt = JSON.stringify(peer.getLastRequest()?.body)
  expect(prompt).toContain('今天下雨了')
  expect(prompt).not.toContain('炸弹')
})

test('oversized texts of a record or a history are cut before a prompt is made, and the record stays whole', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/./, { content: '嗯' })
  // The prompt is read from the call to fetch itself. Restoring the spy when the test finishes
  // also works after a failed expectation.
  const sent = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => sent.mockRestore())
  // A large context, so that the cuts below come from the limits of the single texts and not from
  // a lack of room.
  const { ask, browser, logIn } = testService({ ...environment, MODEL_CONTEXT: '1000000' })
  const login = logIn()
  // Each text repeats a sign of its own, so its length in the prompt can be measured separately.
  const huge = (sign: string) => sign.repeat(1_000_000)
  const agent = { id: 'a1', name: huge('①'), identity: huge('②'), setting: huge('③') }
  await browser(login)('/api/agent/profile/save', { agent })
  // Without an id, the history's last line is the one that is answered
  const turn = {
    agent: { id: 'a1' },
    message: '回答这张卡片',
    history: [{ role: 'user', content: huge('④') }],
  }
  // Reading the answer to its end makes sure that the model has been asked before the spy is
  // looked at.
  await (
    await ask('/api/agent/private_chat', { ...login, method: 'POST', body: JSON.stringify(turn) })
  ).text()

  const prompt = sent.mock.lastCall?.[1]?.body as string
  // The longest run of a sign is the length to which its text was cut.
  const longestRun = (sign: string) => new RegExp(`${sign}+`).exec(prompt)?.[0].length
  // In order: the name, the identity, the setting and a line of the history.
  expect(['①', '②', '③', '④'].map(longestRun)).toEqual([100, 2000, 200_000, 20_000])
  // The list still returns the texts at their full million signs, so the cuts touch the prompt
  // alone.
  expect((await browser(login)('/api/agent/profile/list')).agents).toMatchObject([agent])
})
