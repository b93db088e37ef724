/*
 * Plays the activity centre through its HTTP routes as a logged-in user, and checks what each
 * action does to the credit balance. `centre` seeds the activities and gives a user's requests;
 * the tests reach into the stores only for what a user can't do, such as counting usage or adding
 * goods. Time stands still unless `pass` moves it, and draws are steered through `Math.random`.
 * The balances are exact sums, so a changed price or reward in the seeds changes the numbers here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatCard } from '../../../contract/chat/chatCards.ts'
import { runCommand } from '../../families/support/commands.ts'
import { cardBag } from '../../money/cardBag.ts'
import { seedActivities } from '../../seeds/activities/activities.ts'
import { clawMachines } from '../../seeds/activities/clawMachines.ts'
import { grid, wheel } from '../../seeds/activities/draws.ts'
import { usage } from '../../store/accounts/usage.ts'
import { mallGoods } from '../../store/activities/mallGoods.ts'
import { skills } from '../../store/characters/skills.ts'
import { credits } from '../../store/money/credits.ts'
import { testService } from '../../testService.ts'
import { drawIndex } from './books.ts'

const HOUR = 3600_000
/**
 * Moves the faked clock on from where it stands, so calls add up: 23.9 and then 0.2 hours make
 * 24.1.
 */
const pass = (hours: number) => vi.setSystemTime(Date.now() + hours * HOUR)

// Only `Date` is faked, so real timers still run and awaited requests can finish. The month counts
// from 0, which makes this 7 January 2026. Starting at noon keeps a step of half an hour within
// the same day.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 7, 12) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The first user is spread into the result; `user()` logs in another one on the same store, for
 * tests of what belongs to whom.
 */
function centre(startBalance = 500) {
  const { service, store, browser, logIn, ask } = testService()
  seedActivities(service)
  function user() {
    const login = logIn(startBalance)
    const local = browser(login)
    const address = (path: string) => `/outside/cloud/api/activities${path}`
    return {
      account: login.account,
      local,
      get: (path: string) => local(address(path)),
      // Names the method because many of these calls have no body.
      post: (path: string, body?: object) => local(address(path), body, { method: 'POST' }),
      balance: () => store.use(credits).balance(login.account),
    }
  }
  return { service, store, ask, user, ...user() }
}

test.each([wheel, grid, ...clawMachines])('$id draws by exactly the odds that it shows', (game) => {
  const prizes = 'prizes' in game ? game.prizes : []
  // Takes the middle of each of 1000 equal steps, 0.0005 to 0.9995, in place of chance. A prize
  // with odds of 0.1 that comes first gets the 100 values up to 0.0995, a share of exactly 0.1;
  // the half step keeps the values off the borders between prizes.
  const drawn = Array.from({ length: 1000 }, (_, step) => drawIndex(prizes, (step + 0.5) / 1000))
  const shares = prizes.map((_, index) => drawn.filter((one) => one === index).length / 1000)
  // A prize that shows no probability must not be drawn at all.
  expect(shares).toEqual(prizes.map(({ probability = 0 }) => probability))
})

test('each spin is paid and pays its prize, and the twentieth gives the guarantee', async () => {
  const { get, post, balance } = centre()
  vi.spyOn(Math, 'random').mockReturnValue(0.1) // 1 credit
  for (let spin = 0; spin < 19; spin++) await post('/lucky-wheel/lottery/spin')
  // A spin costs 5 and wins 1, so 19 of them take 76 and leave 424.
  expect(balance()).toBe(500 - 19 * 4)
  // The random value is still 0.1, which gives index 1 in the next spin, so index 0 here comes
  // from the guarantee alone.
  expect(await post('/lucky-wheel/lottery/spin')).toMatchObject({ prize_index: 0, forced_guarantee: true })
  expect(await post('/lucky-wheel/lottery/spin')).toMatchObject({ prize_index: 1, forced_guarantee: false })
  // The guarantee ended the run of misses, so only the spin after it counts as one.
  expect(await get('/lucky-wheel/lottery/my-count')).toMatchObject({ my_spin_count: 21, miss_streak: 1 })
  // The newest record comes first: index 0 is the last spin and index 1 the guaranteed one.
  expect(await get('/lucky-wheel/my-records')).toHaveProperty('records.1.prize_type', 'badge')
})

test('a draw beyond the limit, the balance or of the wrong kind takes nothing', async () => {
  const { post, balance } = centre(1000)
  vi.spyOn(Math, 'random').mockReturnValue(0) // 2 credits
  // Each play costs 10 and wins 2, so 100 plays bring 1000 down to the 200 expected below.
  for (let play = 0; play < 100; play++) await post('/lucky-grid/grid/play')
  expect(await post('/lucky-grid/grid/play')).toMatchObject({ error: '抽奖次数已用完' })
  expect(await post('/lucky-grid/lottery/spin')).toMatchObject({ status: 404 })
  expect(balance()).toBe(200)
  // One credit short of the price of a spin.
  expect(await centre(4).post('/lucky-wheel/lottery/spin')).toMatchObject({ error: '积分不足' })
})

test('a daily task pays once a day, and only for what the service has seen', async () => {
  const { local, store, account, balance } = centre()
  const claim = (task: string) => local('/outside/cloud/api/credits/daily-task/claim', { task })
  await local('/api/afdian/record-daily-claw', undefined, { method: 'POST' })
  expect(await claim('claw')).toMatchObject({ error: '任务还未完成' })
  // The two kinds of chat count together: 6 and 4 make the 10 that the task needs.
  store.use(usage).count(account, 'chat', Date.now(), 6)
  store.use(usage).count(account, 'group_chat', Date.now(), 4)
  expect(await local('/api/afdian/daily-task-status')).toMatchObject({
    chat: { count: 10 },
    claw: { count: 1 },
  })
  expect(await claim('chat')).toMatchObject({ success: true, reward: 10 })
  expect(await claim('chat')).toMatchObject({ success: false })
  pass(24)
  expect(await local('/outside/cloud/api/credits/daily-task/status')).toMatchObject({
    chat: { claimed: false },
  })
  // The counts of yesterday don't carry over, so a new day alone earns nothing.
  expect(await claim('chat')).toMatchObject({ error: '任务还未完成' })
  expect(balance()).toBe(510)
})

test('a streak of sign-ins unlocks a card once, and ends with a missed day', async () => {
  const { get, post } = centre()
  const claim = () => post('/checkin-reward/claim', { reward_id: 1 })
  // The claim comes before the day's sign-in, so it is tried at streaks of 0, 1 and 2 and refused
  // each time.
  for (const streak of [1, 2, 3]) {
    expect(await claim()).toMatchObject({ success: false })
    expect(await post('/signin')).toMatchObject({ streak })
    expect(await post('/signin')).toMatchObject({ success: false })
    pass(24)
  }
  // It is now the fourth day, not yet signed in; the streak of 3 still holds until this day has
  // passed.
  expect(await claim()).toMatchObject({ success: true, usage_days: 1 })
  expect(await claim()).toMatchObject({ success: false })
  pass(24)
  expect(await get('/signin/status')).toMatchObject({ streak: 0, signed_today: false })
  // One idle card shows that the refused claims granted none.
  expect(await get('/chatcard-status')).toMatchObject({ idle_count: 1 })
})

test('check-ins and holiday gifts pay once a day, and only while their activity runs', async () => {
  const { post, store, account, balance } = centre()
  expect(await post('/good-morning/checkin')).toMatchObject({ days: 1, streak: 1 })
  expect(await post('/good-morning/checkin')).toMatchObject({ success: false })
  expect(await post('/first-meeting/holiday/claim')).toMatchObject({ error: '条件未达成' })
  // Three chats with an agent meet the condition that refused the claim above.
  store.use(usage).count(account, 'agent_chat', Date.now(), 3)
  expect(await post('/first-meeting/holiday/claim')).toMatchObject({ reward_amount: 20 })
  expect(await post('/first-meeting/holiday/claim')).toMatchObject({ success: false })
  expect(await post('/early-birds/holiday/claim')).toMatchObject({ error: '活动已结束' })
  expect(await post('/one-line-diary/participate', { text: '早' })).toMatchObject({ error: '活动还未开始' })
  pass(7 * 24)
  expect(await post('/one-line-diary/participate', { text: '早' })).toMatchObject({ success: true })
  expect(await post('/one-line-diary/participate', { text: '晚' })).toMatchObject({ success: false })
  // The check-in pays 2, the holiday gift 20 and the diary 5; the refused repeats add nothing.
  expect(balance()).toBe(500 + 2 + 20 + 5)
})

test("a post needs the user's own screenshot, and is paid once when the operator approves it", async () => {
  const { ask, get, post, user, store, balance } = centre()
  const { upload_url, object_key } = await post('/upload-url', { activity_id: 'share-your-story' })
  // Latin-1 writes each character as one byte, so the text below arrives as FF D8 FF, the start of
  // a JPEG. UTF-8 would make two bytes of each.
  const put = async (text: string) =>
    (await ask(String(upload_url), { method: 'PUT', body: Buffer.from(text, 'latin1') })).status
  const submission = { platform: 'bilibili', link: 'https://example.com/1', image: object_key }
  // The refused SVG doesn't use up the address, but the first accepted image does, hence 403 for
  // the same bytes again.
  expect([await put('<svg/>'), await put('\xff\xd8\xff.'), await put('\xff\xd8\xff.')]).toEqual([
    400, 200, 403,
  ])
  // Another user can't hand in an image that was uploaded under this account.
  expect(await user().post('/share-your-story/participate', submission)).toMatchObject({ status: 400 })
  expect(await post('/share-your-story/participate', submission)).toMatchObject({ success: true })
  expect(balance()).toBe(500)
  expect(runCommand(store, ['submissions'])).toContain('https://example.com/1')
  runCommand(store, ['approve', '1'])
  expect(() => runCommand(store, ['approve', '1'])).toThrow('No submission')
  expect(await get('/share-your-story/my-submission')).toMatchObject({
    submissions: [{ status: 'approved', reward: 120 }],
  })
  expect(balance()).toBe(620)
})

test('the last item is sold once, and leaves the shelf', async () => {
  const { get, post, store, balance } = centre()
  store.use(mallGoods).add({
    type: 'chatcard',
    name: '孤品',
    emoji: '',
    description: '',
    cost: 30,
    stock: 1,
    amount: 1,
    shelf_days: 1,
  })
  // Relies on the shelf listing the newly added item last.
  const goods_id = store.use(mallGoods).inStock().at(-1)?.id
  expect(await post('/exchange', { goods_id, count: 1 })).toMatchObject({ success: true })
  expect(await post('/exchange', { goods_id, count: 1 })).toMatchObject({ error: '已经兑完了' })
  expect(JSON.stringify(await get('/exchange-goods'))).not.toContain('孤品')
  expect(balance()).toBe(470)
})

test('chatting is free from the activation of a card to its end, which is told once', async () => {
  const { local, post, user, store, account, balance } = centre()
  store.use(skills).add(account, 'lin', { name: '林' }, Date.now())
  const chat = () => local('/api/chat/lin/send', { message: '你好' })
  await post('/exchange', { goods_id: 1, count: 1 })
  await chat()
  // A card that is bought but not activated doesn't make chatting free: 100 for the card and 2 for
  // the message are gone.
  expect(balance()).toBe(398)
  expect(await user().post('/chatcard/activate', { card_id: 1 })).toMatchObject({ status: 404 })
  await post('/chatcard/activate', { card_id: 1 })
  pass(23.9)
  expect(await chat()).not.toHaveProperty('chatcard_just_expired')
  expect(await local('/api/server/chatcard-status')).toMatchObject({
    active: true,
    card_id: 1,
    usage_days: 1,
  })
  expect(balance()).toBe(398)
  pass(0.2)
  // 24.1 hours after the activation, the first message reports the end, and the next one no longer
  // does.
  expect(await chat()).toMatchObject({ chatcard_just_expired: { name: '1天畅聊卡', card_id: 1 } })
  expect(await chat()).not.toHaveProperty('chatcard_just_expired')
  // Both messages after the end are paid, at 2 each.
  expect(balance()).toBe(394)
})

test('a second card adds to the running one, even past its shelf life; a stale card stays off', async () => {
  const { get, post, service, account } = centre()
  // The cards get the ids 1, 2 and 3 in this order, with 2, 30 and 1 hours, and each may lie
  // unused for one day.
  for (const hours of [2, 30, 1]) cardBag(service).grant(account, { hours, source: 'admin', shelfDays: 1 })
  await post('/chatcard/activate', { card_id: 1 })
  pass(0.5)
  expect(await post('/chatcard/activate', { card_id: 2 })).toHaveProperty('merged_tip')
  pass(30)
  expect(await post('/chatcard/activate', { card_id: 3 })).toMatchObject({ error: '这张卡已过期' })
  // The merged card goes on under id 2 with 2 + 30 hours, of which 0.5 + 30 are used. The lengths
  // of the lists must match, so card 1 may no longer appear.
  expect((await get('/chatcard/my-cards')).cards as ChatCard[]).toMatchObject([
    { id: 3, status: 'expired' },
    { id: 2, status: 'active', hours: 32, used_hours: 30.5, hours_left: 1.5 },
  ])
})
