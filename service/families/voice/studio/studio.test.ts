/*
 * Tests the voice routes by what a user would see, hear and pay. `setUp` makes a service for each
 * test, and each `user()` logs in with credits of their own, so an owner can be set against a
 * stranger. The helpers upload, clone and listen. `hear` measures the returned audio with the same
 * analysis that cloning uses, so pitch and pace are checked in the sound itself and not in stored
 * settings.
 */
import { expect, test, vi } from 'vitest'
import type { PublicVoice } from '../../../../contract/chat/publicVoice.ts'
import { wavOf } from '../../../../contract/chat/wav.ts'
import { createApp } from '../../../app.ts'
import { speakLocally } from '../../../engines/localVoice.ts'
import { paidWork } from '../../../money/paidWork.ts'
import { voices } from '../../../store/characters/voices.ts'
import { files } from '../../../store/files.ts'
import { testService } from '../../../testService.ts'
import { traitsOfSample } from './sample.ts'

const SENTENCE = '今天下班以后我想去河边慢慢走一走再回家做饭'

function setUp() {
  const { service, ask, browser, logIn } = testService()
  function user(credits = 100) {
    const login = logIn(credits)
    const send = browser(login)
    const call = (path: string, body?: object, init?: RequestInit) => send(`/api/mimo-tts${path}`, body, init)
    const items = async () => (await call('/voices')).items as PublicVoice[]
    async function upload(bytes: Uint8Array) {
      const body = new FormData()
      // The file is labelled WAV whatever it holds, so a refusal shows that the bytes were judged
      // and not the label.
      body.append('file', new File([Buffer.from(bytes)], 'sample.wav', { type: 'audio/wav' }))
      return call('/upload', undefined, { method: 'POST', body })
    }
    return {
      account: login.account,
      call,
      items,
      upload,
      balance: () => paidWork(service).balance(login.account),
      clone: async (bytes: Uint8Array) => {
        await call('/clone', { name: '我', sample_key: (await upload(bytes)).object_key })
        // The order is answered before the job is done. The wait ends on `failed` as well as on
        // `ready`, and at once if no voice is listed.
        await vi.waitUntil(async () => (await items())[0]?.status !== 'generating', 10_000)
        return (await items())[0] as PublicVoice
      },
      hear: async (voice_id: unknown) => {
        const headers = { ...login.headers, 'content-type': 'application/json' }
        const body = JSON.stringify({ text: SENTENCE, voice_id })
        const response = await ask('/api/mimo-tts/speak', { method: 'POST', headers, body })
        const wav = Buffer.from(await response.arrayBuffer())
        // Throws `UnusableSample` if the answer isn't a 16-bit WAV with enough voiced sound, so a
        // silent answer fails the test.
        const { hertz } = await traitsOfSample(wav)
        return { hertz, bytes: wav.length, origin: response.headers.get('x-tts-source') }
      },
    }
  }
  return { service, user }
}

test.each([
  ['/voice-design/publish', { name: '加微信 vx123', desc: '温柔' }],
  ['/voice-design/publish', { name: '夜', intro: '提供裸聊', desc: '温柔' }],
])('%s refuses %j, which every user would read', async (path, voice) => {
  const { call } = setUp().user()
  expect(await call(path, voice)).toMatchObject({ status: 400 })
})

test('a description decides how high and how fast the published voice speaks', async () => {
  const { call, hear } = setUp().user()
  // No attempt is sent, so the two voices get different ids although they share a name.
  const heardAs = async (desc: string) => hear((await call('/voice-design/publish', { name: '试', desc })).id)
  const deep = await heardAs('低沉、慵懒的男声')
  const bright = await heardAs('甜美活泼的少女音')
  expect(deep.origin).toBe('voicedesign')
  // 低沉 and 慵懒 take 5 semitones off the male base of 102 Hz, and the digest shifts that by about
  // one either way: 72 to 81 Hz.
  expect(deep.hertz).toBeLessThan(95)
  // 甜, 少女 and 活泼 add 7.5 semitones to the female base of 190 Hz, which gives 277 to 310 Hz with
  // the digest's shift.
  expect(bright.hertz).toBeGreaterThan(240)
  // Both speak the same sentence, so the longer audio is the slower voice: rates of 157 to 173
  // against 252 to 268.
  expect(deep.bytes / bright.bytes).toBeGreaterThan(1.3)
})

test.each([
  { variant: 'm1', pitch: 45, rate: 170 },
  { variant: 'f2', pitch: 75, rate: 250 },
])('a clone of $variant takes the pitch and pace of its recording, which is not kept', async (spoken) => {
  const { service, user } = setUp()
  const { account, clone, hear, balance } = user()
  const { bytes } = await speakLocally(SENTENCE, spoken)
  const heard = await hear((await clone(bytes)).id)
  expect(heard.origin).toBe('voiceclone')
  // Recording and clone are measured alike, so errors of the analysis largely cancel out. 8% is
  // about 1.3 semitones.
  expect(Math.abs(heard.hertz / (await traitsOfSample(Buffer.from(bytes))).hertz - 1)).toBeLessThan(0.08)
  expect(Math.abs(heard.bytes / bytes.length - 1)).toBeLessThan(0.2)
  expect(balance()).toBe(90)
  expect(service.store.use(files).list(account, 'voice-sample')).toEqual([])
})

// The first is two seconds of silence, which decodes but holds no voice. The second passes the
// upload check by its first bytes and fails only in the job, so both reach the refund.
test.each([
  ['人声', wavOf(new Int16Array(32_000), 16_000)],
  ['无法解码', Buffer.from('ID3 and no more')],
])('a clone that fails over %s says so, costs nothing and is hidden from others', async (reason, bytes) => {
  const { user } = setUp()
  const { clone, balance } = user()
  expect(await clone(bytes)).toMatchObject({ status: 'failed', error: expect.stringContaining(reason) })
  expect(balance()).toBe(100)
  expect(await user().items()).toEqual([])
})

test('an upload that is cloned again under another name gives the same voice and is paid once', async () => {
  const { call, upload, items, balance } = setUp().user()
  const { bytes } = await speakLocally(SENTENCE, { variant: 'm1', pitch: 45, rate: 170 })
  const { object_key: sample_key } = await upload(bytes)
  const { id } = await call('/clone', { name: '我', sample_key })
  // The id derives from the upload's key, so the second order finds the voice and renames it
  // before anything is paid.
  expect(await call('/clone', { name: '河边', sample_key })).toMatchObject({ status: 'ok', id })
  await vi.waitUntil(async () => (await items())[0]?.status === 'ready', 10_000)
  expect([await items(), balance()]).toMatchObject([[{ id, name: '河边' }], 90])
})

test('a voice that is published again in the same attempt and under another name is renamed, and stands there once', async () => {
  const { user } = setUp()
  const [{ call, items }, other] = [user(), user()]
  // Both users send the same attempt. The id is hashed from account and attempt, so the second
  // user gets a voice of their own.
  const publish = (who: typeof call, name: string) =>
    who('/voice-design/publish', { name, desc: '温柔', attempt: 'w-1' })
  const { id } = await publish(call, '真名')
  expect(await publish(call, '夜灯')).toMatchObject({ status: 'ok', id })
  expect(await items()).toMatchObject([{ id, name: '夜灯' }])
  await publish(other.call, '别人的')
  expect(await items()).toHaveLength(2)
})

test('markup, a foreign recording and too few credits are refused', async () => {
  const { user } = setUp()
  // Seven credits buy one slot at 5 but no clone at 10, and the 2 left over don't buy a second
  // slot.
  const poor = user(7)
  expect(await poor.upload(Buffer.from('<svg onload="alert(1)"/>'))).toMatchObject({ status: 400 })
  const order = { name: '我', sample_key: (await poor.upload(wavOf(new Int16Array(9), 8000))).object_key }
  // This user has credits enough, so the 404 comes from the recording belonging to another
  // account.
  expect(await user().call('/clone', order)).toMatchObject({ status: 404 })
  expect(await poor.call('/clone', order)).toMatchObject({ error: '积分不足' })
  expect(await poor.call('/unlock-slot', {})).toMatchObject({ status: 'ok' })
  expect(await poor.call('/unlock-slot', {})).toMatchObject({ error: '积分不足' })
  expect([poor.balance(), await poor.items()]).toEqual([2, []])
  expect(await poor.call('/voices')).toMatchObject({ unlocked_slots: 1 })
})

test('the login, not the creator field, says whose voice it is; an unlisted one keeps speaking', async () => {
  const { user } = setUp()
  const [owner, other] = [user(), user()]
  const creator = '13900000000'
  const { id } = await owner.call('/voice-design/publish', { name: '夜', desc: '温柔', creator })
  const remove = (who: typeof owner) => who.call(`/voices/${String(id)}`, undefined, { method: 'DELETE' })
  expect(await other.items()).toMatchObject([{ id, is_mine: false }])
  expect(JSON.stringify(await other.items())).not.toContain(creator)
  expect(await other.call('/unpublish', { id, creator })).toMatchObject({ status: 404 })
  expect(await remove(other)).toMatchObject({ status: 404 })

  await owner.call('/unpublish', { id })
  expect(await other.items()).toEqual([])
  expect(await owner.items()).toMatchObject([{ id, is_mine: true, status: 'unlisted' }])
  expect((await other.hear(id)).origin).toBe('voicedesign')
  // Unlisting is noted in the ledger too, but must not be reported as a deletion.
  expect((await owner.call('/voices')).deleted).toEqual([])
  await remove(owner)
  expect((await other.hear(id)).origin).toBe('preset')
  expect((await owner.call('/voices')).deleted).toEqual([id])
})

test('a clone that a restart interrupted fails and is refunded once', async () => {
  const { service, user } = setUp()
  const { account, items, balance } = user(0)
  // Added straight to the store, so no job is running for it. The account starts at 0, so a
  // balance of 10 can only be the refund.
  service.store.use(voices).add(account, { id: 'cut', type: 'clone', name: '我', intro: '' }, 1)
  createApp(service)
  // The second start finds nothing unfinished; a second refund would make the balance 20.
  createApp(service)
  expect([await items(), balance()]).toMatchObject([[{ status: 'failed' }], 10])
})
