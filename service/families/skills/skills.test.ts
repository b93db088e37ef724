/*
 * Tests the character routes over HTTP: the life of a record, avatars, portraits, drawn pictures
 * and memory. Each test builds a service of its own through `keeper`, which logs one user in and
 * returns helpers bound to that login. Tests that need a second user or an engine's settings go
 * through the returned `logIn` and `store`. Where a picture engine is called, the global `fetch`
 * is replaced for that one request.
 */
import { expect, test, vi } from 'vitest'
import { ABSENT_TAG, type ListedSkill, type Skill } from '../../../contract/characters/skill.ts'
import { officialSlug } from '../../../contract/characters/slugs.ts'
import { seedCharacters } from '../../seeds/characters.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { characterPictures } from '../../store/characters/characterPictures.ts'
import { testService } from '../../testService.ts'

/**
 * The upload routes accept these bytes as a PNG, and downloads are compared with them byte for
 * byte.
 */
const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

function keeper() {
  // `call` sends JSON: GET without a body and POST with one, unless a method is named. Its last
  // parameter swaps in another user's headers.
  const { service, ask, logIn, store } = testService()
  const { account, headers } = logIn()
  const call = (path: string, body?: unknown, method = body === undefined ? 'GET' : 'POST', by = headers) =>
    ask(path, {
      method,
      headers: { ...by, 'content-type': 'application/json' },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
  // The file claims to be `avatar.png` of type image/png whatever its bytes are, so a refusal can
  // only come from the content. No content type is set here, because the multipart boundary has to
  // be filled in by the request itself.
  const upload = (path: string, field: string, bytes: string | Buffer<ArrayBuffer>, name = 'avatar.png') => {
    const form = new FormData()
    form.set(field, new File([bytes], name, { type: 'image/png' }))
    return ask(path, { method: 'POST', headers, body: form })
  }
  // Reads the body without looking at the status, so a test that cares about the status uses
  // `call`.
  const read = async <T>(path: string, body?: unknown, method?: string) =>
    (await call(path, body, method)).json() as Promise<T>
  return { service, store, account, headers, logIn, ask, call, read, upload }
}

test('a character is made, read under both forms of its slug, changed in part and deleted', async () => {
  const { call, read } = keeper()
  const form = {
    slug: '小北',
    name: '小北',
    gender: '女',
    age: 20,
    profile: { occupation: '学生' },
    initial_persona: '爱笑',
  }
  expect((await call('/api/skills', form)).status).toBe(201)
  // Only the name differs, so the conflict comes from the slug.
  expect((await call('/api/skills', { ...form, name: '另一个' })).status).toBe(409)

  await call('/api/skills/小北', { impression: '话很多' }, 'PUT')
  // `changed` names the age alone. The stale name 北北 is sent along but must not be written, which
  // is why the record below still says 小北 while the age becomes 21.
  const outdated = { name: '北北', age: 19, changed: ['age'] }
  await call('/api/skills/小北', { ...outdated, age: 21 }, 'PUT')
  // The raw and the percent-encoded path must lead to the same record.
  expect(await read<Skill>('/api/skills/小北/meta')).toEqual(
    await read(`/api/skills/${encodeURIComponent('小北')}/meta`),
  )
  expect(await read<Skill>('/api/skills/小北/meta')).toMatchObject({
    name: '小北',
    age: 21,
    impression: '话很多',
  })
  expect(await read('/api/skills/小北/persona')).toEqual({ content: '爱笑' })
  expect(await read('/api/skills/小北/image-sharing', { image_sharing: 'off' }, 'PATCH')).toEqual({
    status: 'updated',
  })

  expect(await read('/api/skills/小北', undefined, 'DELETE')).toEqual({ success: true })
  // After the deletion the slug is unknown again, and the list is empty too.
  expect((await call('/api/skills/小北/meta')).status).toBe(404)
  expect(await read('/api/skills')).toEqual([])
})

// A slug becomes one segment of a path. Separators, a question mark, a line break, dots that climb
// and blank text would each break that, so creation answers 400.
test.each(['..', 'a/b', 'a\\b', 'a?b', '', ' ', 'a\nb'])('the slug %j would lead elsewhere', async (slug) => {
  const { call } = keeper()
  expect((await call('/api/skills', { slug, name: '名字' })).status).toBe(400)
})

test('only real pictures become avatars and chat pictures, whatever they are called', async () => {
  const { call, upload, read } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  expect((await call('/api/skills/a/avatar', undefined, 'HEAD')).status).toBe(404)
  // Sent under the default picture name and type, this markup must be refused by all three upload
  // routes.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>'
  for (const path of ['/api/skills/a/avatar', '/api/image/portrait/a']) {
    expect((await upload(path, 'file', svg)).status).toBe(400)
  }
  expect((await upload('/api/skills/a/upload-image', 'image', svg)).status).toBe(400)

  // The reverse case: real picture bytes pass although the name holds a path and ends in .html.
  // The type served afterwards follows the bytes and not that name.
  expect((await upload('/api/skills/a/avatar', 'file', png, '../../x.html')).status).toBe(200)
  const avatar = await call('/api/skills/a/avatar')
  expect(avatar.headers.get('content-type')).toBe('image/png')
  expect(avatar.headers.get('x-content-type-options')).toBe('nosniff')
  expect(Buffer.from(await avatar.arrayBuffer())).toEqual(png)
  // The record holds only a marker, which tells clients that the avatar lies in a file.
  expect(await read<Skill>('/api/skills/a/meta')).toMatchObject({ avatar: '__img__' })

  // The returned address must be usable as it stands.
  const { url } = (await (await upload('/api/skills/a/upload-image', 'image', png)).json()) as { url: string }
  expect((await call(url)).status).toBe(200)
})

test('a picked picture that comes with a new character is kept as a file', async () => {
  const { call, read } = keeper()
  const avatar = `data:image/png;base64,${png.toString('base64')}`
  await call('/api/skills', { slug: 'a', name: '甲', avatar })
  // The data URL from the form must not come back in the list; the marker takes its place and the
  // avatar route serves the file.
  expect((await read<ListedSkill[]>('/api/skills'))[0]?.avatar).toBe('__img__')
  expect((await call('/api/skills/a/avatar')).status).toBe(200)
})

test('pictures of a character can be seen, listed and deleted by its own user only', async () => {
  const { call, read, logIn } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  const reply = await read('/api/image/generate-avatar', { slug: 'a', description: '短发，眼镜' })
  const { images } = await read<{ images: { filename: string; path: string }[] }>('/api/image/generated/a')
  // The empty default satisfies the types if nothing was listed; the comparison with the reply's
  // path would then fail.
  const [drawn = { filename: '', path: '' }] = images
  expect(reply).toEqual({ status: 'ok', path: drawn.path })
  expect((await call(drawn.path)).headers.get('content-type')).toBe('image/webp')

  const stranger = logIn().headers
  // Another user gets 404, the same answer as for a picture that doesn't exist.
  expect((await call(drawn.path, undefined, 'GET', stranger)).status).toBe(404)
  // The status of the stranger's deletion isn't checked. What counts is that the owner can still
  // load the picture afterwards, until the owner deletes it.
  await call(`/api/image/generated/a/${drawn.filename}`, undefined, 'DELETE', stranger)
  expect((await call(drawn.path)).status).toBe(200)
  await call(`/api/image/generated/a/${drawn.filename}`, undefined, 'DELETE')
  expect((await call(drawn.path)).status).toBe(404)
  // An encoded slash stays inside one path segment, so it reaches the file name parameter. A
  // SQLite database file begins with the word SQLite, so its absence shows that the database
  // wasn't sent.
  for (const path of ['/api/image/generated/..%2F..%2Fservice.sqlite', '/api/image/uploaded/..%2Fx.png']) {
    expect(await (await call(path)).text()).not.toContain('SQLite')
  }
})

test('asking whether a picture exists is no failed request', async () => {
  const { call, upload, ask, headers } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  // The client sends the tag that stands for no picture. While that is still true the answer is
  // 304, which a browser doesn't report as an error; a plain HEAD without the tag gets 404.
  const probe = async (path: string) =>
    (await ask(path, { method: 'HEAD', headers: { ...headers, 'if-none-match': ABSENT_TAG } })).status
  const paths = ['/api/skills/a/avatar', '/api/image/portrait/a', '/api/image/portrait/a/meta']
  expect(await Promise.all(paths.map(probe))).toEqual([304, 304, 304])
  await upload('/api/image/portrait/a', 'file', png)
  // Only the portrait exists now, so only its probe changes to 200. The upload gives the character
  // neither an avatar nor portrait details.
  expect(await Promise.all(paths.map(probe))).toEqual([304, 200, 304])
})

test('a portrait that another device has replaced is not deleted in place of the one that was seen', async () => {
  const { call, upload, ask, headers } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  await upload('/api/image/portrait/a', 'file', png)
  // `if-match` carries the tag of the portrait that the user was looking at.
  const remove = async (seen: string) =>
    (await ask('/api/image/portrait/a', { method: 'DELETE', headers: { ...headers, 'if-match': seen } }))
      .status
  const tag = async () => (await call('/api/image/portrait/a')).headers.get('etag') ?? ''
  const seen = await tag()
  // The same bytes are uploaded again, yet the old tag no longer fits: a tag stands for one upload
  // and not for its content.
  await upload('/api/image/portrait/a', 'file', png)
  // The order matters. The stale tag is tried first and must leave the portrait in place, so that
  // the current tag can still delete it.
  expect([await remove(seen), await remove(await tag())]).toEqual([409, 200])
})

test('no portrait is kept for a character that was deleted on another device', async () => {
  const { call, upload } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  await call('/api/skills/a', undefined, 'DELETE')
  expect((await upload('/api/image/portrait/a', 'file', png)).status).toBe(404)
  expect((await call('/api/image/portrait/a')).status).toBe(404)
})

// The reply is the same kind of request in both rows; only `as_draft` decides whether the drawing
// also becomes the avatar.
test.each([
  ['the avatar at once', {}, 200],
  ['a draft where that is asked for', { as_draft: true }, 404],
])('a drawn picture is %s', async (_what, more, status) => {
  const { call } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  await call('/api/image/generate-avatar', { slug: 'a', description: '短发', ...more })
  expect((await call('/api/skills/a/avatar')).status).toBe(status)
})

test('a drawn avatar follows the reference portrait', async () => {
  const { call, read, store, account } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲' })
  const pictures = store.use(characterPictures)
  // The portrait is noted with silver short hair. The description sent later is only 甲, so those
  // words can reach the engine from the portrait alone.
  pictures.note(account, pictures.add(account, 'a', 'portrait', png, 1), { 发型发色: '银色短发' })
  store
    .use(appSettings)
    .write(account, { wan_model: { enabled: true, model_id: 'p', base_url: 'https://pictures.test' } })
  // Stands in for the picture engine and records its calls, so the request body can be searched
  // below.
  const model = vi.fn<typeof fetch>(async () =>
    Response.json({ data: [{ b64_json: png.toString('base64') }] }),
  )
  vi.stubGlobal('fetch', model)
  const reply = await read('/api/image/generate-avatar', { slug: 'a', description: '甲' })
  // Restored before the assertions, so a failing one can't leave the fake in place for later
  // tests.
  vi.unstubAllGlobals()
  expect(reply).toMatchObject({ status: 'ok' })
  expect(model.mock.calls[0]?.[1]?.body).toContain('银色短发')
})

test('an engine that fails leaves the avatar as it was and says why', async () => {
  const { call, store, account } = keeper()
  const avatar = `data:image/png;base64,${png.toString('base64')}`
  await call('/api/skills', { slug: 'a', name: '甲', avatar })
  store
    .use(appSettings)
    .write(account, { wan_model: { enabled: true, model_id: 'p', base_url: 'https://pictures.test' } })
  // The engine's 500 reaches the client as 502, with the original status kept in the message.
  vi.stubGlobal('fetch', async () => new Response('no', { status: 500 }))
  const answer = await call('/api/image/generate-avatar', { slug: 'a', description: '' })
  vi.unstubAllGlobals()
  expect(answer.status).toBe(502)
  expect(await answer.json()).toEqual({ error: '模型服务出错了（500）' })
  // The avatar given at creation is still there, since the failed drawing replaced nothing.
  expect((await call('/api/skills/a/avatar')).status).toBe(200)
})

test('the official character can be neither rewritten nor deleted', async () => {
  const { service, account, call } = keeper()
  // Puts the official character into this account, without a chat history.
  seedCharacters(service, account, { history: false })
  expect((await call(`/api/skills/${officialSlug}`, { persona: '别人' }, 'PUT')).status).toBe(403)
  expect(await (await call(`/api/skills/${officialSlug}`, undefined, 'DELETE')).json()).toMatchObject({
    success: false,
  })
  // A change that holds nothing but the voice is the one edit of this route that an official
  // character accepts.
  expect(
    (
      await call(
        `/api/skills/${officialSlug}`,
        { voice: { source: 'mimo-preset', voice_id: '冰糖' } },
        'PATCH',
      )
    ).status,
  ).toBe(200)
})

test('what the user has told is merged into the memory once', async () => {
  const { call, read } = keeper()
  await call('/api/skills', { slug: 'a', name: '甲', initial_memory: '- 你喜欢雨' })
  await call('/api/chat/a/send', { message: '我家猫叫豆包' })
  // One sent message leaves more than one entry waiting.
  expect((await read<{ new_count: number }>('/api/skills/a/pending-extract')).new_count).toBeGreaterThan(1)
  expect(await read('/api/skills/a/extract-memory', {})).toMatchObject({ memory_preview: '- 你家的猫叫豆包' })
  // The second run finds nothing new, so the same message can't be merged twice.
  expect(await read('/api/skills/a/extract-memory', {})).toMatchObject({ new_count: 0 })

  // Of these lines only the last is new. The first is already in the memory and the middle one
  // merely names the source file, so neither appears in the preview.
  const supplement = { content: '你喜欢雨\n\n--- 来自文件: 日记.txt ---\n你怕打雷' }
  expect(await read('/api/skills/a/supplement', supplement)).toMatchObject({
    status: 'ok',
    memory_preview: '- 你怕打雷',
  })
  expect(await read('/api/skills/a/memory')).toEqual({ content: '- 你喜欢雨\n- 你家的猫叫豆包\n- 你怕打雷' })
  // Days 0 to 40 make 41 lines, which is too many for one merge; the error names that count.
  const long = { content: Array.from({ length: 41 }, (_, day) => `第${day}天下雨`).join('\n') }
  expect(await read('/api/skills/a/supplement', long)).toMatchObject({
    error: expect.stringContaining('41 句'),
  })
})
