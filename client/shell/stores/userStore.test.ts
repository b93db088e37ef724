/*
 * Checks the signed-in user's state against a fake service: login, start-up data, balance, models
 * and avatar address. The tests share one `userStore`, which is reset before each of them, and
 * many set a telling old value first, to show whether a reply replaced it or left it alone.
 * Replies that fail, can't be read or arrive after a change of user must not overwrite what is
 * known.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { deviceStorage } from '../../kit/storage.ts'
import { fakeService } from '../../testing/fakeService.ts'
import { cacheGet, cachePut } from './answerCache.ts'
import {
  forgetUser,
  loadStartupData,
  loadUserModels,
  refreshCredits,
  reloadCredits,
  restoreBalance,
  setLoginState,
  userAvatarUrl,
  userStore,
} from './userStore.ts'

beforeEach(forgetUser)

// A phone number is no name: the old name stays and no profile is cached. An e-mail address or a
// short number becomes the name, and each identity also lands in `phone`.
test.each([
  { identity: '13800000000', username: '旧名', phone: '13800000000', cached: null },
  {
    identity: 'yu@a.cn',
    username: 'yu@a.cn',
    phone: 'yu@a.cn',
    cached: { nickname: 'yu@a.cn', phone: 'yu@a.cn', saved_at: 1 },
  },
  {
    identity: '12345',
    username: '12345',
    phone: '12345',
    cached: { nickname: '12345', phone: '12345', saved_at: 1 },
  },
])('logging in as $identity shows $username', ({ identity, username, phone, cached }) => {
  const { requests } = fakeService({})
  // A clock fixed at 1 makes `saved_at` predictable.
  vi.spyOn(Date, 'now').mockReturnValue(1)
  userStore.username = '旧名'
  // The spaces show that the store trims the identity, while the request carries it as it was
  // typed.
  setLoginState(true, ` ${identity} `)
  expect(userStore).toMatchObject({ loggedIn: true, username, phone })
  expect(cacheGet('user_profile')).toEqual(cached)
  expect(requests[0]).toMatchObject({ path: '/api/user/switch-account', body: { username: ` ${identity} ` } })
})

test('the start-up data name the user, who keeps a login name in digits out of the name', async () => {
  // The nickname is empty and the name is all digits, so the username ends up empty, neither
  // "888888" nor the old name. The profile's phone wins over the login name, and the avatar comes
  // from a request of its own.
  const profile = { nickname: '', name: '888888', phone: '13900000000' }
  const reply = { logged_in: true, username: '13800000000', profile, credits: 0 }
  fakeService({
    '/api/server/startup-data': () => Response.json(reply),
    '/api/user/profile': () => Response.json({ avatar: 'data:image/png;base64,AA' }),
  })
  // The 7 must give way to the reply's 0, so a balance of zero counts as an answer and not as a
  // missing one.
  Object.assign(userStore, { username: '旧名', credits: 7 })
  await loadStartupData()
  expect(userStore).toMatchObject({
    loggedIn: true,
    username: '',
    phone: '13900000000',
    avatarUrl: 'data:image/png;base64,AA',
    credits: 0,
  })
})

test('start-up data for nobody change nothing, a failure answers null', async () => {
  userStore.username = '雨'
  // The 9 belongs to nobody: it is handed back in the reply, but the store keeps its 0.
  fakeService({ '/api/server/startup-data': () => Response.json({ logged_in: false, credits: 9 }) })
  expect(await loadStartupData()).toEqual({ logged_in: false, credits: 9 })
  expect(userStore).toMatchObject({ loggedIn: false, username: '雨', credits: 0 })
  fakeService({ '/api/server/startup-data': () => new Response('<html>') })
  expect(await loadStartupData()).toBe(null)
})

// Only a success changes the balance, and one that names no amount counts as 0. The refusal's own
// 1 is ignored, and the other failures leave the 40 as well.
test.each([
  ['a balance', () => Response.json({ credits: 12.5 }), 12.5],
  ['a success without one', () => Response.json({ success: true }), 0],
  ['a refusal', () => Response.json({ success: false, credits: 1 }), 40],
  ['an error', () => Response.json({ error: '坏了' }, { status: 500 }), 40],
  ['no answer that can be read', () => new Response('<html>'), 40],
])('after %s the balance is %3$s', async (_what, answer, balance) => {
  userStore.credits = 40
  // The cached 99 differs from the 40 in the store, so a failure that fell back on the cache would
  // show.
  cachePut('credits_balance', 99)
  fakeService({ '/api/user/credits': answer })
  expect(await reloadCredits()).toBe(balance)
  expect(userStore.credits).toBe(balance)
})

test('a balance of up to 30 s is shown at once and replaced in the back', async () => {
  fakeService({ '/api/user/credits': () => Response.json({ credits: 5 }) })
  const now = Date.now()
  // The clock stands still so that the age is exactly 30,000 ms, the last one that still counts as
  // recent.
  vi.spyOn(Date, 'now').mockReturnValue(now)
  deviceStorage.setStamped('zq_credits_balance', 8, now - 30_000)
  expect(await refreshCredits()).toBe(8)
  await vi.waitFor(() => expect(userStore.credits).toBe(5))
  // One millisecond more and the caller gets the service's 5 instead of the stored 8.
  deviceStorage.setStamped('zq_credits_balance', 8, now - 30_001)
  expect(await refreshCredits()).toBe(5)
})

test('what comes after somebody else has logged in isn’t theirs', async () => {
  fakeService({
    '/api/user/credits': () => {
      // The token changes while the request is under way, as if another user had logged in. The
      // 1000 was meant for the earlier one, so the new user's 3 has to stay.
      Object.assign(userStore, { token: 'new', credits: 3 })
      return Response.json({ credits: 1000 })
    },
    '/api/user/models': () => {
      userStore.token = 'newer'
      return Response.json({ models: [{ id: 'own' }], active_id: 'own' })
    },
  })
  expect(await reloadCredits()).toBe(3)
  expect(await loadUserModels()).toEqual({ models: [], activeId: '' })
})

test('a picture is asked for only when there is one', () => {
  expect(userAvatarUrl(' https://a.cn/a.png ')).toBe('https://a.cn/a.png')
  // Both forms lead to the same path with a number as `t`, whatever `t` the stored address had.
  for (const avatar of ['__img__', '/api/user/avatar?t=1']) {
    expect(userAvatarUrl(avatar)).toMatch(/^\/api\/user\/avatar\?t=\d+$/)
  }
  for (const avatar of ['', '🐱', 'javascript:alert(1)']) expect(userAvatarUrl(avatar)).toBe('')
})

test.each([
  { stored: 42, cached: 42 },
  { stored: undefined, cached: null },
])('a start without the service invents no balance (last: $stored)', async ({ stored, cached }) => {
  userStore.token = `start with ${stored}`
  // A day is far beyond the 30 seconds, so the service is asked, and it fails. The restored 42
  // then stands; with nothing stored the answer is 0, but that 0 must not be cached as if it were
  // known.
  if (stored) deviceStorage.setStamped('zq_credits_balance', stored, Date.now() - 86_400_000)
  fakeService({ '/api/user/credits': () => Response.json({}, { status: 500 }) })
  restoreBalance()
  expect(await refreshCredits()).toBe(stored ?? 0)
  expect(cacheGet('credits_balance')).toBe(cached)
})
