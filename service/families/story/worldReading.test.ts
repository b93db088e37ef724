/*
 * Sends requests to the two story routes as a logged-in user. The first test configures no model,
 * so the keyword tables and stock people answer. The others start a peer that replies with
 * scripted JSON to any message matching 灯塔, which shows how faulty model output is repaired.
 */
import { expect, test } from 'vitest'
import { testPeer } from '../../engines/testPeer.ts'
import { testService } from '../../testService.ts'

const text = '台风要来的那天夜里，我回到海边的灯塔，守塔的爷爷已经失踪三年，桌上却放着一封昨天写的信。'

function caller(environment = {}) {
  const made = testService(environment)
  return made.browser(made.logIn(0))
}

test('without a model a description is read by its keywords, and gets people', async () => {
  const call = caller()
  expect(await call('/api/story/parse', { text, title_hint: '' })).toMatchObject({
    polished: text,
    place: '灯塔',
    tone: '悬疑',
    era: '',
    cast_count: 3,
  })
  expect(await call('/api/story/cast', { world: { user_world: text } })).toMatchObject({ count: 3 })
  // 29 characters, one short of the minimum.
  expect(await call('/api/story/parse', { text: text.slice(0, 29) })).toMatchObject({ status: 400 })
})

test("a model's reading is made to fit the wizard", async () => {
  const { peer, environment } = await testPeer()
  const cast = [{ name: '名'.repeat(9), avatar: '老人', role: '守塔人' }]
  // Each flaw here is mended instead of failing the reading: a third texture, a scene outside the
  // known keys, a nine-character name, an avatar that isn't an emoji, and a missing secret.
  const reading = { polished: '理顺了', textures: ['盐', '锈', '风'], ambient_scene: '海', cast, player: {} }
  peer.onMessage(/灯塔/, { content: JSON.stringify(reading) })
  expect(await caller(environment)('/api/story/parse', { text })).toMatchObject({
    textures: ['盐', '锈'],
    ambient_scene: '',
    cast: [{ name: '名'.repeat(8), avatar: '', secret: '' }],
  })
})

test('a model proposes people for a world', async () => {
  const { peer, environment } = await testPeer()
  // A null secret has to come out as '', as a missing one does.
  const cast = [{ name: '老顾', role: '守塔人', secret: null }]
  peer.onMessage(/灯塔/, { content: JSON.stringify({ cast, player: { role: '孙女' } }) })
  expect(await caller(environment)('/api/story/cast', { world: { user_world: text } })).toMatchObject({
    count: 1,
    cast: [{ name: '老顾', secret: '' }],
    player: { name: '', role: '孙女' },
  })
})
