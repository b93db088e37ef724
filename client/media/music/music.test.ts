/*
 * Drives the player and the song picker as mounted screens against a fake service, with one audio
 * element shared by the tests. Playback is steered by raising media events on that element, and
 * the loaded song is read back from its address. The tests cover the queue and its history, the
 * sleep timer, chat messages that are refused, lost or answered late, and the way back to the
 * picker. Storage is cleared before each test, and the session and agent stores after it, because
 * they would otherwise carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { recordOf } from '../../../contract/fields.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { type MusicSessionState, musicSession } from '../../shell/stores/musicSession.ts'
import { dataLines, fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import { reloaded } from '../../testing/reloaded.ts'
import ListenTogether from './ListenTogether.vue'
import MusicPlayer from './MusicPlayer.vue'
import { musicHistory } from './musicHistory.ts'
import { sharedAudioElement } from './sharedAudio.ts'

const audio = sharedAudioElement as HTMLAudioElement
const song = (id: string) => ({
  id,
  platform: 'audius',
  title: `歌${id}`,
  artist: '某人',
  cover: '',
  duration: 90,
})
const queue = ['A', 'B', 'C'].map(song)
const raise = (name: string) => audio.dispatchEvent(new Event(name))
/**
 * The play address may be relative, and `URL` can't parse that without a base; the host itself
 * plays no part.
 */
const playing = () => new URL(audio.src, 'http://phone').searchParams.get('id')

beforeEach(() => localStorage.clear())
afterEach(() => {
  musicSession.clear()
  agentStore.reset()
})

/**
 * The session has to exist before the player is mounted. Its fields can be overridden one by one,
 * and the default queue has three songs.
 */
function openPlayer(fields: Partial<MusicSessionState> = {}) {
  musicSession.startSession({ sessionId: 'ms1', sourceId: 'ann', sourceName: '安', queue, ...fields })
  return mountScreen(MusicPlayer)
}

test('the queue ends, repeats and wraps, and the history keeps what was heard', async () => {
  musicHistory.addEntry({ sessionId: 'ms1', charName: '安', charAvatar: '', charEmoji: '', songs: queue })
  // Index 7 lies beyond the three songs and is clamped to 2, so the player opens on C.
  const { page, tap, wait, router } = await openPlayer({ queueIndex: 7 })
  raise('ended')
  await wait()
  expect([playing(), page.text().includes('歌单听到最后了')]).toEqual(['C', true])
  // The first tap sets repeat to all, so the end of C wraps to A. The second sets it to one, so A
  // follows itself.
  await tap('循环方式')
  raise('ended')
  expect(playing()).toBe('A')
  await tap('循环方式')
  raise('ended')
  expect(playing()).toBe('A')
  // Going back from the first song wraps to the last.
  await tap('上一首')
  expect(playing()).toBe('C')
  await tap('返回')
  expect(router.currentRoute.value.fullPath).toBe('/listen-together?resume=1')
  // C was heard twice but counts once, since the history merges titles through a set.
  expect(musicHistory.listEntries()).toMatchObject([{ count: 2, playedTitles: ['歌A', '歌C'], done: false }])
  // Nothing is written to the entry here: `done` is worked out on reading, and the new session no
  // longer has the entry's session id.
  musicSession.startSession()
  expect(musicHistory.listEntries()[0]?.done).toBe(true)
})

test('the sleep timer fades and pauses, and the shared element is left at full volume', async () => {
  const { tap, wait, page, screen } = await openPlayer()
  await tap('定时')
  await tap('15 分钟')
  // 885 of the 900 seconds have passed; with 15 left the volume is expected at half.
  await vi.advanceTimersByTimeAsync(885_000)
  raise('timeupdate')
  expect(audio.volume).toBe(0.5)
  await wait(15_000)
  expect([audio.paused, page.text().includes('定时到，已暂停')]).toEqual([true, true])
  // Closing the player disposes its audio scope, which sets the volume back to 1 for other users
  // of the element.
  screen.unmount()
  expect(audio.volume).toBe(1)
})

test("a song added to a card's session comes after the one that plays", async () => {
  fakeService({ 'GET /api/music/search': { code: 200, songs: [song('A'), song('B')] } })
  // With an empty queue the player builds its one song from the session's own fields. The search
  // also returns A, which is filtered out as already queued, so the first button to add a song
  // belongs to B.
  const { tap, wait } = await openPlayer({ queue: [], songId: 'A', songTitle: '歌A' })
  await tap('加歌')
  await wait(50)
  await tap('加入')
  expect([playing(), musicSession.getState()?.queue.map(({ id }) => id)]).toEqual(['A', ['A', 'B']])
})

test('a refused message is resent under a new id, and a reply behind the closed sheet lights the dot', async () => {
  const service = fakeService({
    'POST /api/chat/ann/send': refused(403, { error: '积分不足', need: 5, credits: 0 }),
  })
  const { tap, wait, page } = await openPlayer()
  await tap('聊天')
  await tap('这首怎么样？')
  await wait(50)
  expect(page.text()).toContain('积分不足，需要 5 积分，当前仅 0 积分')
  // Keeps the second request open, so the sheet can be closed before the reply arrives.
  const held = heldAnswer()
  service.answer({ 'POST /api/chat/ann/send': held.answer })
  await tap('重发')
  await tap('收起')
  // The reply counts although an error comes with it, and the blanks around it are trimmed.
  held.give({ reply: ' 好听 ', error: '小毛病' })
  await wait(50)
  expect(page.find('.unread').exists()).toBe(true)
  expect(musicSession.getMessages().map(({ content }) => content)).toEqual(['这首怎么样？', '好听'])
  const [first, second] = service.bodies('POST */send') as Record<string, string>[]
  expect(first?.music_context).toContain('《歌A》- 某人（开放曲库），当前进度 00:00 / 00:00')
  expect(first?.client_msg_id).not.toBe(second?.client_msg_id)
})

test('a message whose answer was lost keeps its id, when it is resent and after a reload', async () => {
  // A lost connection leaves it unknown whether the message arrived, unlike the refusal above, so
  // each retry must carry the same id.
  const service = fakeService({ 'POST /api/chat/ann/send': offline })
  const first = await openPlayer()
  await first.tap('聊天')
  await first.tap('这首怎么样？')
  await first.wait(50)
  expect(first.page.get('[role=alert]').text()).toContain('还没有收到回复')
  await first.tap('重发')
  await first.wait(50)
  first.screen.unmount()

  service.answer({ 'POST /api/chat/ann/send': { reply: '好听' } })
  const { default: Player } = await reloaded(() => import('./MusicPlayer.vue'))
  const { tap, wait, page } = await mountScreen(Player)
  await tap('聊天')
  await page.get('input[enterkeyhint="send"]').setValue('这首怎么样？')
  await tap('发送')
  await wait(50)
  const ids = service.bodies('POST */send').map((body) => recordOf(body).client_msg_id)
  // Three requests, the first send, the resend and the one after the reload, share a single id.
  expect([ids.length, new Set(ids).size]).toEqual([3, 1])
  // Imported again because the reloaded player works with a fresh copy of the store, not the one
  // imported at the top.
  const { musicSession } = await import('../../shell/stores/musicSession.ts')
  expect(musicSession.getMessages().map(({ content }) => content)).toEqual(['这首怎么样？', '好听'])
})

test('a reply that was cut off by leaving the player can be fetched after coming back', async () => {
  // This answer is never given, so the request is still open when the player is closed.
  const service = fakeService({ 'POST /api/chat/ann/send': heldAnswer().answer })
  const first = await openPlayer()
  await first.tap('聊天')
  await first.tap('这首怎么样？')
  first.screen.unmount()

  service.answer({ 'POST /api/chat/ann/send': { reply: '好听' } })
  const { tap, wait, page } = await mountScreen(MusicPlayer)
  await tap('聊天')
  await tap('重发')
  await wait(50)
  const ids = service.bodies('POST */send').map((body) => recordOf(body).client_msg_id)
  expect([ids.length, new Set(ids).size]).toEqual([2, 1])
  expect(page.get('[role="log"]').text()).toMatch(/好听$/)
})

// Each row gives the next session's partner, the messages expected to remain, and whether the
// answer arrives before that session starts. Bob's conversation survives the change of session,
// while Eve's must not receive his answer.
test.each([
  ['before the next song is chosen', 'bob', ['这首怎么样？', '好听'], true],
  ['after it', 'bob', ['这首怎么样？', '好听'], false],
  ['after one with somebody else', 'eve', [], false],
])('an answer that comes after the player was left: %s', async (_when, next, kept, isEarly) => {
  const held = heldAnswer()
  fakeService({ 'POST /api/chat/bob/send': held.answer })
  const first = await openPlayer({ sourceId: 'bob' })
  await first.tap('聊天')
  await first.tap('这首怎么样？')
  first.screen.unmount()
  const answer = async () => {
    held.give({ reply: '好听' })
    await first.wait(50)
  }

  if (isEarly) await answer()
  const { tap, page } = await openPlayer({ sessionId: 'ms2', sourceId: next })
  await tap('聊天')
  if (!isEarly) await answer()
  expect(musicSession.getMessages().map(({ content }) => content)).toEqual(kept)
  // Without messages `at(-1)` is undefined, and the sheet's placeholder is expected instead.
  expect(page.get('[role="log"]').text()).toContain(kept.at(-1) ?? '说点什么吧')
  expect(page.find('[role="alert"]').exists()).toBe(false)

  await tap('收起')
  await tap('聊天')
  musicSession.startSession({ sourceId: next })
  expect(musicSession.getMessages()).toEqual([]) // It has been seen
})

// A segment replaces the text streamed before it and later content is appended: `前`, then `末段`,
// then `，还有` shows `末段，还有`. An interception keeps the text and adds a notice, while an error drops
// it. Music and picture marks are shown as short labels.
test.each([
  [
    '末段，还有',
    [
      { type: 'content', content: '前' },
      { type: 'segment', content: '末段' },
      { type: 'content', content: '，还有' },
    ],
  ],
  ['前这条回复被拦下了', [{ type: 'content', content: '前' }, { type: 'content_intercepted' }]],
  [
    '听[图片] 🎵 第一炉',
    [{ type: 'content', content: '听[music:第一炉|半日|/a.mp3|/a.webp]![面包](/b.webp)' }],
  ],
  ['TA 这次没说话，再试一次', [{ type: 'content', content: '前' }, { type: 'error' }]],
])("an agent's cut stream shows %s", async (shown, events) => {
  fakeService({
    'GET /api/agent/profile*': { agents: [{ id: 'ann', name: '安' }] },
    'POST /api/agent/private_chat': () => dataLines(events, { isCut: true }),
  })
  const { tap, wait, page } = await openPlayer({ sourceType: 'agent' })
  await tap('聊天')
  await tap('这首怎么样？')
  await wait(300)
  const lastLine = page.findAll('.words, [role="alert"]').at(-1)?.text()
  // An alert's text includes its resend button, which is removed so that the message alone is
  // compared.
  expect(lastLine?.replace(' 重发', '')).toBe(shown)
})

test('resuming keeps a deleted character, and only the latest list of songs counts', async () => {
  // Holds back the first list until the second source has answered, so the older reply arrives
  // last and has to be ignored.
  const slow = heldAnswer()
  const service = fakeService({ 'GET /api/skills': [], 'GET /api/music/hot': slow.answer })
  // Neither characters nor agents from the service include this partner, so the name can only come
  // from the session.
  musicSession.startSession({ sourceType: 'agent', sourceId: 'gone', sourceName: '旧友' })
  const { tap, wait, page } = await mountScreen(ListenTogether, { at: '/listen-together?resume=1' })
  await wait(300)
  service.answer({ 'GET /api/music/hot': { code: 200, songs: queue } })
  await tap('华语电台')
  slow.give({ code: 200, songs: [song('旧')] })
  await wait(50)
  expect(page.text()).not.toContain('歌旧')
  await tap('歌B')
  expect(musicSession.getState()).toMatchObject({
    sourceName: '旧友',
    sourceEmoji: '🎵',
    queue,
    queueIndex: 1,
  })
})

test('a step back that lands on the same page goes on leaving it', async () => {
  fakeService({ 'GET /api/skills': [] })
  // Returning true says the step back was handled, so the router isn't asked to go back as well.
  const goBack = vi.fn<() => boolean>(() => true)
  vi.stubGlobal('__rerevGoBack', goBack)
  const { router, wait } = await mountScreen(ListenTogether, { at: '/listen-together?resume=1' })
  // Only the query changes and the path stays the same, which the page's route watcher takes as a
  // cue to go back once more.
  await router.replace('/listen-together')
  await wait()
  expect(goBack).toHaveBeenCalledOnce()
})
