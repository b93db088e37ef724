/*
 * Mounts the moments page on a fake service and checks what the user is told when replies are
 * late, lost or refused. A test sets the answers, taps buttons by their labels, lets time pass
 * with `wait`, and then reads toasts, page text or the requests sent. Answers are often changed
 * midway, and the order matters: a new answer has to stand before the tap or the wait that asks
 * for it. The feed tests start from `open`; those that switch, pause or stop a character's moments
 * mount its profile themselves.
 */
import { expect, test } from 'vitest'
import { tabStorage } from '../../kit/storage.ts'
import { leaveView } from '../../shell/frame/viewBack.ts'
import { question } from '../../shell/notices/notices.ts'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import MomentsView from './MomentsView.vue'

/**
 * The number is both the id and part of the text, so posts stay distinct. `ts` matters only where
 * a test depends on the age of a post.
 */
const postOf = (number: number, ts = '2026-01-05 12:00:00') => ({
  id: number,
  author: 'a',
  content: `第${number}条`,
  ts,
})

/**
 * The feed is cut from the caller's own array at each request, so a test that changes the array
 * changes the next reply. With 45 posts, offset 0 gives 30 and more to come, and offset 30 gives
 * the last 15 and no more.
 */
async function open(posts: object[], at = '/moments') {
  const service = fakeService({
    'GET /api/moments/agents': { success: true, agents: [{ agent_id: 'a', name: '小雨', enabled: true }] },
    'GET /api/moments/feed': ({ query }) => {
      // A request without an offset gets the first page, since `Number(null)` is 0.
      const from = Number(query.get('offset'))
      return { success: true, feed: posts.slice(from, from + 30), has_more: posts.length > from + 30 }
    },
  })
  const screen = await mountScreen(MomentsView, { at })
  await screen.wait(500)
  // `shown` is a function because the articles have to be counted anew after each step.
  return { ...screen, service, shown: () => screen.page.findAll('article').length }
}

test('the periodic reload brings new posts and keeps the pages that were loaded', async () => {
  const posts = Array.from({ length: 45 }, (_, number) => postOf(number + 1))
  const { tap, wait, shown, page } = await open(posts)
  await tap('加载更多 ⤵')
  posts.unshift(postOf(99, '2026-01-05 21:00:00'))
  // Long enough for one periodic reload. A list replaced by its first page would show 30 posts
  // instead of 45 + 1. That page also says `has_more`, as 46 > 30, yet the button must not come
  // back, because the later posts are already loaded.
  await wait(20_500)
  expect(shown()).toBe(46)
  expect(page.text()).not.toContain('加载更多')
})

test('a like or a comment that failed is told as such, and the typed text stays', async () => {
  const { tap, service, page, toasts } = await open([postOf(1)])
  // Two kinds of failure: a refusal with words of its own, which are shown as they are, and a
  // reply without `success`, which counts as failed and gets the general text.
  service.answer({
    'POST /api/moments/like': refused(404, { error: '没了' }),
    'POST /api/moments/comment': {},
  })
  await tap('赞 0')
  await tap('评论')
  await page.get('textarea').setValue('你好')
  await tap('发送')
  expect(toasts()).toEqual(['没了', '评论失败'])
  expect(page.get('textarea').element.value).toBe('你好')
  // Neither count may keep what was added in the hope of success.
  expect([page.get('[title="赞"]').text(), page.get('[title="评论"]').text()]).toEqual(['0', ''])
})

test('a comment whose answer was lost stands once, however late it is sent again, and the next one is new', async () => {
  const { tap, service, page, toasts, wait } = await open([postOf(1)])
  // The post as the service holds it. With no comments in it, the page can't find the lost comment
  // there and has to report a failure.
  const stored = (...comments: object[]) => ({ success: true, post: { ...postOf(1), comments } })
  service.answer({ 'POST /api/moments/comment': offline, 'GET /api/moments/post': stored() })
  const send = async () => {
    await tap('发送')
    // The retries take a time the test doesn't fix, so it waits until the button stops saying that
    // it is sending.
    while (page.text().includes('发送中…')) await wait(100)
    return toasts().at(-1)
  }
  await tap('评论')
  await page.get('textarea').setValue('你好')
  expect(await send()).toBe('评论失败')
  await wait(360_000)
  // The POST still gets no answer. Only the stored comment, read back with the post, can turn this
  // try into a success.
  service.answer({ 'GET /api/moments/post': stored({ id: 7, author: 'user', content: '你好' }) })
  expect(await send()).toBe('评论已发送，ta 正在回复…')

  service.answer({ 'POST /api/moments/comment': { success: true } })
  await tap('评论 1')
  await page.get('textarea').setValue('你好')
  await send()
  const keys = service.sent('POST /api/moments/comment').map(({ headers }) => headers.get('Idempotency-Key'))
  // The keys but the last belong to the first comment, automatic retries included, and have to be
  // one and the same. The last belongs to a new comment with equal words, which the service would
  // take for a repetition if it came under the old key.
  expect(new Set(keys.slice(0, -1)).size).toBe(1)
  expect(keys.at(-1)).not.toBe(keys[0])
})

test('a like asks for what the heart on the screen promises', async () => {
  const { tap, service } = await open([postOf(1)])
  service.answer({ 'POST /api/moments/like': { success: true, state: 'liked' } })
  await tap('赞 0')
  await tap('取消赞 1')
  // The body names the wanted state instead of asking for a flip, so the second tap has to send
  // `false`.
  expect(service.bodies('POST /api/moments/like').map(({ liked }) => liked)).toEqual([true, false])
})

test('a handed-over filter counts once, and a late reply for it is dropped when it was cleared', async () => {
  // Has to be stored before the page is mounted, which takes it out of the storage.
  tabStorage.setJson('moments_view_only', { id: 'a' })
  const { tap, service, page, wait, shown } = await open([postOf(1)])
  expect(page.text()).toContain('正在看 小雨 的动态')
  expect(tabStorage.json('moments_view_only')).toBeFalsy()

  const late = heldAnswer()
  service.answer({ 'GET /api/moments/feed': late.answer })
  // Starts a reload that still carries the filter and hangs on the held answer. The feed is then
  // answered anew, so that leaving the filter loads two posts while the old request is open.
  await wait(20_000)
  service.answer({ 'GET /api/moments/feed': { success: true, feed: [postOf(1), postOf(2)] } })
  await tap('✕ 退出')
  // If this empty reply were accepted, the list would drop from two posts to none.
  late.give({ success: true, feed: [] })
  await wait(300)
  expect(shown()).toBe(2)
})

test('the back key closes what was opened on the page before it leaves the page', async () => {
  const { tap, page, wait } = await open([postOf(1)])
  await tap('进入我的主页')
  expect(page.text()).toContain('我的朋友圈')
  expect(leaveView()).toBe(true)
  await wait()
  await tap('访客')
  expect(page.text()).toContain('访客记录')
  // `leaveView` tells whether it closed something. The second call comes before the page has
  // rendered again, so the closing has to count at once.
  expect([leaveView(), leaveView()]).toEqual([true, false])
  await wait()
  expect(page.text()).not.toContain('访客记录')
})

test("one character's view shows its window only, also through an outage", async () => {
  // The posts are four days apart, so a window of three days that holds the first can't hold the
  // second.
  const { service, page, wait, shown } = await open(
    [postOf(1), postOf(2, '2026-01-01 12:00:00')],
    '/moments?slug=a',
  )
  expect(page.text()).toContain('三天可见')
  service.answer({ 'GET /api/moments/feed': offline })
  await wait(39_000)
  // A failed reload must neither empty the list nor bring back the post outside the window.
  expect(shown()).toBe(1)
})

test('no number of visitors is shown until one has arrived', async () => {
  // `open` sets no answer for the visitors, so a figure here, even 0, would be made up.
  const { page } = await open([])
  expect(page.get('[title="谁看过你的朋友圈"]').text()).toBe('访客')
})

test('moments that were switched on while the answer got lost are not called off', async () => {
  const agent = { agent_id: 'b', name: '小雪', enabled: false }
  const service = fakeService({ 'GET /api/moments/agents': { success: true, agents: [agent] } })
  const { tap, page, wait, toasts } = await mountScreen(MomentsView, { at: '/moments?profile=b' })
  service.answer({
    'POST /api/moments/enable': () => {
      const isOn = { ...agent, enabled: true }
      // The service changes its state first and loses the answer afterwards. The page can learn of
      // the success only by asking for the state again.
      service.answer({
        'GET /api/moments/agents': { success: true, agents: [isOn] },
        'GET /api/moments/status': { success: true, ...isOn },
      })
      return offline()
    },
  })
  await tap('✨ 开启朋友圈')
  await wait(4000)
  expect(toasts()).toEqual(['✅ 小雪 的朋友圈已开启'])
  expect(page.text()).not.toContain('开启失败')
})

test('moments that go on while the answer got lost are not shown as paused', async () => {
  const agent = { agent_id: 'b', name: '小雪', enabled: true, paused: true }
  const service = fakeService({
    'GET /api/moments/agents': { success: true, agents: [agent] },
    'GET /api/moments/status': { success: true, ...agent },
    'POST /api/moments/toggle-pause': offline,
  })
  const { tap, wait, toasts } = await mountScreen(MomentsView, { at: '/moments?profile=b' })
  await tap('朋友圈管理 ▾')
  // Changed after the menu was opened on a paused character. The POST stays offline, so the
  // success message has to come from this status.
  service.answer({ 'GET /api/moments/status': { success: true, ...agent, paused: false } })
  await tap('继续发圈')
  await wait(4000)
  expect(toasts()).toEqual(['已继续发圈'])
})

test('moments that were switched off while the answer got lost are not said to cost on', async () => {
  const agent = { agent_id: 'b', name: '小雪', enabled: true }
  const service = fakeService({
    'GET /api/moments/agents': { success: true, agents: [agent] },
    'GET /api/moments/status': { success: true, ...agent },
    'POST /api/moments/disable': offline,
  })
  const { tap, wait, toasts } = await mountScreen(MomentsView, { at: '/moments?profile=b' })
  await tap('朋友圈管理 ▾')
  await tap('关闭朋友圈')
  // Set while the question is still open, so that the status already says off when the request,
  // sent after the consent, fails.
  service.answer({ 'GET /api/moments/status': { success: true, ...agent, enabled: false } })
  question.answer(true)
  await wait(4000)
  expect(toasts()).toEqual(['已关闭「小雪」的朋友圈'])
})

test('moments that stay paused for want of credits are not said to have been paused', async () => {
  const agent = { agent_id: 'b', name: '小雪', enabled: true, paused: true, pause_reason: '积分不足' }
  // The request succeeds, yet its reply says `paused: true` after a tap on resume. The page has to
  // go by that state and show the reason.
  fakeService({
    'GET /api/moments/agents': { success: true, agents: [agent] },
    'GET /api/moments/status': { success: true, ...agent },
    'POST /api/moments/toggle-pause': { success: true, paused: true },
  })
  const { tap, toasts } = await mountScreen(MomentsView, { at: '/moments?profile=b' })
  await tap('朋友圈管理 ▾')
  await tap('继续发圈')
  expect(toasts()).toEqual(['积分不足'])
})
