/*
 * Runs the composer without its view and checks that a post whose answer was lost is neither
 * doubled nor misreported. Two things decide the outcomes: the `Idempotency-Key` of each try,
 * which changes with the draft, and the user's own feed, where the composer looks for a post that
 * got through. The tests therefore steer the POST and the feed separately.
 */
import { expect, test } from 'vitest'
import { fakeService, offline, refused } from '../../../testing/fakeService.ts'
import { mountComposable } from '../../../testing/mountScreen.ts'
import { useComposer } from './useComposer.ts'

test('a post with a picture whose answer was lost is published once, and anew when it was changed', async () => {
  const service = fakeService({ 'POST /api/moments/user-post': offline })
  /** Publishes from a composer of its own, and gives the number of posts that all tries so far have made. */
  async function publish(...texts: string[]) {
    const { state, wait } = await mountComposable(useComposer)
    state.addPictures([new File(['x'], 'a.png')])
    // Pictures are read asynchronously, and `publish` returns at once while the draft is empty.
    while (state.isEmpty.value) await wait()
    for (const words of texts) {
      // Setting the same text again triggers no watcher, so the key stays. The tries '', '' and
      // '配一句话' thus use two keys. The next composer makes a third.
      state.text.value = words
      void state.publish()
      await wait(20_000)
    }
    const tries = service.sent('POST /api/moments/user-post')
    return new Set(tries.map(({ headers }) => headers.get('Idempotency-Key'))).size
  }
  expect(await publish('', '', '配一句话')).toBe(2)
  expect(await publish('配一句话')).toBe(3) // The same words, but written anew
})

test('a post that is out although its answer was lost is told as published', async () => {
  const post = (id: string) => ({ id, author: 'user', content: '晚霞' })
  // The composer reads the own posts once when it is created, so post 1 has to be in the feed
  // before the mount.
  const service = fakeService({ 'GET /api/moments/feed': { success: true, feed: [post('1')] } })
  const { state, wait, toasts } = await mountComposable(useComposer)
  async function publish(feed: object[]) {
    service.answer({
      'POST /api/moments/user-post': () => {
        service.answer({ 'GET /api/moments/feed': { success: true, feed } })
        offline()
      },
    })
    void state.publish()
    while (state.isPosting.value) await wait(100)
    return toasts().at(-1)
  }
  state.text.value = '晚霞'
  // Post 1 has the same words but was there before, so it proves nothing. Post 2 is new and does.
  expect(await publish([post('1')])).toContain('可能已经公开了')
  expect(await publish([post('1'), post('2')])).toContain('已发布')
})

test('who makes a post private after its answer was lost hears that it is public, too', async () => {
  const out = { id: '1', author: 'user', content: '秘密', visibility: 'public' }
  const service = fakeService({
    'GET /api/moments/feed': { success: true, feed: [] },
    'POST /api/moments/user-post': offline,
  })
  const { state, wait, toasts } = await mountComposable(useComposer)
  async function publish() {
    void state.publish()
    while (state.isPosting.value) await wait(100)
  }
  state.text.value = '秘密'
  await publish()
  service.answer({ 'GET /api/moments/feed': { success: true, feed: [out] } })
  state.audience.visibility = 'only_user'
  await publish()
  // The public post in the feed isn't taken for the private one, since the visibility has to match
  // as well.
  expect(toasts().at(-1)).toBe('发布失败')
  service.answer({ 'POST /api/moments/user-post': { success: true } })
  await publish()
  // The earlier post was found during the failed second try. That finding has to last until a try
  // succeeds, when the user is told.
  expect(toasts().slice(-2)).toEqual(['✅ 已发布！仅你可见', '改动前的那条也公开发出去了，不想留就去删掉它'])
})

test('nobody is announced under a post that only the user can see', async () => {
  fakeService({ 'POST /api/moments/user-post': { success: true } })
  const { state, toasts } = await mountComposable(useComposer)
  state.text.value = '只写给自己'
  state.audience.visibility = 'only_user'
  await state.publish()
  expect(toasts()).toEqual(['✅ 已发布！仅你可见'])
})

// Only a lost answer to a public post leaves doubt. A refusal is an answer, and a private post is
// hidden from the characters either way.
test.each([
  ['public', offline, '没有收到回复，可能已经公开了。再点一次就清楚，不会重复发布'],
  ['public', refused(400, {}), '发布失败'],
  ['only_user', offline, '发布失败'],
] as const)(
  'a failed post for %s says whether the characters may see it',
  async (visibility, answer, words) => {
    fakeService({ 'POST /api/moments/user-post': answer })
    const { state, wait, toasts } = await mountComposable(useComposer)
    state.text.value = '晚霞'
    state.audience.visibility = visibility
    void state.publish()
    while (state.isPosting.value) await wait(100)
    expect(toasts()).toEqual([words])
  },
)
