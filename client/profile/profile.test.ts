/*
 * Tests the profile editor, the check-in, the feedback form, the badge wall and the usage
 * statistics. The first three are mounted against a fake service, and the tests then compare what
 * was sent, shown or cached. The badge and statistics tests call plain functions on literal data.
 * Where times matter, the clock or the midnight is set by the test.
 */
import { expect, test, vi } from 'vitest'
import { usageStatsOf } from '../../contract/account/usageStats.ts'
import { listOf } from '../../contract/fields.ts'
import { achievementOf } from '../../contract/play/badges.ts'
import { deviceStorage } from '../kit/storage.ts'
import { globalFetchPatch } from '../shell/requests/fetchGuard.ts'
import { cacheGet, cachePut } from '../shell/stores/answerCache.ts'
import { fakeService, offline, refused } from '../testing/fakeService.ts'
import { mountComposable } from '../testing/mountScreen.ts'
import { charactersLine, groupsOf } from './badges/badgeWall.ts'
import { useProfile } from './editor/useProfile.ts'
import { useCheckin } from './me/useCheckin.ts'
import { mergeStats, statsIn } from './stats/usageStats.ts'
import { useFeedback } from './support/useFeedback.ts'

/**
 * Builds a new response for each call, because a body can be read only once. Its HTML also can't
 * be parsed as JSON.
 */
const errorPage = (status: number) => () => new Response('<h1>error</h1>', { status })

test('a nickname saved after a failed load blanks nothing, and the cached phone number stays', async () => {
  // No answer is given for reading the profile, so the form's other fields are blanks, and the
  // save may send only the name.
  const service = fakeService({ 'PUT /api/user/profile': { success: true } })
  const { state, toasts } = await mountComposable(useProfile)
  // The save has to merge into this entry; replacing it would lose the phone number and the bio.
  cachePut('user_profile', { phone: '137', bio: '旧' })
  await state.saveProfile({ name: '小雨' })
  expect(service.bodies('PUT /api/user/profile')).toEqual([{ name: '小雨', changed: ['name'] }])
  expect(service.bodies('POST /api/server/profile')).toEqual([
    { nickname: '小雨', name: '小雨', changed: ['name'] },
  ])
  expect(cacheGet('user_profile')).toEqual({ phone: '137', bio: '旧', name: '小雨', nickname: '小雨' })
  expect(toasts()).toEqual(['已保存'])
})

test('the local record wins over the mirror; a refused save or upload is told as failed', async () => {
  const service = fakeService({
    'GET /api/server/profile': { success: true, profile: { nickname: '云端', age: 20 } },
    'GET /api/user/profile': { name: '', avatar: '🐱' },
    'PUT /api/user/profile': { error: 'no' },
    'POST /api/user/avatar': errorPage(400),
  })
  const { state, toasts } = await mountComposable(useProfile)
  // The local name is empty but present, so the mirror's "云端" doesn't fill it and the display name
  // is "未命名". The local record has no age, so the mirror's 20 is taken.
  expect([state.displayName.value, state.form.age, state.avatarPicture.value]).toEqual(['未命名', 20, ''])
  await state.saveProfile({ bio: '你好' })
  const whole = { name: '', gender: '', avatar: '🐱', bio: '你好', age: 20, birthday: '' }
  // With the local record read, the whole form is sent and `changed` names just the edited field.
  // The single body also shows that taking over the mirror's age made no save of its own.
  expect(service.bodies('PUT /api/user/profile')).toEqual([{ ...whole, changed: ['bio'] }])
  await state.uploadUserAvatar(new File(['x'], 'a.png'))
  expect(toasts()).toEqual(['保存失败，请稍后再试', '头像上传失败'])
  expect(state.form.avatar).toBe('🐱')
  // A refused local save must not reach the mirror, or the two records would differ.
  expect(service.sent('POST /api/server/profile')).toEqual([])
})

test('a change that comes during a save is saved after it', async () => {
  const service = fakeService({ 'PUT /api/user/profile': { success: true } })
  const { state } = await mountComposable(useProfile)
  // Both calls are made before the first is answered. Two bodies, each with its own field, show
  // that the second change is neither lost nor sent twice.
  await Promise.all([state.saveProfile({ name: '小雨' }), state.saveProfile({ avatar: '__img__' })])
  expect(service.bodies('PUT /api/user/profile')).toEqual([
    { name: '小雨', changed: ['name'] },
    { avatar: '__img__', changed: ['avatar'] },
  ])
})

test.each([
  ['refused', { error: '今天已经签到过了' }],
  ['unanswered', offline],
])('after a check-in that is %s the balance and the streak are read again', async (_, reply) => {
  const service = fakeService({
    'GET /api/afdian/checkin-status': { streak: 0 },
    'GET /api/user/credits': { success: true, credits: 510 },
    'POST /api/afdian/checkin': reply,
  })
  // The old balance has to give way to 510, which shows that the credits were read again.
  cachePut('credits_balance', 500)
  const { state, wait } = await mountComposable(useCheckin)
  await state.loadCheckinStatus()
  // From here on the service counts the day as checked in, as it would after a lost answer or a
  // check-in on another device.
  service.answer({ 'GET /api/afdian/checkin-status': { streak: 1, checked_in_today: true } })
  await state.tap()
  // `tap` doesn't wait for the credits to be reloaded, so the test gives that request time to
  // finish.
  await wait(100)
  expect([state.label.value, cacheGet('credits_balance')]).toEqual(['今日已签到', 510])
})

test("a check-in after midnight isn't taken for yesterday's, whose answer was lost", async () => {
  const service = fakeService({
    'GET /api/afdian/checkin-status': { streak: 0 },
    'POST /api/afdian/checkin': offline,
  })
  // Requests pass through the application's own fetch patch here, as the test compares their
  // `Idempotency-Key` headers.
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  const { state } = await mountComposable(useCheckin)
  await state.loadCheckinStatus()
  // Two taps fall on 5 January and one on 6 January. A lost answer leaves open whether the service
  // counted the check-in, so a retry on the same day has to carry the same key, while the next
  // day's check-in needs a new one.
  for (const time of ['2026-01-05T23:58', '2026-01-05T23:59', '2026-01-06T00:01']) {
    vi.setSystemTime(new Date(time))
    await state.tap()
  }
  const [first, again, nextDay] = service
    .sent('POST /api/afdian/checkin')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  expect(first).toBe(again)
  expect(nextDay).not.toBe(again)
})

test("a check-in isn't taken for the last one where the service's day ends before the device's", async () => {
  const service = fakeService({
    'GET /api/afdian/checkin-status': { streak: 1 },
    'POST /api/afdian/checkin': { success: true, reward: 10, streak: 1 },
  })
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  const { state } = await mountComposable(useCheckin)
  await state.loadCheckinStatus()
  // The status never says `checked_in_today`, so the button stays open after the first success and
  // the second tap is sent too.
  for (const _day of [1, 2]) await state.tap()
  const keys = service.sent('POST /api/afdian/checkin').map(({ headers }) => headers.get('Idempotency-Key'))
  // The first check-in was answered, so the next tap is a new request with its own key, although
  // the test doesn't move the clock between them.
  expect(new Set(keys).size).toBe(2)
})

// The first date is today by the test's clock, so its entry is shown; the second is a day old and
// is ignored.
test.each([
  ['2026-01-05', '连续签到 4 天 · 明日可继续'],
  ['2026-01-04', '签到状态读取中'],
])('an error page leaves the check-in status cached on %s', async (date, line) => {
  // The failed read brings no status, so the line can only show what the cache gave.
  fakeService({ 'GET /api/afdian/checkin-status': errorPage(502) })
  deviceStorage.setJson('me_checkin_cache_v1', { date, status: { checked_in_today: true, streak: 4 } })
  const { state } = await mountComposable(useCheckin)
  await state.loadCheckinStatus()
  expect(state.streakLine.value).toBe(line)
})

test('a refusal that speaks of a broken streak turns the button into the repair', async () => {
  fakeService({
    'GET /api/afdian/checkin-status': { streak: 4 },
    'POST /api/afdian/checkin': { error: '已中断' },
  })
  const { state } = await mountComposable(useCheckin)
  await state.loadCheckinStatus()
  await state.tap()
  expect(state.label.value).toBe('补签')
})

test('replies stay unread after a failed load, and a refused submission keeps the form', async () => {
  const service = fakeService({
    'GET /api/feedback/my': refused(500, {}),
    'POST /api/feedback': { success: false, message: '太频繁' },
  })
  const { state } = await mountComposable(useFeedback)
  state.form.content = '四个字了'
  await state.submit()
  expect([state.message.text, state.form.content]).toEqual(['太频繁', '四个字了'])
  // The replies couldn't be loaded, so the user hasn't seen them and they must not be marked as
  // read.
  expect(service.sent('POST /api/feedback/read')).toEqual([])
})

test('what is typed while feedback is being sent stays in the form', async () => {
  fakeService({ 'POST /api/feedback': { success: true } })
  const { state } = await mountComposable(useFeedback)
  Object.assign(state.form, { content: '四个字了', contact: '137' })
  const sending = state.submit()
  // Lets the submission get under way with the first text before the field changes.
  await Promise.resolve()
  state.form.content = '四个字了，还有一件事'
  await sending
  // The content changed after it was sent and is kept; the contact still equals what was sent and
  // is cleared.
  expect(state.form).toMatchObject({ content: '四个字了，还有一件事', contact: '' })
})

test('badge groups keep their numbers, and unknown ids are not shown as names', () => {
  const badges = listOf([{ category: 'easter_egg' }, { category: 'x' }, { category: 'time' }], achievementOf)
  // "彩蛋" keeps its 7 although only three groups are shown, and the unknown category "x" ends up
  // under "更多".
  expect(groupsOf(badges, 'all').map(({ number, label }) => `${number}${label}`)).toEqual([
    '1时光',
    '7彩蛋',
    '3更多',
  ])
  // The first id is found in the map, the second is already readable as a name, and the third is
  // an unknown id that must not appear as it is.
  const chars = ['a1', '顾砚', '12345678-1234-1234-1234-123456789abc']
  expect(charactersLine(chars, new Map([['a1', '苏晚']]))).toBe('苏晚、顾砚、一位vu')
})

test("statistics merge the service's counts with the private chats on the device", () => {
  const midnight = new Date(2026, 0, 5).getTime()
  // The entry with 9 messages must stay out of the results below, where it would otherwise head
  // the list.
  const service = usageStatsOf({
    per_skill: [
      { slug: 'guyan', name: '顾砚', all: 3, user_all: 1 },
      { slug: 'ABCDEF12-1234-x', name: '旧', all: 9 },
    ],
    total_all: 3,
  })
  // Two of the three messages are the user's. The one without a time and the one exactly at
  // midnight count as today's, and the one a millisecond earlier doesn't, so a history adds 3 to
  // "all" and 2 to "today".
  const history = [{ role: 'user' }, { role: 'assistant', ts: midnight }, { role: 'user', ts: midnight - 1 }]
  const stats = mergeStats(
    service,
    {
      agents: [
        { id: 'a1', name: '苏晚' },
        { id: 'a2', _rerev: true },
      ],
      olderAgents: [{ id: 'a1', name: '别名' }, { id: 'a3' }],
      histories: [
        ['a1', history],
        ['gone1', history],
        ['gone2', history],
        ['guyan', history], // A copy of a main chat
      ],
    },
    midnight,
  )
  expect(stats.total_skills).toBe(3 + 2)
  // `share` is the user's part of the count in percent: 1 of 3 gives 33, and 2 of 3 gives 67. The
  // two histories without an agent are joined into one row of 6, and the copy under "guyan" adds
  // nothing to the service's 3.
  expect(statsIn(stats, 'all').top.map(({ name, count, share }) => [name, count, share])).toEqual([
    ['其他（已删除角色）', 6, 67],
    ['顾砚', 3, 33],
    ['苏晚', 3, 67],
  ])
  // Three histories give one sent and one received message each for today; the copied main chat is
  // left out here too.
  expect(statsIn(stats, 'today')).toMatchObject({ total: 6, sent: 3, received: 3 })
})
