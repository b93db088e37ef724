/*
 * Tests uploaded and market stickers through the HTTP routes, from the upload to the prompt that a
 * chat model receives. `user` prepares a service with a login and one character; a scripted peer
 * plays the model where its answers matter.
 */
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { testPeer } from '../../engines/testPeer.ts'
import { skills } from '../../store/characters/skills.ts'
import { testService } from '../../testService.ts'

/**
 * Drawn by sharp, so the content check sees a genuine PNG.
 */
const png = new Uint8Array(
  await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
    .png()
    .toBuffer(),
)

function user(environment?: NodeJS.ProcessEnv) {
  const tested = testService(environment)
  const login = tested.logIn()
  tested.store.use(skills).add(login.account, 'gu', { name: '顾' }, tested.now())
  // Serves both the sticker and the chat picture route; the result type joins the fields of their
  // replies.
  async function upload(path: string, field: string, files: File[]) {
    const body = new FormData()
    for (const file of files) body.append(field, file)
    const response = await tested.ask(path, { method: 'POST', body, headers: login.headers })
    return (await response.json()) as { accepted: { id: string }[]; rejected: unknown[]; url: string }
  }
  return { ...tested, login, upload, call: tested.browser(login) }
}

test('an upload is judged by its content and belongs to its owner alone', async () => {
  const { upload, call, ask, browser, logIn, login } = user()
  // Name and type mislead in both files: a real PNG posing as HTML, and markup posing as a PNG.
  // Only the first may be accepted.
  const { accepted, rejected } = await upload('/api/stickers/upload', 'files', [
    new File([png], '晚安.html', { type: 'text/html' }),
    new File(['<svg onload="alert(1)"/>'], 'a.png', { type: 'image/png' }),
  ])
  expect(rejected).toHaveLength(1)
  const id = accepted[0]?.id
  expect((await call('/api/stickers/catalog')).stickers).toMatchObject([
    { id, label: '晚安', status: 'ready' },
  ])
  expect((await ask(`/api/stickers/file/${id}`, login)).headers.get('content-type')).toBe('image/png')

  const stranger = browser(logIn())
  expect((await stranger(`/api/stickers/file/${id}`)).status).toBe(404)
  // A stranger's deletion fails like one of an unknown sticker, and the owner's own deletion below
  // still has something to remove.
  expect((await stranger(`/api/stickers/${id}`, undefined, { method: 'DELETE' })).status).toBe(404)
  await call(`/api/stickers/${id}`, undefined, { method: 'DELETE' })
  expect((await call('/api/stickers/catalog')).stickers).toEqual([])
  expect((await ask(`/api/stickers/file/${id}`, login)).status).toBe(200) // Messages still show it
})

test('the model is told what a sticker means and what pictures show, also in later turns', async () => {
  const { peer, environment } = await testPeer()
  peer.onMessage(/聊天表情包/, { content: '{"label":"抱抱","desc":"小熊张开手"}' })
  peer.onMessage(/图里有什么/, { content: '一块红布' })
  // Matches whatever the two patterns above don't, such as the chat turns themselves.
  peer.onMessage(/./, { content: '好' })
  const { upload, call } = user(environment)
  const id = (await upload('/api/stickers/upload', 'files', [new File([png], 'a.png')])).accepted[0]?.id
  // The upload answers before the analysis is done, so the catalog is polled until the model's
  // label appears.
  await vi.waitFor(async () =>
    expect((await call('/api/stickers/catalog')).stickers).toMatchObject([{ label: '抱抱' }]),
  )
  const { url } = await upload('/api/skills/gu/upload-image', 'image', [new File([png], 'b.png')])

  // The same sticker is named by id and by address, yet the prompt below must contain its meaning
  // as a single label.
  await call('/api/chat/gu/send', { sticker_id: id, lib_images: [`/api/stickers/file/${id}`] })
  await call('/api/chat/gu/send', { images: [url, '/pictures/cat.webp'] })
  await call('/api/chat/gu/send', { message: '好看吗' })
  // This request belongs to the third message, which has no picture. Both descriptions can
  // therefore only come from the earlier turns.
  const prompt = JSON.stringify(peer.getLastRequest()?.body)
  expect(prompt).toContain('"（发来表情包：抱抱，小熊张开手）"')
  expect(prompt).toContain('发来图片：一块红布；趴着的橘猫')
})

test('recent market stickers are listed once each, the latest first', async () => {
  const { call } = user()
  // The second use of a1 moves it to the front instead of adding an entry, and the unknown id
  // leaves no trace.
  for (const stickerId of ['a1', 'a2', 'a1', 'unknown'])
    await call('/api/market/recent', { packId: 'pack_animals', stickerId })
  expect((await call('/api/market/recent')).items).toMatchObject([{ stickerId: 'a1' }, { stickerId: 'a2' }])
})
