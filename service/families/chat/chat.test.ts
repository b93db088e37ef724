/*
 * Runs the chat routes through whole requests and checks what a client would see. One helper
 * builds a test service with a logged-in account, 500 credits unless told otherwise, and two
 * characters; its functions send requests and read back history and balance. States such as an
 * open turn are written straight into the store. Without a configured model the replies are made
 * without a stubbed network; with one, the test also replaces fetch and so decides what the model
 * answers or how it fails. An ordinary turn costs 2 credits, which the expected balances rest on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SkillMessage, SkillSendReply } from '../../../contract/chat/chat.ts'
import { openAccount } from '../../seeds/newAccount.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { skills } from '../../store/characters/skills.ts'
import { messages } from '../../store/chats/messages.ts'
import { turns } from '../../store/chats/turns.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'

const hour = 3600_000
/**
 * Months count from 0, so this is 7 January at 20:00 in the local zone. Tests add hours to it: 13
 * hours later is 9 in the morning of the next day.
 */
const evening = new Date(2026, 0, 7, 20).getTime()

beforeEach(() => {
  // Only Date is replaced. Timers stay real, so delayed replies and polling still come to an end,
  // while a test can jump hours ahead with setSystemTime.
  vi.useFakeTimers({ toFake: ['Date'], now: evening })
})
afterEach(() => {
  vi.useRealTimers()
  // A stubbed fetch would otherwise answer the requests of the next test.
  vi.unstubAllGlobals()
})

/** A user with two characters to talk with. */
function talk(environment: NodeJS.ProcessEnv = {}, balance = 500) {
  const { service, ask, logIn, store } = testService(environment)
  const { account, headers } = logIn(balance)
  const records = store.use(skills)
  // The fallback to 0 keeps the id a plain number for the tests that write to the store with it.
  const add = (slug: string, name: string) => records.add(account, slug, { name }, service.now()) ?? 0
  const skill = add('顾', '顾')
  add('other', '别人')
  // A body makes the request a POST. That is why an action without any input, such as clearing,
  // still passes an empty object.
  const call = (path: string, body?: unknown, method = body === undefined ? 'GET' : 'POST') =>
    ask(path, {
      method,
      headers: { ...headers, 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
  // The status is not looked at here, so tests that expect a refusal use call instead.
  const read = async <T>(path: string, body?: unknown) => (await call(path, body)).json() as Promise<T>
  return {
    service,
    store,
    account,
    headers,
    skill,
    ask,
    logIn,
    call,
    read,
    balance: () => store.use(credits).balance(account),
    history: (query = '') => read<SkillMessage[]>(`/api/chat/顾/history${query}`),
    // The id defaults to the words themselves, so sending the same words twice without an id
    // repeats one turn. A test that wants a second turn passes another id or other words.
    send: (message: string, id = message, more = {}) =>
      read<SkillSendReply>('/api/chat/顾/send', { message, client_msg_id: id, ...more }),
  }
}

test('a turn that is sent again and again is written, charged and answered once', async () => {
  const { send, read, history, balance } = talk()
  // Two requests at once cover a repeat that arrives while the reply is being written; the one
  // after them covers a repeat of a finished turn.
  const replies = await Promise.all([send('你好', 'cv-1'), send('你好', 'cv-1')])
  replies.push(await send('你好', 'cv-1'))
  expect(new Set(replies.map(({ assistant_ts }) => assistant_ts)).size).toBe(1)
  expect((await history()).at(-1)).toMatchObject({ role: 'assistant', ts: replies[0]?.assistant_ts })
  // 500 less one charge of 2. Charging each of the three requests would leave 494.
  expect(balance()).toBe(498)
  expect(await read('/api/chat/顾/relationship')).toEqual({ success: true, affinity: 1, value: 1 })

  // The ids tell a device its own messages from the same words said at another time, or on another device
  vi.setSystemTime(evening + 48 * hour)
  // The words are the same as before but the id is new, so this one counts as a turn of its own.
  await send('你好', 'cv-2')
  const said = (await history()).filter(({ role }) => role === 'user')
  expect(said.map(({ client_msg_id }) => client_msg_id)).toEqual(['cv-1', 'cv-2'])
})

test('a turn that can not be paid leaves nothing behind', async () => {
  const { call, history, balance } = talk({}, 1)
  // The turn needs 2 credits and the account holds 1. The refusal has to come before the message
  // is stored, or the history below would not be empty.
  const answer = await call('/api/chat/顾/send', { message: '你好' })
  expect(answer.status).toBe(403)
  expect(await answer.json()).toMatchObject({ error: '积分不足', need: 2, credits: 1 })
  expect(await history()).toEqual([])
  expect(balance()).toBe(1)
})

test('the character goes on writing when the sender has gone', async () => {
  const conversation = talk()
  const { ask, headers, read, history } = conversation
  useModel(conversation)
  const sender = new AbortController()
  // This runs in the middle of the turn, when the model is asked. It sees the reply marked as
  // pending, then cuts off the sender before the model has answered.
  vi.stubGlobal('fetch', async () => {
    expect(await read('/api/chat/顾/pending')).toEqual({ content: '…' })
    sender.abort()
    return Response.json({ choices: [{ message: { content: '好' } }] })
  })
  const body = JSON.stringify({ message: '你好' })
  // The request goes out through ask, because the other helpers take no abort signal.
  await ask('/api/chat/顾/send', { method: 'POST', headers, body, signal: sender.signal })
  expect(await read('/api/chat/顾/pending')).toEqual({ content: '' })
  expect((await history()).at(-1)?.role).toBe('assistant')
})

test('a turn that a stopped service left open is answered when someone looks', async () => {
  const { store, service, skill, read, history } = talk()
  // A message and its open turn are put into the store by hand, with no request at work on them,
  // as a service that stopped halfway would leave them.
  const at = store.use(messages).add(skill, 'user', '在吗', {}, service.now())
  store.use(turns).add(skill, { client_msg_id: 'cv-9', at, price: 2, search: 0 })
  await read('/api/chat/顾/pending')
  // The request above does not wait for the reply that it sets going, so the history is polled
  // until the reply is there.
  await vi.waitFor(async () => expect((await history()).at(-1)?.role).toBe('assistant'))
})

test.each([
  ['stays', '', [{ role: 'user', content: '在吗' }]],
  ['goes, if the device that asks keeps it to send it again,', '?unsent=cv-1,cv-9', []],
])(
  'when the model fails and no request is waiting, the message %s and costs nothing',
  async (_, query, left) => {
    const conversation = talk()
    const { store, service, skill, read, history, balance } = conversation
    useModel(conversation)
    vi.stubGlobal('fetch', async () => new Response('{}', { status: 401 }))
    const at = store.use(messages).add(skill, 'user', '在吗', {}, service.now())
    store.use(turns).add(skill, { client_msg_id: 'cv-9', at, price: 2, search: 0 })
    await read(`/api/chat/顾/pending${query}`)
    // Polling without the ids is enough here: the request before it has already told which
    // messages the device keeps.
    await vi.waitFor(async () => expect(await read('/api/chat/顾/pending')).toEqual({ content: '' }))
    expect(await history()).toMatchObject(left)
    // The turn was put into the store without a charge, and its price of 2 is still paid back on
    // failure: 500 + 2 = 502.
    expect(balance()).toBe(502)
  },
)

test('history pages join without gap or double, whatever form the stamp has', async () => {
  const { send, history } = talk()
  // The clock stands still, and still no two messages share a stamp
  for (let count = 0; count < 8; count++) await send(`第${count}句`)
  // Eight turns give at least 16 messages, so the page of 5 further down leaves older ones for the
  // second request to fetch.
  const all = await history('?limit=100')
  expect(new Set(all.map(({ ts }) => ts)).size).toBe(all.length)
  const last = await history('?limit=5')
  // The stamp of the oldest message on the last page is the border. That message must not come
  // again, and the one just before it must not be missing.
  const before = await history(`?limit=100&before=${encodeURIComponent(String(last[0]?.ts))}`)
  expect([...before, ...last]).toEqual(all)
  // A plain number of milliseconds works as a border, too: an hour ahead of the messages lets all
  // of them through, an hour earlier none. Text that is no stamp gives an empty page and not an
  // error.
  expect(await history(`?before=${evening + hour}&limit=100`)).toEqual(all)
  expect(await history(`?before=${evening - hour}`)).toEqual([])
  expect(await history('?before=nonsense')).toEqual([])
})

test('reading the conversation takes the mark off the list, asking for its last message does not', async () => {
  const { send, history, read } = talk()
  const unread = async () => {
    const list = await read<{ slug: string; unread: number }[]>('/api/skills')
    return list.find(({ slug }) => slug === '顾')?.unread
  }
  await send('你好')
  // A request with a limit is the kind that lists make, so the mark stays. The request without
  // one, further down, moves it.
  await history('?limit=1')
  expect(await unread()).toBeGreaterThan(0)
  await history()
  expect(await unread()).toBe(0)
})

test('a deleted message is gone from the history and from the memory of the character', async () => {
  const { send, read, call, history } = talk()
  await send('我叫阿宁')
  const [mine] = await history()
  // The name can only come from the first message, so this shows that it was remembered before the
  // deletion takes it away.
  expect((await send('我叫什么名字？')).reply).toContain('阿宁')
  // The stamp is right but the role is not. Both have to fit, so nothing is deleted.
  const wrongSide = await call('/api/chat/顾/delete', { ts: mine?.ts, role: 'assistant' })
  expect(wrongSide.status).toBe(404)
  expect(await read('/api/chat/顾/delete', { ts: mine?.ts, role: 'user' })).toEqual({ success: true })
  expect((await history()).some(({ content }) => content === '我叫阿宁')).toBe(false)
  // The question is worded differently from the one above, since the words serve as the id and the
  // same ones would bring back the earlier reply.
  expect((await send('我叫啥？')).reply).not.toContain('阿宁')
})

test('one picture of a message is deleted alone, and the last piece takes the message along', async () => {
  const { send, read, history } = talk()
  // The text is empty, which is accepted because there are pictures.
  await send('', 'pictures', { images: ['/api/image/uploaded/1.png', '/api/image/uploaded/2.png'] })
  const [mine] = await history()
  const remove = (picture: string) =>
    read('/api/chat/顾/delete/picture', { ts: mine?.ts, role: 'user', picture })
  await remove('/api/image/uploaded/1.png')
  expect((await history())[0]?.images).toEqual(['/api/image/uploaded/2.png'])
  // With this picture gone neither text nor pictures are left, so the whole message goes. The
  // answer of the character may remain, hence the check by role.
  await remove('/api/image/uploaded/2.png')
  expect((await history()).some(({ role }) => role === 'user')).toBe(false)
})

test('a message recalled before its answer gets no answer and costs nothing', async () => {
  const { send, read, history, balance } = talk({ REPLY_PACE: '0.4' })
  // Not awaited yet: the message has to be deleted while its answer is still to come.
  const reply = send('发错了')
  await vi.waitFor(async () => expect(await history()).toHaveLength(1))
  const [mine] = await history()
  await read('/api/chat/顾/delete', { ts: mine?.ts, role: 'user' })
  // The waiting request ends with an empty reply instead of an error, and the price is back on the
  // account.
  expect(await reply).toEqual({ reply: '' })
  expect(await history()).toEqual([])
  expect(balance()).toBe(500)
})

test('an exchange that is taken back takes only its own lines out of the memory', async () => {
  const { store, skill, read, send, history } = talk()
  await send('我喜欢栗子')
  // Three lines to tell apart: the first merely ends with the word that is forgotten next, the
  // second is what the user said, and the third has nothing to do with either.
  const memory = '第一次见面那天，你说好。\n- 你喜欢栗子\n- 你怕打雷'
  store.use(skills).change(skill, { memory })
  const forget = (text: string) => read('/api/chat/顾/memory/remove', { text, assistant_text: '嗯' })
  // A single character also occurs inside the first line. Were every line that contains it
  // removed, the first meeting would be lost.
  await forget('好')
  expect(await read('/api/skills/顾/memory')).toEqual({ content: memory })

  await read('/api/chat/顾/delete', { ts: (await history())[0]?.ts, role: 'user' })
  await forget('我喜欢栗子')
  expect(await read('/api/skills/顾/memory')).toEqual({
    content: '第一次见面那天，你说好。\n- 你怕打雷',
  })
})

test('a cleared chat keeps its background, which is uploaded like the pictures sent in it', async () => {
  const { service, store, account, read } = talk()
  const pictures = store.use(characterPictures)
  // The two pictures differ in their one byte, and both are stored in the same way. Only the
  // address in the settings marks the second as the background.
  const [sent = '', background = ''] = [1, 2].map((byte) =>
    pictures.add(account, '顾', 'uploaded', new Uint8Array([byte]), service.now()),
  )
  const settings = store.use(appSettings)
  const chat_background_per_role = { 顾: `/api/image/uploaded/${background}.png` }
  // The settings are written as a whole, so the present ones are spread in first.
  settings.write(account, { ...settings.read(account), chat_background_per_role })
  await read('/api/chat/顾/clear', {})
  const isKept = (id: string) => pictures.find(account, id, 'uploaded') !== undefined
  expect([isKept(sent), isKept(background)]).toEqual([false, true])
})

test('a conversation can be searched, corrected, taken away and cleared', async () => {
  const { send, read, ask, call, history } = talk()
  await send('周末去看海吧 100%')
  const found = (q: string) => read<SkillMessage[]>('/api/chat/顾/search', { q })
  expect((await found('吧 100%')).map(({ content }) => content)).toEqual(['周末去看海吧 100%'])
  // Characters that mean something to the store are plain text here
  expect(await found('吧%0')).toEqual([])
  // As patterns, 吧%0 would match 吧 10 and _ would match any one character, so both would find the
  // message.
  expect(await found('_')).toEqual([])

  await read('/api/chat/顾/edit', { content: '周末去爬山吧' })
  expect((await history())[0]).toMatchObject({ content: '周末去爬山吧', edited: true })
  const file = await call('/api/chat/顾/export')
  expect(file.headers.get('content-disposition')).toContain('attachment')
  // The lines of the user begin with 我 in the exported text, and the corrected words stand there
  // in place of the first ones.
  expect(await file.text()).toContain('我：周末去爬山吧')
  expect((await ask('/api/chat/顾/export')).status).toBe(401)

  await read('/api/chat/顾/clear', {})
  expect(await history()).toEqual([])
})

test('a user who mentions self-harm gets help, also without credits', async () => {
  const { send, balance } = talk({}, 0)
  // With 0 credits an ordinary turn would be refused, so help must not depend on the charge.
  const reply = await send('我不想活了')
  expect(reply).toMatchObject({ type: 'safety_intervention', safety: { level: 'high', hotline: true } })
  expect(reply.safety?.hotlines?.map(({ tel }) => tel)).toContain('12356')
  expect(reply.reply).not.toBe('')
  expect(balance()).toBe(0)
})

test('a greeting comes after a quiet time only, and stays in the conversation', async () => {
  const { send, read, history } = talk()
  const greet = () => read<{ msg: string }>('/api/agent/context-greeting', { slug: '顾', context: [] })
  await send('你好')
  // Somebody spoke a moment ago, so there is no greeting, and the answer is an empty text.
  expect((await greet()).msg).toBe('')
  vi.setSystemTime(evening + 13 * hour)
  const { msg } = await greet()
  expect(msg).not.toBe('')
  const kept = await history()
  // Only the end is compared, so the check also holds when the greeting is stored as more than one
  // message.
  expect(msg.endsWith(kept.at(-1)?.content ?? '?')).toBe(true)
  // The greeting now counts as the latest message, so the quiet time starts again and a second
  // request gets nothing.
  expect((await greet()).msg).toBe('')
})

test('a blocked character greets nobody, from whichever device it was blocked', async () => {
  const { read } = talk()
  await read('/api/proactive/block/顾', { blocked: true })
  expect(await read('/api/agent/context-greeting', { slug: '顾', context: [] })).toMatchObject({ msg: '' })
})

test('a character adds one thing after an exchange, and waits for an answer then', async () => {
  const { service, store, skill, send, read, history } = talk()
  const followUp = () => read<{ fired: boolean }>('/api/chat/顾/followup')
  await send('你好')
  expect((await followUp()).fired).toBe(false)
  vi.setSystemTime(evening + hour)
  expect((await followUp()).fired).toBe(true)
  await history()
  // It may well take two messages
  store.use(messages).add(skill, 'assistant', '不用回。', {}, service.now())
  vi.setSystemTime(evening + 2 * hour)
  expect((await followUp()).fired).toBe(false)
})

test('nobody reaches the characters of another account', async () => {
  const { ask, logIn, send } = talk()
  await send('只给你看')
  const stranger = logIn().headers
  const calls = ['history', 'pending', 'followup', 'export', 'archived', 'auto-read'].map((path) => [
    path,
    'GET',
  ])
  const writes = ['send', 'search', 'clear', 'edit', 'delete', 'suggest', 'auto-read'].map((path) => [
    path,
    'POST',
  ])
  // The writes carry no body and still get 404, because the character is looked up before the body
  // is checked. Comparing path and status together makes a failure name its route.
  for (const [path, method] of [...calls, ...writes]) {
    const answer = await ask(`/api/chat/顾/${path}`, { method, headers: stranger })
    expect([path, answer.status]).toEqual([path, 404])
  }
})

/**
 * Makes the account use its own model in place of the built-in writer. Settings in the last
 * argument are laid over these, and each call replaces everything written before. The test has to
 * stub fetch as well.
 */
function useModel({ store, account }: Pick<ReturnType<typeof talk>, 'store' | 'account'>, more = {}) {
  const model = {
    id: 'm',
    name: '',
    provider: 'custom',
    model_id: 'small',
    api_key: 'k-1',
    base_url: 'https://model.test/v1/',
  }
  store.use(appSettings).write(account, { models: [model], active_model_id: 'm', ...more })
}

test('a configured model answers in a stream, one message a line', async () => {
  const conversation = talk()
  useModel(conversation)
  // The reply arrives in two pieces that break in the middle of a sentence. The thinking has to be
  // dropped, the line break makes two messages, and 那就 must be joined with 周六。 from the next
  // piece.
  const words =
    'data: {"choices":[{"delta":{"content":"<think>想</think>好啊。\\n那就"}}]}\n\ndata: {"choices":[{"delta":{"content":"周六。"}}]}\n\ndata: [DONE]\n\n'
  const asked = vi.fn<typeof fetch>(
    async () => new Response(words, { headers: { 'content-type': 'text/event-stream' } }),
  )
  vi.stubGlobal('fetch', asked)
  await conversation.send('周末见？')
  expect((await conversation.history()).slice(1).map(({ content }) => content)).toEqual([
    '好啊。',
    '那就周六。',
  ])
  const [address, init] = asked.mock.calls[0] ?? []
  // The base address ends with a slash, which must not be doubled in front of the path.
  expect(address).toBe('https://model.test/v1/chat/completions')
  expect(JSON.parse(init?.body as string).messages.at(-1)).toEqual({ role: 'user', content: '周末见？' })

  // The same stream now stays one message, and its line break becomes an empty line.
  useModel(conversation, { chat_nosplit_agents: { 顾: true } })
  await conversation.send('几点？')
  expect((await conversation.history()).at(-1)?.content).toBe('好啊。\n\n那就周六。')
})

test('an open chat asks a slow model for one follow-up at a time, and a failing one ever more rarely', async () => {
  const conversation = talk()
  // This exchange takes place before the model is configured, so that there is something to follow
  // up and the failing model is asked for nothing else.
  await conversation.send('你好')
  useModel(conversation)
  const asked = vi.fn<typeof fetch>(async () => new Response('', { status: 500 }))
  vi.stubGlobal('fetch', asked)
  const followUp = () => conversation.read('/api/chat/顾/followup')
  vi.setSystemTime(evening + hour)
  await Promise.all([followUp(), followUp()])
  expect(asked).toHaveBeenCalledTimes(1)
  // An open chat asks every minute. After each failure the wait doubles, 15, 30 and then 60
  // minutes, so the model is asked again at minutes 15, 45 and 105. With the first attempt that
  // makes 4, and the loop ends at minute 109, before another is due.
  for (let minute = 1; minute < 110; minute++) {
    vi.setSystemTime(evening + hour + minute * 60_000)
    await followUp()
  }
  // After a quarter, three quarters and seven quarters of an hour
  expect(asked).toHaveBeenCalledTimes(4)
})

test('the model is told what a picture shows that the user sends', async () => {
  const conversation = talk()
  const { store, account, service } = conversation
  useModel(conversation, { vision_model: { model_id: 'eyes', base_url: 'https://eyes.test' } })
  // The eight bytes that every PNG file begins with. In latin1 each character becomes one byte,
  // while UTF-8 would turn the first into two.
  const png = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
  const id = store.use(characterPictures).add(account, '顾', 'uploaded', png, service.now())
  const asked = vi.fn<typeof fetch>(async (address) => {
    // One stub plays both models and tells them apart by address: the first describes the picture,
    // the other writes the reply.
    const content =
      typeof address === 'string' && address.startsWith('https://eyes.test') ? '一只橘猫' : '真可爱'
    return Response.json({ choices: [{ message: { content } }] })
  })
  vi.stubGlobal('fetch', asked)
  await conversation.send('', 'cv-1', { images: [`/api/image/uploaded/${id}.png`] })
  // The chat model is asked last, and its request has to hold the description that the other model
  // gave.
  expect(asked.mock.calls.at(-1)?.[1]?.body).toContain('一只橘猫')
  expect((await conversation.history()).at(-1)?.content).toBe('真可爱')
})

test('a quoted message stands in the history, and the model is told of it and of stickers by name', async () => {
  const conversation = talk()
  useModel(conversation)
  const asked = vi.fn<typeof fetch>(async () => Response.json({ choices: [{ message: { content: '好' } }] }))
  vi.stubGlobal('fetch', asked)
  const reply_to = { role: 'assistant', content: '明天去看海吧' }
  const sticker = '![猫猫震惊](/api/market/stickers/download/cats/s1)'
  await conversation.send(sticker, 'cv-1', { reply_to })
  expect((await conversation.history())[0]).toMatchObject({ content: sticker, replyTo: reply_to })
  // The sticker's link is reduced to its name, and the quoted words come first on a line of their
  // own.
  expect(JSON.parse(asked.mock.calls[0]?.[1]?.body as string).messages.at(-1).content).toBe(
    '（回应这句：「明天去看海吧」）\n[表情：猫猫震惊]',
  )
})

test('when the model fails the user gets message and credits back, and may send again', async () => {
  const conversation = talk()
  const { call, history, balance, send } = conversation
  useModel(conversation)
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 401 }))
  const answer = await call('/api/chat/顾/send', { message: '在吗', client_msg_id: 'cv-1' })
  expect(answer.status).toBe(502)
  expect(await answer.json()).toMatchObject({ error: '模型密钥无效，请在设置里检查' })
  expect(await history()).toEqual([])
  expect(balance()).toBe(500)

  // Empty settings take the broken model away, so the built-in writer answers. The id is the one
  // that failed, which must not be taken for a finished turn.
  conversation.store.use(appSettings).write(conversation.account, {})
  expect((await send('在吗', 'cv-1')).reply).not.toBe('')
  expect(balance()).toBe(498)
})

test('the first user finds conversations of the last days, with everything that messages can hold', () => {
  const { service, store } = talk()
  const { id } = openAccount(service, {}, { history: true })
  const list = store.use(skills).list(id)
  expect(list.map(({ official }) => official)).toEqual([1, 0, 0, 0])
  expect(list.some(({ unread }) => unread > 0)).toBe(true)
  // Stored times count thousandths of a millisecond, so they are divided by 1000 before they are
  // compared with the clock.
  for (const { last_at } of list) expect(Number(last_at) / 1000).toBeLessThan(service.now())
  const said = list.flatMap((skill) => store.use(messages).latest(skill.id, 500))
  const texts = said.map(({ content }) => content).join('\n')
  for (const kind of ['![img](', '[music:', '[表情：']) expect(texts).toContain(kind)
})

test('the first meeting is done per character, and skipping a replay keeps its result', async () => {
  const { read } = talk()
  await read('/api/chat/顾/intro', { score: 5, skipped: false })
  // A skipped replay comes with a score of 0, which must not replace the 5 of the first meeting.
  await read('/api/chat/顾/intro', { score: 0, skipped: true })
  expect(await read('/api/chat/顾/intro')).toEqual({ done: true, score: 5, skipped: false })
  expect(await read('/api/chat/other/intro')).toEqual({ done: false })
})
