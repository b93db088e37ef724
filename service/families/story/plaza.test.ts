/*
 * Drives the plaza's routes over a test service, in the order that a user would meet them: upload
 * a book, list the shelf, read or take an entry, then play from the story list. Each call of
 * `plaza` builds its own service and account, so no shelf carries over from one test to the next.
 * Tests of what others see log a second account into the same service. The parsing tests either
 * run with no model or point the service at a fake peer whose replies they script.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { StoryRecord } from '../../../contract/play/story.ts'
import { type PlazaStoryItem, storyKinds } from '../../../contract/play/storyPlaza.ts'
import { testPeer } from '../../engines/testPeer.ts'
import { seedStoryUploads } from '../../seeds/stories/uploads.ts'
import { testService } from '../../testService.ts'

/**
 * Several expectations hang on these sentences: the title 雨下了一夜 is the text before the first
 * comma, 阿婆 and 小满 are found as the speakers, and the wording leads to the tags and to the scene
 * `suspense`. Changing the text changes them all.
 */
const content = '雨下了一夜，渡口没有人。阿婆说：“船不会来了。”小满问她为什么。那封信里藏着一个秘密。'
const book = { kind: 'original', title: '渡口', content }
/**
 * The label says JPEG whatever the bytes are. The first test sends a PNG under it and is accepted,
 * because the route judges a picture by its bytes.
 */
const dataAddress = (bytes: Buffer) => `data:image/jpeg;base64,${bytes.toString('base64')}`

function plaza(environment = {}) {
  const made = testService(environment)
  const login = made.logIn(100)
  const call = made.browser(login)
  return { made, login, call, at: (path: string, body?: object) => call(`/api/story/plaza${path}`, body) }
}

test('another account sees an upload with its cover, and takes it once under one key', async () => {
  const { made, at } = plaza()
  // A square PNG differs from a stored cover in both format and proportions, so the 720 by 960
  // JPEG expected below can only come from drawing it anew.
  const picture = await sharp({ create: { width: 30, height: 30, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const item = (await at('/upload', { ...book, cover_data: dataAddress(picture) })).item as PlazaStoryItem

  const reader = made.logIn(100)
  const call = made.browser(reader)
  const [listed] = (await call('/api/story/plaza/items')).items as PlazaStoryItem[]
  // The uploader's answer holds the text and `is_own: true`. The shelf leaves the text out, and
  // `toEqual` treats a missing key like an undefined one, so `content: undefined` states just
  // that.
  expect(listed).toEqual({ ...item, content: undefined, is_own: false })
  expect(await call(`/api/story/plaza/item/${item.id}`)).toMatchObject({ item: { content } })
  const cover = await made.ask(item.cover_url, { headers: reader.headers })
  expect(await sharp(await cover.arrayBuffer()).metadata()).toMatchObject({
    format: 'jpeg',
    width: 720,
    height: 960,
  })

  const headers = { ...reader.headers, 'Idempotency-Key': 'one-take-of-this-book' }
  // Both requests carry the same key. An array in `toMatchObject` must match in length, so a
  // second story in the list would fail the test.
  for (const _try of [1, 2]) await made.ask(`/api/story/plaza/${item.id}/take`, { method: 'POST', headers })
  expect((await call('/api/story/list')).items).toMatchObject([
    { title: '渡口', cast: ['阿婆', '小满'], cover_url: item.cover_url },
  ])
})

test("a reset takes the user's books off the public shelves, with their covers", async () => {
  const { made, call, at } = plaza()
  const reader = made.browser(made.logIn())
  const [upload, cover] = [
    '/upload',
    dataAddress(
      await sharp({ create: { width: 3, height: 4, channels: 3, background: 'red' } })
        .jpeg()
        .toBuffer(),
    ),
  ]
  const { cover_url } = (await at(upload, { ...book, cover_data: cover })).item as PlazaStoryItem
  expect(await reader(cover_url)).toMatchObject({ status: 200 })
  await call('/api/user/reset', undefined, { method: 'DELETE' })
  expect(await reader('/api/story/plaza/items')).toMatchObject({ items: [] })
  // Counted in the database, since an empty shelf would not show cover files left behind.
  expect(
    made.store.db.prepare("select count(*) as count from file where purpose = 'story-cover'").get(),
  ).toEqual({ count: 0 })
})

// Each row replaces one field of a valid book, so the refusal can have no other cause. The last
// three fail as covers: an SVG, a JPEG's opening bytes with no picture after them, and a string
// that isn't a data address.
test.each([
  { title: '  ' },
  { content: '太短了，只有这么十几个字而已' },
  { kind: '../god' },
  { tags: ['扫码进群'] },
  { cover_data: dataAddress(Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')) },
  { cover_data: dataAddress(Buffer.from([0xff, 0xd8, 0xff, 0, 0])) },
  { cover_data: 'linear-gradient(red, blue)' },
])('an upload with %j is refused', async (change) => {
  expect(await plaza().at('/upload', { ...book, ...change })).toMatchObject({ status: 400 })
})

test('each shelf starts with a story that can be taken', async () => {
  const { made, at } = plaza()
  seedStoryUploads(made)
  const items = (await at('/items')).items as PlazaStoryItem[]
  for (const kind of storyKinds) {
    // `find` gives the first entry of the kind. With none, the path would name no book, `story`
    // would be missing and the next check would fail.
    const item = items.find((candidate) => candidate.kind === kind)
    const story = (await at(`/${item?.id}/take`, {})).story as StoryRecord
    expect(story).toMatchObject({ kind, title: item?.title })
    expect(Boolean(story.god)).toBe(kind === 'god')
  }
})

test('a taken book has the music that its shelf entry names', async () => {
  const { at, call } = plaza()
  const item = (await at('/upload', book)).item as PlazaStoryItem
  // The upload names neither scene nor seed: the scene is read from the text, and the seed falls
  // back to the book's id when it is taken.
  expect(item.ambient_scene).toBe('suspense')
  expect((await at(`/${item.id}/take`, {})).story).toMatchObject({
    ambient_scene: 'suspense',
    ambient_seed: item.id,
  })
  for (const room of (await call('/api/story/rooms')).items as PlazaStoryItem[]) {
    expect(room.ambient_scene).toBeTruthy()
    const { story } = await call(`/api/story/rooms/${room.id}/start`, {})
    expect(story).toMatchObject({ ambient_scene: room.ambient_scene, ambient_seed: room.id })
  }
})

test('when the model fails, the text is read without it and the reply says so', async () => {
  const { peer, environment } = await testPeer()
  // The reply isn't JSON, so the cast expected below must come from the text itself.
  peer.onMessage(/./, { content: '读不懂' })
  expect(await plaza(environment).at('/parse', { kind: 'original', text: content })).toMatchObject({
    ai: false,
    parsed: { cast: ['阿婆', '小满'] },
  })
})

test('without a model a text is read by its own sentences', async () => {
  expect(await plaza().at('/parse', { kind: 'god', text: content })).toMatchObject({
    ai: false,
    parsed: {
      title: '雨下了一夜',
      cast: ['阿婆', '小满'],
      tags: ['悬疑', '雨天'],
      ambient_scene: 'suspense',
    },
  })
})

test("a model's reading is cut to what the form holds", async () => {
  const { peer, environment } = await testPeer()
  // Each value breaks one limit: 40 characters of title are cut to 24, seven steps to six, and an
  // unknown scene becomes an empty string. The absent cast becomes an empty list.
  const read = { title: '长'.repeat(40), flow: Array.from('一二三四五六七'), ambient_scene: 'disco' }
  peer.onMessage(/渡口/, { content: JSON.stringify(read) })
  expect(await plaza(environment).at('/parse', { kind: 'original', text: content })).toMatchObject({
    ai: true,
    parsed: { title: '长'.repeat(24), flow: Array.from('一二三四五六'), cast: [], ambient_scene: '' },
  })
})
