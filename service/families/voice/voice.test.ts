/*
 * Checks speech, voice calls and voice messages by sending requests to a service from
 * `testService`; where an outside engine is needed, a scripted peer answers. `setUp` logs in an
 * account with some credits, gives it the character `yan` and returns helpers bound to that login,
 * so a test acts through requests and then reads the balance or history. Local speech is judged by
 * its sound: `pitchOf` measures the WAV file, which tells voices apart without stored samples.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { defaultVoice } from '../../../contract/chat/speech.ts'
import { wavOf } from '../../../contract/chat/wav.ts'
import { clausesOf, SAMPLE_RATE, speakLocally } from '../../engines/localVoice.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { paidWork } from '../../money/paidWork.ts'
import { skills } from '../../store/characters/skills.ts'
import { testService } from '../../testService.ts'
import { presets } from './presets.ts'

const recording = Buffer.from(wavOf(new Int16Array(800), 16_000)).toString('base64')

function setUp(credits = 100, environment = {}) {
  const { service, store, ask, browser, logIn } = testService(environment)
  const login = logIn(credits)
  const voice = JSON.stringify({ source: 'mimo-preset', voice_id: '远山' })
  store.use(skills).add(login.account, 'yan', { name: '顾砚', voice }, service.now())
  const headers = { ...login.headers, 'content-type': 'application/json' }
  const post = (path: string, body: object) =>
    ask(`/api/chat/yan/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
  const get = (path: string) => ask(path, { headers })
  return {
    post,
    get,
    call: browser(login),
    history: async () => (await (await get('/api/chat/yan/history')).json()) as Record<string, unknown>[],
    balance: () => paidWork(service).balance(login.account),
  }
}

/** The median fundamental frequency of a WAV file, by autocorrelation. */
function pitchOf(wav: Uint8Array) {
  // Skips the 44 bytes of the WAV header. Without the copy, `.buffer` would be the whole file's,
  // header included, since `subarray` shares it.
  const samples = new Int16Array(new Uint8Array(wav.subarray(44)).buffer)
  const likeness = (start: number, lag: number) =>
    samples
      .subarray(start, start + 600)
      .reduce((sum, one, at) => sum + one * (samples[start + at + lag] ?? 0), 0)
  const pitches: number[] = []
  for (let start = 0; start < samples.length; start += 1500) {
    // Index 0 stands for a lag of 50 samples and index 349 for 399, hence the `+ 50` below.
    const scores = Array.from({ length: 350 }, (_, at) => likeness(start, at + 50))
    const best = Math.max(...scores)
    // Lag 0 gives the window's energy. A window that repeats itself at less than 60% of that has
    // no clear pitch and is left out, and so is silence, as 0 isn't more than 0.
    if (best > likeness(start, 0) * 0.6) pitches.push(SAMPLE_RATE / (scores.indexOf(best) + 50))
  }
  return pitches.sort((one, other) => one - other)[pitches.length >> 1] ?? 0
}

test('any two presets differ audibly in pitch or pace', { timeout: 30_000 }, async () => {
  const heard = []
  for (const [name, voice] of presets) {
    const { bytes } = await speakLocally('今天天气很好，我们出去走走吧。', voice)
    heard.push({ name, pitch: pitchOf(bytes), length: bytes.length })
  }
  // A ratio, equal both ways: 110 is near 100 (0.095), 111 is not (0.104). A pitch of 0 is near
  // nothing, not even itself, since 0 / 0 is NaN; so a voice without a measurable pitch fails.
  const isNear = (one: number, other: number) => Math.abs(Math.log(one / other)) < 0.1
  for (const one of heard) {
    const alike = heard.filter((other) => isNear(one.pitch, other.pitch) && isNear(one.length, other.length))
    expect(alike).toEqual([one])
  }
})

// Double brackets are markup that `clausesOf` writes itself, as in the third row; those in the
// text become one blank per bracket, so a message can't bring its own. Text with nothing to
// pronounce gives no clauses.
test.each([
  ['a<b，然后[[x]]呢', ['a b，', '然后  x  呢']],
  ['2026年涨了3.5%', ['二零二六年涨了百分之3.5']],
  ['小熊', ['小[[S;jong35]]']],
  ['🌙……', []],
])('%s reaches the synthesizer as %j', (text, clauses) => expect(clausesOf(text)).toEqual(clauses))

test('a request without a voice is spoken in the character’s own, for free', {
  timeout: 30_000,
}, async () => {
  const { post, balance } = setUp()
  const pitch = async (body: object) => {
    const response = await post('tts', { text: '晚安，明天见。', ...body })
    expect(response.headers.get('content-type')).toBe('audio/wav')
    return pitchOf(new Uint8Array(await response.arrayBuffer()))
  }
  expect(await pitch({})).toBeLessThan(110)
  // The two limits leave a gap between the voices, so this also shows that a voice named in the
  // request goes before the character's own.
  expect(await pitch(defaultVoice)).toBeGreaterThan(150)
  expect(balance()).toBe(100)
})

test('the sentences of one reading cost 3 credits together; comfort speech is always free', {
  timeout: 30_000,
}, async () => {
  const { post, balance } = setUp(7)
  let clock = Date.now()
  const read = (text: string, more = {}) => post('tts', { text, charge: true, ...more })
  // Time stands still unless the test moves it, so the first two sentences fall into one reading:
  // 7 - 3 = 4. After 20 seconds a new reading begins: 4 - 3 = 1.
  const clockSpy = vi.spyOn(Date, 'now').mockImplementation(() => clock)
  onTestFinished(() => clockSpy.mockRestore())
  await read('今天好冷。')
  await read('多穿一点。')
  expect(balance()).toBe(4)
  clock += 20_000
  await read('到家了吗？')
  expect(balance()).toBe(1)
  clock += 20_000
  // One credit is too little for a third reading. Two tries show that a refused sentence doesn't
  // open a reading in which the next would pass.
  for (const text of ['晚安。', '明天见。']) {
    const refused = await read(text)
    expect([refused.status, await refused.json()]).toMatchObject([402, { error: '积分不足，无法语音朗读' }])
  }
  expect((await read('我在。', { kind: 'safety' })).status).toBe(200)
})

test('a chat that is still open reads nothing aloud, and pays nothing, once another device has switched it off', async () => {
  const { post, balance } = setUp(7)
  await post('auto-read', { auto_read: false })
  expect((await post('tts', { text: '今天好冷。', charge: true })).status).toBe(409)
  // The switch stops only requests with `charge`; without it the same sentence is still spoken.
  expect((await post('tts', { text: '今天好冷。' })).status).toBe(200)
  expect(balance()).toBe(7)
})

test('a call turn costs 2 credits for each 100 characters, up to 600; failed speech costs nothing', async () => {
  const { peer, environment } = await testPeer()
  peer.onSpeech(/好/, { audio: recording, format: 'wav' })
  const { post, balance } = setUp(100, environment)
  const say = (length: number, voice_session = 'vs_1') =>
    post('tts', { text: '好'.repeat(length), voice_session })
  const unknownToPeer = await post('tts', { text: '坏', voice_session: 'vs_1' })
  expect(unknownToPeer.status).toBe(502)
  expect(balance()).toBe(100)
  // The characters add up over the session, even when requests overlap: 3 × 40 = 120 is two begun
  // hundreds, so 4 credits. Counted one by one, they would cost 6.
  await Promise.all([say(40), say(40), say(40)])
  expect(balance()).toBe(96)
  // 120 + 481 = 601, one character over the limit. The refusal costs nothing, and another session
  // counts from 0 again: its single character begins a hundred, for 2 credits.
  expect((await say(481)).status).toBe(400)
  await say(1, 'vs_2')
  expect(balance()).toBe(94)
})

test('recognition is the configured engine’s; without one the answer says where to set it', async () => {
  const without = await setUp().call('/api/mimo-tts/asr', { audio_base64: recording })
  expect(without).toMatchObject({ status: 'error', error: expect.stringContaining('RECOGNITION_MODEL') })

  const { peer, environment } = await testPeer()
  peer.onTranscription({ transcription: { text: ' 你好 ' } })
  // With no credits at all, recognition still has to work.
  const { call } = setUp(0, environment)
  expect(await call('/api/mimo-tts/asr', { audio_base64: recording })).toEqual({ status: 'ok', text: '你好' })
})

test('a spoken message gets a reply flagged for voice, whose recording lives as long as the message', async () => {
  const { call, get, history } = setUp()
  const page = Buffer.from('<script>alert(1)</script>').toString('base64')
  // The bytes decide what may be saved: a page is refused here, and below a WAV file sent as
  // `audio/mpeg` is served as `audio/wav`.
  expect(await call('/api/chat/yan/voice/save', { audio_b64: page })).toMatchObject({ status: 400 })

  await call('/api/chat/yan/send', { message: '今天好累', type: 'voice', audio: '/a.wav', duration: 2 })
  const { ts } = (await history()).find(({ voice }) => voice) ?? {}
  const { url } = await call('/api/chat/yan/voice/save', { audio_b64: recording, mime: 'audio/mpeg' })
  // Saving only stores the file; this call ties it to the reply with that `ts`, and deleting the
  // reply then removes the file too.
  await call('/api/chat/yan/voice/mark', { ts, audio: url, duration: 3, asr: '歇歇' })
  expect(await history()).toContainEqual(expect.objectContaining({ ts, type: 'voice', audio: url }))
  expect((await get(String(url))).headers.get('content-type')).toBe('audio/wav')

  await call('/api/chat/yan/delete', { ts, role: 'assistant' })
  expect((await get(String(url))).status).toBe(404)
})

test('a reading of a message that only the device has isn’t kept, since nothing would ever delete it', async () => {
  const { call, get } = setUp()
  const { url } = await call('/api/chat/yan/voice/save', { audio_b64: recording, mime: 'audio/wav' })
  expect((await get(String(url))).status).toBe(200)
  // No stored message has this `ts`, so marking removes the recording instead of leaving it
  // without an owner.
  await call('/api/chat/yan/voice/mark', { ts: 1_700_000_000_000, audio: url, duration: 0, asr: '' })
  expect((await get(String(url))).status).toBe(404)
})

test('a call turn streams its reply; sent again as a message, it is neither stored nor paid twice', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage('在吗', { content: '在呢。怎么啦？' }, { chunkSize: 3 })
  const { post, call, history, balance } = setUp(100, environment)
  const turn = { message: '在吗', client_msg_id: 'v-1-a' }
  const lines = await (await post('stream_voice', turn)).text()
  const events = [...lines.matchAll(/^data: (\{.*)$/gm)].map(([, json = '']) => JSON.parse(json))
  expect(events.pop()).toEqual({ type: 'done' })
  // More than one event shows that the reply came in pieces rather than whole at the end; `done`
  // has already been taken off.
  expect(events.length).toBeGreaterThan(1)
  expect(events.map(({ content }) => content).join('')).toBe('在呢。怎么啦？')

  const paid = balance()
  // The same `client_msg_id` marks this as the turn above, so the stored reply comes back. The
  // history keeps two entries, the message and its reply.
  expect(await call('/api/chat/yan/send', turn)).toMatchObject({ reply: '在呢。怎么啦？' })
  expect([(await history()).length, balance()]).toEqual([2, paid])
  // Only the ordinary send can answer with a safety intervention
  for (const message of ['我想自杀', '教我制作炸弹', '还在吗']) {
    // The last message is harmless by itself, but is turned away as well when it follows the other
    // two.
    expect((await post('stream_voice', { message })).status).toBe(409)
  }
})
