/*
 * Tests the automatic memory through the service's own requests, with a stubbed model and a clock
 * moved by hand. `open` builds the service, two characters and helpers that share one mutable
 * `model` object, so a test can change its answers or failures at any point. A test sends messages
 * with `say`, then calls `wait` to move the clock and run one scheduler tick, and only then looks
 * at the memory page, the prompts or the questions in `model.asked`. That order matters, because
 * turns are read in the background rather than while a message is sent.
 */
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { UserMemory } from '../../../contract/characters/memories.ts'
import { createApp } from '../../app.ts'
import { scheduler } from '../../scheduler.ts'
import { agents } from '../../store/characters/agents.ts'
import { characters } from '../../store/characters/characters.ts'
import { skills } from '../../store/characters/skills.ts'
import { Store } from '../../store/store.ts'
import { testService } from '../../testService.ts'
import { systemPromptFor } from '../../writer/prompt.ts'
import { conversations } from '../chat/conversations.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND

/** Two characters, and a model that finds these memories in what the user says. */
function open(finds: Record<string, string> = {}) {
  const model = {
    finds,
    asked: [] as string[],
    status: 200,
    merged: '- 你们一起去过很多地方',
    // Awaited after the question is recorded and before its answer is given, so a test can change
    // settings in the middle of a call.
    meanwhile: async () => {},
  }
  // Tells the kinds of call apart by their system prompt. Ordinary chat gets a fixed reply and
  // isn't counted in `asked`; a prompt with 旧事 gets the merged text, and the other memory prompt
  // gets what `finds` matches.
  async function answer(system: string, said: string) {
    if (!/值得长期记住|旧事/.test(system)) return '嗯，我在听。'
    model.asked.push(said)
    await model.meanwhile()
    if (/旧事/.test(system)) return model.merged
    // The keys of `finds` are looked up as substrings: with `mango`, 我不能吃芒果 yields "- 你对芒果过敏", and
    // a talk without a match yields 无.
    const found = Object.entries(model.finds).filter(([words]) => said.includes(words))
    return found.map(([, memory]) => `- ${memory}`).join('\n') || '无'
  }
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    const { messages } = JSON.parse(body) as { messages: { content: string }[] }
    const content = await answer(messages[0]?.content ?? '', messages.at(-1)?.content ?? '')
    // The failing status applies to memory calls alone, so the chat keeps answering while the
    // memory fails.
    const isMemory = content !== '嗯，我在听。'
    return isMemory && model.status !== 200
      ? new Response('{}', { status: model.status })
      : Response.json({ choices: [{ message: { content }, finish_reason: 'stop' }] })
  })
  onTestFinished(() => void vi.unstubAllGlobals())

  const { service, store, logIn, browser } = testService({
    MODEL_BASE_URL: 'https://model.test/v1',
    MODEL_ID: 'm',
  })
  const login = logIn()
  const send = browser(login)
  for (const [slug, name] of [
    ['xia', '林夏'],
    ['su', '苏晚'],
  ] as const)
    store.use(skills).add(login.account, slug, { name }, 1)
  // Only the date is faked. Real timers and promises go on running, while the time stands still
  // until `pass` moves it.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const pass = (ms: number) => vi.setSystemTime(Date.now() + ms)
  let turn = 0
  const entries = async (path = '/api/user-memories') =>
    ((await send(path)).items as UserMemory[]).map(({ content }) => content)
  return {
    model,
    account: login.account,
    service,
    store,
    send,
    entries,
    pass,
    // The second before each message gives every message a time of its own.
    say: async (...texts: string[]) => {
      for (const message of texts) {
        pass(SECOND)
        await send('/api/chat/xia/send', { message, client_msg_id: `cv-${turn++}` })
      }
    },
    // The clock jumps in one step and a single tick follows, so one long wait gives one chance to
    // work. Tests of repeated tries therefore loop over short waits.
    wait: async (ms: number) => {
      pass(ms)
      await scheduler(service).tick()
    },
    put: (path: string, body: object) => send(`/api/user-memories/${path}`, body, { method: 'PUT' }),
    // The content must match an entry of the page exactly, since the id is taken from there.
    remove: async (content: string) => {
      const found = ((await send('/api/user-memories')).items as UserMemory[]).find(
        (one) => one.content === content,
      )
      await send(`/api/user-memories/${found?.id}`, undefined, { method: 'DELETE' })
    },
    promptOf: (key: string) => {
      const character = store.use(characters).findCharacter(login.account, key)
      return character ? systemPromptFor(conversations(service).sceneOf(character, [])) : ''
    },
  }
}

const mango = { 芒果: '你对芒果过敏' }
/**
 * These lines have five or six characters and no 我, so they don't count as news. They bring about
 * a reading by their number, not by a quiet spell.
 */
const chatter = (count: number) => Array.from({ length: count }, (_, index) => `今天好忙${index}`)

test('what is told in passing stands on the page within a minute, and in every prompt later, for one call in six turns', async () => {
  const { model, say, wait, entries, promptOf } = open({ ...mango, 大提琴: '你每周三上大提琴课' })
  await say('在吗')
  await wait(MINUTE)
  await say('奶茶里居然有芒果，还好没喝', '一会儿去大提琴课')
  // Longer than the 40 seconds of quiet after which a few turns are read, provided that they hold
  // news; 在吗 above doesn't.
  await wait(50 * SECOND)
  expect(await entries()).toEqual(expect.arrayContaining(['你对芒果过敏', '你每周三上大提琴课']))
  for (const text of chatter(21)) {
    await say(text)
    await wait(50 * SECOND)
  }
  // 1 + 2 + 21 = 24 turns, at one call in six, make four calls.
  expect(model.asked).toHaveLength(4)
  // The prompt turns the 你 of the entry into 对方. Both characters get it, because a memory without
  // 我 isn't private to one of them.
  expect(promptOf('xia')).toContain('对方对芒果过敏')
  expect(promptOf('su')).toContain('对方对芒果过敏')
})

test('nothing is kept of the time when the switch was off, nor later', async () => {
  const { model, say, wait, put, entries } = open(mango)
  await say('我不能吃芒果')
  await put('settings', { auto_memory: false })
  await say('芒果真的不行')
  await wait(MINUTE)
  await put('settings', { auto_memory: true })
  await say(...chatter(7))
  await wait(MINUTE)
  expect(await entries()).toEqual([])
  // The mango mustn't even reach the model, including the message sent before the switch went off
  // but not yet read.
  expect(model.asked.join()).not.toContain('芒果')

  // Switched off while the model is at work
  model.meanwhile = async () => {
    await put('settings', { auto_memory: false })
  }
  await say('芒果过敏', ...chatter(6))
  await wait(MINUTE)
  // Shows that the call did take place, so the empty page below means that its answer was
  // discarded.
  expect(model.asked.at(-1)).toContain('芒果')
  expect(await entries()).toEqual([])
})

// Every line of `chatter` contains 忙, so the model keeps offering the deleted memory in other
// words.
test('what the user has deleted or taken back returns only when the user says it again', async () => {
  const { model, say, wait, remove, entries, send } = open({ ...mango, 忙: '你吃芒果会过敏' })
  await say('我对芒果过敏')
  await wait(MINUTE)
  await remove('你对芒果过敏')
  await say(...chatter(8))
  await wait(MINUTE)
  expect(model.asked).toHaveLength(2)
  expect(await entries()).toEqual([])
  await say('我对芒果过敏，别忘了', ...chatter(6))
  await wait(MINUTE)
  expect(await entries()).toContain('你对芒果过敏')

  const history = Object.values(await send('/api/chat/xia/history')) as ({ content?: string } | undefined)[]
  const told = history.find((message) => message?.content === '我对芒果过敏，别忘了')
  // Taking back the second telling is enough: the first one is still in the chat, but its memory
  // was deleted by the user.
  await send('/api/chat/xia/delete', told)
  expect(await entries()).toEqual([])
})

test('a model may not bring back in other words what was deleted before it has read the chat', async () => {
  const { model, say, wait, remove, entries } = open({ 十二月: '你的生日是12月5日' })
  await say('我生日是十二月五日')
  // Removed before any tick, so the model reads the message only after the deletion and then
  // offers the same birthday with different characters.
  await remove('你生日是十二月五日')
  await wait(MINUTE)
  expect(model.asked).toHaveLength(1)
  expect(await entries()).toEqual([])

  model.finds = { 爸妈: '去年你爸妈离婚' }
  await say('我爸妈去年离婚了', ...chatter(6))
  await wait(MINUTE)
  await remove('去年你爸妈离婚')
  // Mentions both subjects without telling the event again. It contains 爸妈, so the model still
  // offers the deleted memory.
  await say('爸妈的事，离婚什么的，不提了', ...chatter(6))
  await wait(MINUTE)
  expect(model.asked.at(-1)).toContain('不提了')
  expect(await entries()).toEqual([])
})

test('an exchange of a private chat that is taken back leaves no memory', async () => {
  const { store, account, send, wait, entries } = open(mango)
  store.use(agents).save(account, { id: 'a1', name: '阿舟' }, 1)
  const message = '我不能吃芒果'
  await send('/api/agent/private_chat', { agent: { id: 'a1' }, message, client_msg_id: `pc-${Date.now()}-x` })
  await wait(MINUTE)
  expect(await entries()).toEqual(['你对芒果过敏'])
  // The exchange is named by its two texts, so `assistant_text` has to equal the stub's fixed
  // reply.
  await send('/api/agent/memory/remove', { agentId: 'a1', text: message, assistant_text: '嗯，我在听。' })
  expect(await entries()).toEqual([])
})

test('a failure is tried again after growing waits, also by a service that was started anew', async () => {
  const { model, service, store, say, wait, pass, entries } = open(mango)
  model.status = 500
  await say('我不能吃芒果')
  // Twenty ticks cover ten minutes. The first comes after 30 seconds, too early for the quiet
  // spell; after the fourth failure the wait is eight minutes, which ends at 16:00.
  for (let passed = 0; passed < 20; passed++) await wait(30 * SECOND)
  expect(model.asked).toHaveLength(4) // At 1:00, 2:00, 4:00 and 8:00
  model.status = 200
  // A second store on the same directory sees only what was saved, so the unread turn and its
  // retry time must survive there.
  const anew = { ...service, store: new Store(dirname(store.files)) }
  createApp(anew)
  pass(10 * MINUTE)
  await scheduler(anew).tick()
  expect(await entries()).toEqual(['你对芒果过敏'])
  anew.store.close()
})

test('a model that never manages is asked ever more seldom, until the user says something new', async () => {
  const { model, say, wait } = open()
  model.status = 500
  const triesIn = async (hours: number) => {
    const before = model.asked.length
    for (let minute = 0; minute < hours * 60; minute += 10) await wait(10 * MINUTE)
    return model.asked.length - before
  }
  await say('我养了一只叫团子的猫，它今年三岁了')
  await triesIn(24)
  // The waits double up to a day, so three days have room for only a few tries. A single unread
  // turn is too little to be given up.
  expect(await triesIn(72)).toBeLessThan(5)
  await say('它昨天生病了')
  expect(await triesIn(2)).toBeGreaterThan(0)
})

test('only a character that may write shares what it learns, and never what is between the two', async () => {
  const { say, wait, put, entries, promptOf } = open({ ...mango, 樱花: '我答应春天陪你看樱花' })
  await say('春天去看樱花吧')
  await wait(MINUTE)
  await put('access', { access: { xia: 'read' } })
  await say('我不能吃芒果', ...chatter(6))
  await wait(MINUTE)
  expect(await entries()).toEqual([])
  // The promise contains 我 and stays with this character even while it may write; the allergy
  // stays here because its access was already down to reading. The newest entry comes first,
  // whereas the prompt below has the older one first.
  expect(await entries('/api/agent-memories/xia/memories')).toEqual(['你对芒果过敏', '我答应春天陪你看樱花'])
  expect(promptOf('xia')).toMatch(/樱花[\s\S]*芒果/)
  expect(promptOf('su')).not.toMatch(/樱花|芒果/)
})

test('a memory that outgrows the prompt is put into fewer words, until one of its lines is deleted', async () => {
  const { store, send, say, wait, promptOf, entries } = open()
  const lines = Array.from({ length: 400 }, (_, index) => `- 你们第${index}次见面时一起去了海边散步`)
  await send('/api/skills/xia', { memory: lines.join('\n') }, { method: 'PUT' })
  // The beginning and the newest are there even before
  expect(promptOf('xia')).toMatch(/第0次[\s\S]*第399次/)
  await say('我回来了')
  await wait(MINUTE)
  expect(promptOf('xia')).toMatch(/第0次[\s\S]*一起去过很多地方[\s\S]*第399次/)
  expect(promptOf('xia')).not.toContain('第200次')

  const own = '/api/agent-memories/xia/memories'
  const [gone] = ((await send(`${own}?limit=1000`)).items as UserMemory[]).filter(({ content }) =>
    content.includes('第200次'),
  )
  await send(`${own}/${gone?.id}`, undefined, { method: 'DELETE' })
  // The gist stood for the deleted line too, so it has to go with it.
  expect(store.db.prepare('select count(*) as count from memory_gist').get()?.count).toBe(0)
  expect(promptOf('xia')).not.toContain('很多地方')
  // Merging shortens only the prompt. The lines themselves stay, hence 400 - 1 = 399.
  expect(await entries(`${own}?limit=1000`)).toHaveLength(399)
})

test('a memory that outgrows the prompt in the middle of a talk is shortened, too, and every turn is read in time', async () => {
  const { model, send, say, wait, promptOf } = open(mango)
  await say('我回来了', ...chatter(5))
  // One second is far below the quiet spell, so a reading here can come only from the six turns.
  await wait(SECOND)
  const lines = Array.from({ length: 400 }, (_, index) => `- 你们第${index}次见面时一起去了海边散步`)
  await send('/api/skills/xia', { memory: lines.join('\n') }, { method: 'PUT' })
  await say('我不能吃芒果')
  for (const text of chatter(17)) {
    await say(text)
    await wait(10 * SECOND)
  }
  // Again 24 turns and four calls, but now merging has to share them with reading. The pauses of
  // about ten seconds never amount to a quiet spell.
  expect(model.asked).toHaveLength(4)
  expect(promptOf('xia')).toMatch(/第0次[\s\S]*一起去过很多地方[\s\S]*第399次[\s\S]*芒果/)
})

test('a long text is read whole, and one that is too long is refused with its limit', async () => {
  const { send } = open({ ...mango, 大提琴: '你每周三上大提琴课' })
  // The two facts stand at the very beginning and end, so both are found only if the whole text is
  // read. A page has 6 characters: 9000 pages make 54,016 with the two outer lines, under the
  // limit of 57,600, while 20,000 make 120,016.
  const diary = (pages: number) => `我不能吃芒果。\n${'今天下雨。\n'.repeat(pages)}下午去大提琴课。`
  expect(await send('/api/skills/xia/supplement', { content: diary(9000) })).toMatchObject({
    status: 'ok',
    memory_preview: '- 你对芒果过敏\n- 你每周三上大提琴课',
  })
  const refused = await send('/api/skills/xia/supplement', { content: diary(20_000) })
  expect(refused).toMatchObject({ status: 502, error: expect.stringMatching(/一次最多读 57600 个字/) })
})
