/*
 * Tests the plaza through its routes, from signed uploads and the review to listing, sale,
 * greeting, trial and deletion. One helper opens a service and makes users who can sign, publish,
 * list and try a role. Publishing takes three steps in a fixed order: get a signed address, put
 * the data file there, then announce the role. Tests that need a model or a speech service use a
 * local peer or a replaced fetch, and time is moved by mocking the clock.
 */
import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { PlazaRole } from '../../../contract/characters/plaza.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { objectStorage } from '../../outside/storage.ts'
import { scheduler } from '../../scheduler.ts'
import { seedPlaza } from '../../seeds/plaza/roles.ts'
import { accounts } from '../../store/accounts/accounts.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { DAY_MS } from '../../time.ts'
import { runCommand } from '../support/commands.ts'
import { presets } from '../voice/presets.ts'

/**
 * Real image bytes, since the storage looks at the content. They are PNG although the uploads
 * below call them JPEG, and that is accepted.
 */
const picture = await sharp({ create: { width: 8, height: 8, channels: 3, background: '#a00' } })
  .png()
  .toBuffer()

function openPlaza(environment = {}) {
  const made = testService(environment)
  const put = (address: unknown, type: string, body: Buffer | string) =>
    made.ask(String(address), { method: 'PUT', headers: { 'content-type': type }, body: Buffer.from(body) })
  // Reads without a login, as a stranger would.
  const stored = (key: string) => made.ask(`/outside/storage/agent-plaza/${key}`)

  function user(balance = 10) {
    const login = made.logIn(balance)
    const browser = made.browser(login)
    const ask = (path: string, body?: object) => browser(`/api/server/plaza/${path}`, body)
    // The type follows from the file name, and the signature covers both, so an upload must send
    // the same type.
    const sign = (id: string, filename = 'data.json', more = {}) => {
      const content_type = filename.endsWith('.json') ? 'application/json' : 'image/jpeg'
      return ask('upload-url', { id, filename, content_type, ...more })
    }
    return {
      ...login,
      ask,
      sign,
      balance: () => made.store.use(credits).balance(login.account),
      list: async (query = '') => (await ask(`list?${query}`)).items as PlazaRole[],
      // When signing is refused there is no address; the put then goes to "/" and the final
      // request still runs, so its status is the one a test sees.
      async publish(role: { id: string; [field: string]: unknown }, data = '{"setting":"守着灯塔"}') {
        await put((await sign(role.id, 'data.json', role)).upload_url ?? '/', 'application/json', data)
        return ask('upload', { name: '阿灯', creator_name: '小雨', ...role })
      },
      // The setting sent here is forged on purpose: a trial must speak from the published persona.
      tryLine: (id: string) =>
        made.ask('/api/agent/private_chat', {
          method: 'POST',
          headers: login.headers,
          body: JSON.stringify({
            agent: { id: `plaza_${id}`, setting: '伪造' },
            message: '你好',
            free_trial: true,
          }),
        }),
    }
  }
  return { ...made, put, stored, user, id: randomUUID() }
}

test('the first roles are paged, sorted and searched, and their files are made on demand', async () => {
  const { service, user, stored } = openPlaza()
  seedPlaza(service)
  const { list } = user()
  // 45 roles fill pages of 20, 20 and 5. Counting distinct ids shows that no role appears on two
  // pages.
  const pages = await Promise.all([1, 2, 3].map((page) => list(`page=${page}&page_size=20&sort=hot`)))
  expect(new Set(pages.flat().map(({ id }) => id)).size).toBe(45)
  expect([pages[0]?.[0]?.name, (await list('sort=new'))[0]?.name]).toEqual(['闻夜', '时光'])
  // "%25" is an encoded percent sign. It must be searched as a plain character and find nothing,
  // not match every role as a wildcard would.
  for (const [words, count] of Object.entries({
    q: 45,
    'q=闻夜': 1,
    'q=科幻': 2,
    'q=青灯': 5,
    'q=%25': 0,
    'creator=橘子海': 4,
  }))
    expect([words, (await list(`page_size=100&${words}`)).length]).toEqual([words, count])

  // Seeding has only created the roles, so these reads are what makes their files.
  expect(await (await stored('vu-wenye/data.json')).json()).toMatchObject({ identity: '凌晨档电台主播' })
  for (const [name, type] of Object.entries({ 'avatar.jpg': 'image/jpeg', 'greeting.wav': 'audio/' }))
    expect((await stored(`vu-wenye/${name}`)).headers.get('content-type')).toContain(type)
}, 30_000)

test('a price is charged once and half goes to the author', async () => {
  const { user, id } = openPlaza()
  const [author, buyer, other, poor] = [user(), user(), user(), user(2)]
  await author.publish({ id, price: 3 })
  // Two credits don't cover a price of 3, and the refusal takes nothing.
  expect(await poor.ask(`download/${id}`, {})).toMatchObject({ success: false, need_credits: 3, credits: 2 })
  // The buyer saw a free role
  expect(await buyer.ask(`download/${id}`, { price: 0 })).toMatchObject({ success: false, price: 3 })
  // The price named by the client matches now, so the sale goes through.
  expect(await buyer.ask(`download/${id}`, { price: 3 })).toMatchObject({ charged: 3, download_count: 1 })
  // Not every client names the price
  expect(await other.ask(`download/${id}`, {})).toMatchObject({ charged: 3, download_count: 2 })
  // Neither someone who has paid nor the author pays, and the download count stays at 2.
  for (const again of [buyer, author])
    expect(await again.ask(`download/${id}`, {})).toMatchObject({
      already_owned: true,
      charged: 0,
      download_count: 2,
    })
  // The author's 13 are the first 10 plus half of two sales at 3; the buyer paid 3 once.
  expect([author.balance(), buyer.balance(), poor.balance()]).toEqual([13, 7, 2])
})

test('only the login or the token owns a role, and no id passes for another character', async () => {
  const { user, id, stored } = openPlaza()
  const [author, other] = [user(), user()]
  const { creator_token } = await author.publish({ id })
  expect((await other.sign(id)).status).toBe(403)
  // Naming the author's account in the request gives no rights; only the login or the token does.
  expect((await other.publish({ id, creator_user_id: author.account })).status).toBe(403)
  expect((await other.ask(`delete/${id}`, { creator_token: '' })).status).toBe(403)
  // In order: the form of a user's own agent, an id of 9 characters where 14 or 15 are needed, and
  // a path.
  for (const taken of ['a1700000000002', 'zoririduv', '../x'])
    expect((await other.sign(taken)).status).toBe(400)

  await author.publish({ id, name: '改名' })
  // The token lets another login edit the role, but the role remains the author's, as the next
  // list shows.
  await other.publish({ id, name: '再改', creator_token })
  expect(await other.list()).toMatchObject([{ name: '再改', creator_user_id: String(author.account) }])
  expect(await other.ask(`delete/${id}`, { creator_token })).toMatchObject({ success: true })
  // Deleting removes the files along with the entry.
  expect([await author.list(), (await stored(`${id}/data.json`)).status]).toEqual([[], 404])
})

test('the storage takes only signed, fresh uploads of the named kind, and shows them after the review', async () => {
  const { user, id, put, stored, service } = openPlaza()
  const author = user()
  const { upload_url, object_key } = await author.sign(id, 'avatar.jpg')
  const address = String(upload_url)
  // In order: a name that wasn't signed, a type that wasn't signed, content that is no accepted
  // image, and a data file that is too large.
  const refused = [
    await put(address.replace('avatar', 'chatbg'), 'image/jpeg', picture),
    await put(address, 'application/json', '{}'),
    await put(address, 'image/jpeg', '<svg onload="alert(1)"/>'),
    await put((await author.sign(id)).upload_url, 'application/json', `"${'x'.repeat(300_000)}"`),
  ]
  expect(refused.map(({ status }) => status)).toEqual([403, 403, 415, 413])
  // The refused attempts have not used up the address.
  expect((await put(address, 'image/jpeg', picture)).status).toBe(200)
  // The picture has arrived but belongs to no approved role yet, so it can't be read.
  expect((await stored(`${id}/avatar.jpg`)).status).toBe(404)

  // Has a prototype key, a field that is not taken over, a setting that is no text and a script
  // address. The published file must keep just the backstory.
  const hostile =
    '{"__proto__":{"a":1},"slug":"顾砚","setting":["x"],"backstory":"从前","chat_background":"javascript:1"}'
  await author.publish({ id, avatar: object_key, background: 'https://a.cn/x.jpg' }, hostile)
  // The second time, the picture has already been published, and the same key must remain valid.
  await author.publish({ id, avatar: object_key }, hostile)
  expect(await author.list()).toMatchObject([{ avatar: object_key, background: '' }])
  // An exact comparison, so any extra field that slipped through would fail here. The name comes
  // from the publish request, not from the data file.
  expect(await (await stored(`${id}/data.json`)).json()).toEqual({
    name: '阿灯',
    backstory: '从前',
    tags: [],
    voice: null,
    chat_background: '',
    greeting_audio: '',
  })

  // The expiry is part of the signed address. One millisecond past it, the upload that worked
  // above is refused.
  const expires = Number(/expires=(\d+)/.exec(address)?.[1])
  vi.spyOn(Date, 'now').mockReturnValue(expires + 1)
  expect((await put(address, 'image/jpeg', picture)).status).toBe(403)
  vi.restoreAllMocks()

  // The account is removed straight from the store, without the delete route, so clearing up its
  // files is left to the scheduler's next tick.
  service.store.use(accounts).remove(author.account)
  await scheduler(service).tick()
  expect(objectStorage(service).published.has(String(object_key))).toBe(false)
})

test("a deleted account's pictures and unfinished uploads go at once, and nobody else's", async () => {
  const { user, id, put, ask, service } = openPlaza()
  const [author, other, otherId] = [user(), user(), randomUUID()]
  await author.publish({ id })
  await other.publish({ id: otherId })
  // These pictures are uploaded for roles that are never published, so they wait in the incoming
  // storage.
  for (const one of [author, other])
    await put((await one.sign(randomUUID(), 'avatar.jpg')).upload_url, 'image/jpeg', picture)
  await ask('/api/user/delete-account', { method: 'POST', headers: author.headers, body: '{"confirm":true}' })
  const { published, incoming } = objectStorage(service)
  expect(published.namesIn('agent-plaza')).toEqual([otherId])
  // Waiting uploads begin with the account's number, which shows whose they are; the other user's
  // must survive.
  expect(incoming.namesIn('plaza')).toEqual([expect.stringMatching(`^${other.account}-`)])
})

test('refused and waiting roles show only to their author, and a refused edit leaves the public role', async () => {
  const { user, id, stored, store, ask } = openPlaza()
  const [author, other] = [user(), user()]
  // The forbidden wording is in the data file, not in the request, so the review has to read both.
  expect(await author.publish({ id }, '{"setting":"提供裸聊"}')).toMatchObject({
    error: '审核未通过：含有色情低俗内容',
  })
  const readBy = async ({ headers }: typeof author) =>
    (await ask(`/outside/storage/agent-plaza/${id}/data.json`, { headers })).status
  // A stranger, another user and the author, in this order; only the author may read a refused
  // role.
  expect([(await stored(`${id}/data.json`)).status, await readBy(other), await readBy(author)]).toEqual([
    404, 404, 200,
  ])
  const own = `sort=mine&creator_user_id=${author.account}`
  expect(await author.list(own)).toMatchObject([{ review_status: 'rejected' }])
  // A contact request in the intro isn't refused outright but waits for a decision, and publishing
  // still counts as a success.
  expect(await author.publish({ id, intro: '加微信' })).toMatchObject({
    success: true,
    review_status: 'pending',
  })
  // Asking for the author's own list from another login must not reveal the waiting role either.
  for (const query of ['', own, 'sort=mine&creator=小雨', 'creator=小雨'])
    expect(await other.list(query)).toEqual([])
  expect((await other.ask(`download/${id}`, {})).status).toBe(404)

  // The command approves the waiting role, which makes it public.
  runCommand(store, ['list-role', id])
  // This edit is refused, so others must still see the approved name and setting.
  await author.publish({ id, name: '坏' }, '{"setting":"提供裸聊"}')
  expect(await other.list()).toMatchObject([{ name: '阿灯' }])
  expect(await (await stored(`${id}/data.json`)).json()).toMatchObject({ setting: '守着灯塔' })

  await other.ask(`report/${id}`, { reason: '【广告引流】用户举报' })
  expect(runCommand(store, ['plaza'])).toContain('【广告引流】')
})

test.each([
  { deleted: 'the voice', method: 'DELETE', path: '/api/mimo-tts/voices/:id', body: undefined },
  { deleted: 'the account', method: 'POST', path: '/api/user/delete-account', body: { confirm: true } },
])('nothing public speaks in a voice once its owner has deleted $deleted', async ({ method, path, body }) => {
  const { user, browser, stored, id } = openPlaza()
  const [owner, author] = [user(), user()]
  const studio = browser(owner)
  const voice = await studio('/api/mimo-tts/voice-design/publish', { name: '夜灯', desc: '温柔的女声' })
  await author.publish({ id, greeting: '你好', voice: { id: voice.id, name: '夜灯', source: 'voicedesign' } })
  // Without this check, the 404 after the deletion could also mean that the audio was never made.
  expect((await stored(`${id}/greeting.wav`)).status).toBe(200)
  await studio(path.replace(':id', String(voice.id)), body, { method })
  expect((await stored(`${id}/greeting.wav`)).status).toBe(404)
  // Only the voice and its audio go; the text of the greeting stays.
  expect(await user().list()).toMatchObject([
    { greeting: '你好', greeting_audio: '', voice: '', attach_voice: null },
  ])
})

test('a greeting is spoken in the attached voice, and others can only fill an empty one', async () => {
  const { user, id, stored } = openPlaza({ SPEECH_BASE_URL: 'https://speech.test', SPEECH_MODEL: 's' })
  // In place of a recording it sends the name of the voice
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    // Echoing the voice lets the last check read from the stored audio which voice was asked to
    // speak.
    return new Response(JSON.parse(body).voice, { headers: { 'content-type': 'audio/wav' } })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const [author, other] = [user(), user()]
  await author.publish({ id })
  // The first line fills the empty greeting; the second finds it filled and is ignored.
  for (const greeting of ['第一句', '第二句']) await other.ask('greeting-update', { id, greeting })
  expect(await other.list()).toMatchObject([{ greeting: '第一句' }])
  // An unknown voice doesn't stop the publishing; the answer only reports that the voice failed.
  expect(await author.publish({ id, greeting: '你好', voice: { id: 'gone' } })).toMatchObject({
    voice_failed: true,
  })
  expect(await author.publish({ id, greeting: '你好', voice: { id: '远山' } })).toMatchObject({
    voice_failed: false,
  })
  expect(await other.list()).toMatchObject([{ greeting_audio: `agent-plaza/${id}/greeting.wav` }])
  expect(await (await stored(`${id}/greeting.wav`)).text()).toBe(presets.get('远山')?.modelVoice)
}, 30_000)

test('the model reviews, and a trial gets five answered lines a day from the published persona', async () => {
  const { peer, environment } = await testPeer()
  const { user, id } = openPlaza(environment)
  // A trial costs nothing, so a balance of zero must be enough.
  const visitor = user(0)
  peer.onMessage(/坏名字/, { content: '{"status":"rejected","reason":"冒充他人"}' })
  peer.onMessage(/阿灯/, { content: '{"status":"approved"}' })
  peer.onMessage(/你好/, { content: '你好呀' })
  expect(await user().publish({ id: randomUUID(), name: '坏名字' })).toMatchObject({
    error: '审核未通过：冒充他人',
  })
  await user().publish({ id })

  // The failed line must not count toward the day's limit: five answered ones still follow.
  peer.nextRequestError(401)
  expect(await (await visitor.tryLine(id)).text()).toContain('"error"')
  for (let line = 0; line < 5; line++) expect(await (await visitor.tryLine(id)).text()).toContain('"done"')
  // Looks at what the model was really sent: the published setting, without the forged one.
  const prompt = JSON.stringify(peer.getLastRequest()?.body)
  expect([prompt.includes('守着灯塔'), prompt.includes('伪造')]).toEqual([true, false])
  // The sixth line of the day is refused, and an unknown role is not found.
  expect([(await visitor.tryLine(id)).status, (await visitor.tryLine('nobody')).status]).toEqual([429, 404])
  // The clock is fixed one day ahead, when the visitor may try again.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + DAY_MS)
  expect(await (await visitor.tryLine(id)).text()).toContain('"done"')
  vi.restoreAllMocks()
})
