import { setTimeout as sleep } from 'node:timers/promises'
import * as v from 'valibot'
import { afterEach, expect, test, vi } from 'vitest'
import { appSettings } from '../store/accounts/appSettings.ts'
import { diagnostics } from '../store/diagnostics.ts'
import { testService } from '../testService.ts'
import { wholeText } from './chat.ts'
import { writerNotice } from './endpoints.ts'
import { engines, ModelFailure, type ModelMessage } from './engines.ts'
import { testPeer } from './testPeer.ts'

afterEach(() => vi.unstubAllGlobals())

const png = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
const messages: ModelMessage[] = [{ role: 'user', content: '你好' }]

function setUp(environment: NodeJS.ProcessEnv = {}) {
  const made = testService(environment)
  const login = made.logIn()
  const { account } = login
  return {
    ...made,
    login,
    models: engines(made.service),
    request: { account, purpose: 'diary', messages },
    calls: () => made.store.use(diagnostics).modelCalls(account, 10),
  }
}

async function withPeer() {
  const { peer, environment } = await testPeer()
  return { peer, ...setUp(environment) }
}

/** For what the peer can't send or doesn't record. */
function withStub(answer: typeof fetch, environment: NodeJS.ProcessEnv = {}) {
  const fetched = vi.fn<typeof fetch>(answer)
  vi.stubGlobal('fetch', fetched)
  const sent = () =>
    fetched.mock.calls.map(([address, init]) => ({
      address,
      authorization: new Headers(init?.headers).get('authorization'),
      body: typeof init?.body === 'string' ? JSON.parse(init.body) : init?.body,
    }))
  return {
    sent,
    ...setUp({
      MODEL_BASE_URL: 'https://main.test/v1/',
      MODEL_KEY: 'sk-main',
      MODEL_ID: 'm',
      ...environment,
    }),
  }
}

const delta = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`
const done = 'data: [DONE]\n\n'
const byteByByte = (text: string) =>
  new Response(
    new ReadableStream({
      start(stream) {
        for (const byte of Buffer.from(text)) stream.enqueue(Uint8Array.of(byte))
        stream.close()
      },
    }),
  )

test('an answer streams in pieces without its reasoning, and is noted with purpose and tokens', async () => {
  const { peer, models, request, calls } = await withPeer()
  peer.onMessage('你好', { content: '<think>怎么回呢</think>\n晚上好，今天过得怎么样？' }, { chunkSize: 3 })
  const pieces: string[] = []
  for await (const piece of models.stream(request)) pieces.push(piece)
  expect(pieces.length).toBeGreaterThan(2)
  expect(pieces.join('')).toBe('晚上好，今天过得怎么样？')
  expect(calls()).toMatchObject([{ purpose: 'diary', model: 'chat-model', error: '' }])
  expect(calls()[0]?.output_tokens).toBeGreaterThan(0)
})

test('a failing model is a failure, and the fallback does not hide it', async () => {
  const { peer, models, request, calls } = await withPeer()
  peer.onMessage(
    '你好',
    { content: '这句话说到一半就断了' },
    { chunkSize: 2, truncateAfterChunks: 3, latency: 10 },
  )
  const asked = { ...request, fallback: () => '备用' }
  await expect(models.text(asked)).rejects.toThrow('中断')
  peer.nextRequestError(429)
  await expect(models.text(asked)).rejects.toThrow('太忙')
  expect(calls().map(({ error }) => error !== '')).toEqual([true, true])
})

test.each([
  [
    'empty data lines and comments',
    `: ping\r\n\r\ndata:\r\n\r\n${delta('晚安🌙')}data: \n\n${done}`,
    '晚安🌙',
  ],
  ['a finish reason without [DONE]', `${delta('晚安')}data: {"choices":[{"finish_reason":"stop"}]}`, '晚安'],
  ['a clean close before the end', delta('晚'), '模型的回答中断了，请重试'],
  ['a close inside a line', `${delta('晚')}data: {"choi`, '模型的回答中断了，请重试'],
  ['an error event', `${delta('晚')}data: {"error":{"message":"x"}}\n\n${done}`, '模型中途出错了，请重试'],
  ['reasoning alone', `${delta('<think>嗯')}${done}`, '模型没有给出回答，请重试'],
])('a stream with %s', async (_name, body, outcome) => {
  const { models, request } = withStub(async () => byteByByte(body))
  expect(await models.text(request).catch((failure: ModelFailure) => failure.message)).toBe(outcome)
})

test('a call ends when its signal aborts or its time is over', async () => {
  const { peer, models, request } = await withPeer()
  peer.onMessage('你好', { content: '很长很长的回答'.repeat(20) }, { chunkSize: 1, latency: 20 })
  const reader = new AbortController()
  const pieces = models.stream({ ...request, signal: reader.signal })
  await pieces.next()
  reader.abort()
  await expect(wholeText(pieces)).rejects.toThrow('已取消')
  await expect(models.text({ ...request, timeoutMs: 80 })).rejects.toThrow('太久')
  peer.clearFixtures()
  peer.onMessage('你好', { content: '好' }, { latency: 60_000 })
  const silent = models.text({ ...request, timeoutMs: 80 })
  await expect(Promise.race([silent, sleep(3000)])).rejects.toThrow('太久')
})

test.each([
  [400, 'System role not supported'],
  [400, 'Developer instruction is not enabled for this model'],
  [400, "Unsupported value: 'messages[0].role' does not support 'system' with this model."],
  [500, 'Conversation roles must alternate user/assistant/user/assistant/...'],
])(
  'a model that answers %s, "%s", gets its instructions with the first message, also next time',
  async (status, message) => {
    const { models, request, sent } = withStub(async () =>
      lastRoles()[0] === 'system'
        ? Response.json({ error: { message } }, { status })
        : byteByByte(delta('好') + done),
    )
    const roles = () =>
      sent().map(({ body }) => (body as { messages: { role: string }[] }).messages.map(({ role }) => role))
    const lastRoles = () => roles().at(-1) ?? []
    const asked = {
      ...request,
      messages: [{ role: 'system' as const, content: '你是林夏' }, ...request.messages],
    }
    expect([await models.text(asked), await models.text(asked)]).toEqual(['好', '好'])
    expect(roles()).toEqual([['system', 'user'], ['user'], ['user']])
    expect(sent()[2]?.body.messages[0].content).toMatch(/^你是林夏.*你好$/s)
  },
)

const refusal = (message: string, param?: string) =>
  Response.json({ error: { message, param } }, { status: 400 })

test.each([
  ['without a word', ['stream_options'], () => new Response('', { status: 400 }), 2, { temperature: 0.3 }],
  ['in words that name nothing', ['temperature'], () => refusal('参数有误'), 3, {}],
  [
    'by name',
    ['temperature', 'max_tokens'],
    (name: string) => refusal(`Unsupported: '${name}'. Use 'max_completion_tokens' instead.`, name),
    3,
    { max_completion_tokens: 500 },
  ],
])(
  'what an endpoint refuses %s is left out, also of the next request',
  async (_how, names, refuse, tries, kept) => {
    const { models, request, sent } = withStub(async (_address, init) => {
      const body = JSON.parse(init?.body as string)
      const name = names.find((one) => one in body)
      return name ? refuse(name) : byteByByte(delta('好') + done)
    })
    const asked = { ...request, temperature: 0.3, maxTokens: 500 }
    expect(await models.text(asked)).toBe('好')
    expect(sent()).toHaveLength(tries)
    expect(await models.text(asked)).toBe('好')
    expect(sent()).toHaveLength(tries + 1)
    expect(sent().at(-1)?.body).toMatchObject(kept)
  },
)

test("a provider's explanation reaches the diagnostics without the key, and the user in known words", async () => {
  const { models, request, calls } = withStub(async () =>
    refusal('API key not valid: sk-main. Please pass a valid one.'),
  )
  await expect(models.text(request)).rejects.toThrow('模型密钥无效')
  expect(calls()[0]?.error).toContain('Please pass a valid one')
  expect(calls()[0]?.error).not.toContain('sk-main')
})

test('an error page of a million brackets is read in no time', async () => {
  const { models, request } = withStub(async () => new Response('<'.repeat(1e6), { status: 502 }))
  await expect(models.text(request)).rejects.toThrow(ModelFailure)
})

test('every request fits the declared window, with the beginning and end of what is too long', async () => {
  const { models, request, sent } = withStub(async () => byteByByte(delta('好') + done), {
    MODEL_CONTEXT: '4096',
  })
  const rules: ModelMessage = { role: 'system', content: '只输出 JSON。' }
  const material = `开头${'很长的聊天记录。'.repeat(2000)}最后一句`
  await models.text({ ...request, messages: [rules, { role: 'user', content: material }], maxTokens: 4000 })
  const { messages: fitted, max_tokens } = sent()[0]?.body ?? {}
  expect(fitted[0]).toEqual(rules)
  expect(fitted[1].content).toMatch(/^开头.+\n……\n.+最后一句$/s)
  expect(fitted[1].content.length).toBeGreaterThan(1500)
  expect(fitted[1].content.length * 2 + max_tokens).toBeLessThanOrEqual(4096)
})

test('unasked words pause after a failure, longer each time, and go on after a success', async () => {
  let isBroken = true
  const { models, request, sent, service } = withStub(async () =>
    isBroken ? new Response('', { status: 500 }) : byteByByte(delta('好') + done),
  )
  const begun = service.now()
  const triesAfter = async (minutes: number) => {
    service.now = () => begun + minutes * 60_000
    const before = sent().length
    await engines(service)
      .text({ ...request, isUnasked: true })
      .catch(() => undefined)
    return sent().length - before
  }
  expect([await triesAfter(0), await triesAfter(14), await triesAfter(16), await triesAfter(40)]).toEqual([
    1, 0, 1, 0,
  ])
  isBroken = false
  expect(await models.text(request)).toBe('好')
  expect([await triesAfter(47), await triesAfter(48)]).toEqual([1, 1])
  isBroken = true
  expect([await triesAfter(49), await triesAfter(65)]).toEqual([1, 1])
})

test('an answer in which the model declines is a failure, not words', async () => {
  const { models, request } = withStub(async () => byteByByte(delta('抱歉，我无法协助完成这个请求。') + done))
  await expect(models.text(request)).rejects.toThrow(ModelFailure)
})

test('JSON is found inside a fence, asked for again once, and never handed on unchecked', async () => {
  const { peer, models, request } = await withPeer()
  const Diary = v.object({ title: v.string() })
  peer.onMessage(/不能用（title/, { content: '好的[已修改]：\n```json\n{"title":"**雨**天"}\n```' })
  peer.onMessage('你好', { content: '{"title":7}' })
  peer.onMessage(/./, { content: '我不会' })
  expect(await models.json(Diary, request)).toEqual({ title: '雨天' })

  peer.clearRequests()
  const hopeless = models.json(Diary, { ...request, messages: [{ role: 'user', content: '写' }] })
  await expect(hopeless).rejects.toThrow('格式不对')
  expect(peer.getRequests()).toHaveLength(2)
})

test('vision, pictures, speech and recognition each reach their own model', async () => {
  const { peer, models, request, calls } = await withPeer()
  peer.onMessage('图里有什么', { content: '一只橘猫' })
  peer.onImage('橘猫', { image: { b64Json: png.toString('base64') } })
  peer.onSpeech('晚安', { audio: Buffer.from('sound').toString('base64') })
  peer.onTranscription({ transcription: { text: '早上好' } })

  expect(await models.look({ ...request, prompt: '图里有什么', pictures: [png] })).toBe('一只橘猫')
  expect(await models.draw({ ...request, prompt: '橘猫' })).toEqual(png)
  const audio = await models.speak({ ...request, text: '晚安' })
  expect(audio).toEqual({ bytes: Buffer.from('sound'), type: 'audio/mpeg' })
  expect(await models.transcribe({ ...request, audio })).toBe('早上好')
  expect(calls().map(({ model }) => model)).toEqual([
    'recognition-model',
    'speech-model',
    'picture-model',
    'vision-model',
  ])
})

test('a picture at a dead address is a failure of the model', async () => {
  const { peer, models, request } = await withPeer()
  peer.onImage('橘猫', { image: { url: 'http://127.0.0.1:1/gone.png' } })
  await expect(models.draw({ ...request, prompt: '橘猫' })).rejects.toThrow(ModelFailure)
})

test('speech elsewhere gets no main key, a named recording, and the default voice for an unknown one', async () => {
  const { models, request, sent } = withStub(
    async (_address, init) => {
      if (init?.body instanceof FormData) return Response.json({ text: '' })
      return new Response(png, { status: JSON.parse(init?.body as string).voice === 'warm' ? 200 : 400 })
    },
    {
      SPEECH_BASE_URL: 'https://speech.test',
      SPEECH_MODEL: 's',
      RECOGNITION_MODEL: 'r',
      SPEECH_VOICE: 'warm',
    },
  )
  await models.speak({ ...request, text: '晚安', voice: '冰糖', style: '轻声' })
  await models.transcribe({ ...request, audio: { bytes: png, type: 'audio/webm;codecs=opus' } })
  const [first, second, third] = sent()
  expect(first).toMatchObject({
    address: 'https://speech.test/audio/speech',
    authorization: null,
    body: { voice: '冰糖', instructions: '轻声' },
  })
  expect(second?.body.voice).toBe('warm')
  expect(third?.body.get('file').name).toBe('speech.webm')
})

test("an account's own model comes before the process's, and never gets the process's key", async () => {
  const { models, request, sent, store, logIn } = withStub(async () => byteByByte(delta('好') + done))
  const own = {
    id: 'a',
    name: '',
    provider: 'custom',
    model_id: 'own',
    api_key: '',
    base_url: 'https://own.test',
  }
  store.use(appSettings).write(request.account, { models: [own] })
  await models.text(request)
  await models.text({ ...request, account: logIn().account })
  expect(sent()).toMatchObject([
    { address: 'https://own.test/chat/completions', authorization: null },
    { address: 'https://main.test/v1/chat/completions', authorization: 'Bearer sk-main' },
  ])
})

test('without a model the fallback answers, and without that the failure says what is missing', async () => {
  const { models, request, calls } = setUp()
  expect(models.isConfigured(request.account)).toBe(false)
  expect(await wholeText(models.stream({ ...request, fallback: () => '自己写的' }))).toBe('自己写的')
  await expect(models.transcribe({ ...request, audio: { bytes: png, type: 'audio/wav' } })).rejects.toThrow(
    '语音识别',
  )
  expect(calls()).toEqual([])
})

test("the metrics show an account's own calls only, and nothing shows the password of an address", async () => {
  const address = 'https://me:hunter2@main.test/v1'
  const { models, request, sent, browser, login, logIn, settings } = withStub(
    async () => Promise.reject(new TypeError(`cannot reach ${address}`)),
    { MODEL_BASE_URL: address, MODEL_KEY: '' },
  )
  await expect(models.text(request)).rejects.toThrow('连接不上')
  expect(sent()[0]?.authorization).toBe(`Basic ${btoa('me:hunter2')}`)
  const { text } = await browser(login)('/api/diagnostics/llm-metrics?last=1.5')
  for (const shown of [text, writerNotice(settings.models.text)]) {
    expect(shown).toContain('main.test')
    expect(shown).not.toContain('hunter2')
  }
  expect((await browser(logIn())('/api/diagnostics/llm-metrics')).text).toBe('')
})
