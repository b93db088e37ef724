/*
 * Tests credits from end to end: check-ins, newcomer gift, redeem codes, orders, invitations and
 * the ledger. Most steps go through the service's own routes as a logged-in browser, with a few
 * direct calls where a test needs an exact charge or a seed. The clock is faked and starts on 1
 * March 2026 for each test, and setDay moves it, so results depend on the dates that a test sets.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CreditLedgerEntry } from '../../../contract/money/credits.ts'
import type { Achievement } from '../../../contract/play/badges.ts'
import { paidWork } from '../../money/paidWork.ts'
import { seededRandom } from '../../random.ts'
import { seedActivities } from '../../seeds/activities/activities.ts'
import { seedFirstUser } from '../../seeds/firstUser.ts'
import { testService } from '../../testService.ts'
import { runCommand } from '../support/commands.ts'

/**
 * Months count from 0, so 2 is March. Days past 31 roll over: setDay(40) is 9 April.
 */
const setDay = (day: number, hour = 12) => vi.setSystemTime(new Date(2026, 2, day, hour))
beforeEach(() => {
  // Faking Date alone leaves real timers running, so requests that wait on them can still finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  setDay(1)
})
afterEach(() => vi.useRealTimers())

function user(credits = 0, environment = {}) {
  const made = testService(environment)
  const login = made.logIn(credits)
  const ask = made.browser(login)
  return {
    made,
    account: login.account,
    ask,
    balance: async () => (await ask('/api/user/credits')).credits,
    checkIn: () => ask('/api/afdian/checkin', {}),
  }
}

test('a streak follows local dates, pays more on the 7th and 30th day, and earns its badges on those days', async () => {
  const { ask, checkIn, balance } = user()
  const rewards = []
  // Odd days check in at 23:00 and even days at 0:00, so the gaps are 1 hour and 47 hours in turn.
  // A streak measured in hours instead of dates would fail here.
  for (let day = 1; day <= 30; day++) {
    setDay(day, day % 2 ? 23 : 0)
    rewards.push((await checkIn()).reward)
  }
  // Index 6 is the 7th day and index 27 the 28th: each full week pays 20, the 30th day pays 30.
  expect([rewards[0], rewards[6], rewards[7], rewards[27], rewards[29]]).toEqual([10, 20, 10, 20, 30])
  expect(await checkIn()).toMatchObject({ ok: false, error: '今天已经签到过了' })
  // The 10th already has its check-in, so turning the clock back must not pay again.
  setDay(10)
  expect(await checkIn()).toMatchObject({ ok: false })
  // 25 days at 10, four at 20 and one at 30 make 360.
  expect(await balance()).toBe(360)

  const wall = (await ask('/api/achievements/wall')).achievements as Achievement[]
  expect(wall.filter(({ unlocked }) => unlocked).map(({ unlocked_at }) => unlocked_at)).toEqual([
    '2026-03-01',
    '2026-03-07',
    '2026-03-30',
  ])
  expect(wall.find(({ id }) => id === 'checkinCredits-500')?.progress_cur).toBe(360)
  // A hidden achievement must not give away its description.
  expect(wall.filter(({ hidden, description }) => hidden && description)).toEqual([])
})

test('the sample history of the first user earns no badge and is not counted', async () => {
  const made = testService({ FIRST_USER_PASSWORD: 'paper-and-ink' })
  seedFirstUser(made.service)
  const ask = made.browser()
  await ask('/api/server/login', { username: made.settings.firstUser.phone, password: 'paper-and-ink' })
  const earned = async () =>
    ((await ask('/api/achievements/wall')).achievements as Achievement[]).filter(({ unlocked }) => unlocked)

  // The seeded history exists by now, yet neither badges nor statistics may include it.
  expect(await earned()).toEqual([])
  expect(await ask('/api/user/stats')).toMatchObject({ total_all: 0, user_all: 0 })
  await ask('/api/chat/林小满/send', { message: '早' })
  expect(await earned()).toMatchObject([{ id: 'turns-1' }])
  // One message counts as two in total, the user's and the reply, but as one by the user.
  expect(await ask('/api/user/stats')).toMatchObject({ total_all: 2, user_all: 1 })
})

test('one missed day can be repaired once; two missed days, or no credits for it, begin a new streak', async () => {
  const { made, account, ask, checkIn, balance } = user()
  await checkIn()
  setDay(3)
  // The gap is 2 days and the balance of 10 covers the repair, so the streak counts as broken and
  // the plain check-in is refused.
  expect(await checkIn()).toMatchObject({ ok: false, streak_broken: true, can_repair: true, repair_cost: 5 })
  expect(await ask('/api/afdian/checkin-repair', {})).toMatchObject({ ok: true, success: true, streak: 2 })
  expect(await ask('/api/afdian/checkin-repair', {})).toMatchObject({ ok: false })
  expect(await ask('/api/afdian/checkin-status')).toMatchObject({ checked_in_today: true, today_reward: 10 })
  // 10 from the first day, minus 5 for the repair, plus 10 for the check-in that the repair
  // includes.
  expect(await balance()).toBe(15)

  setDay(6)
  // From the 3rd to the 6th is a gap of 3, too long for a repair, so the check-in goes straight to
  // a new streak.
  expect(await checkIn()).toMatchObject({ streak: 1 })
  // Leaves 25 - 21 = 4 credits, one short of the repair. On the 8th the gap is 2 again, but the
  // check-in goes through with a new streak.
  paidWork(made.service).charge(account, { price: 21, category: 'chat', note: '主聊' })
  setDay(8)
  expect(await checkIn()).toMatchObject({ ok: true, streak: 1 })
})

test('the newcomer gift comes once a day, seven times, and not for an old account', async () => {
  const { made, ask, balance } = user()
  const idle = made.browser(made.logIn())
  const balances = []
  // The repeated 1 tests the limit per day, the jumps show that claims needn't be on consecutive
  // days, and 43 would be the eighth claim.
  for (const day of [1, 1, 2, 5, 9, 40, 41, 42, 43]) {
    setDay(day)
    await ask('/api/afdian/activity/newcomer-claim', {})
    balances.push(await balance())
  }
  expect(balances).toEqual([50, 50, 100, 150, 200, 250, 300, 350, 350])
  // This account is as old as the other but never claimed, so it is refused for its age and not
  // for having used up its seven gifts.
  expect(await idle('/api/afdian/activity/newcomer-claim', {})).toMatchObject({ success: false })
})

test('a redeem code works once, for whoever is first, and guessing is slowed down', async () => {
  const { made, ask, balance } = user()
  const code = runCommand(made.store, ['codes', '88'])
  // Lower case and a leading space must not matter, as people type or paste codes by hand.
  expect(await ask('/api/afdian/redeem', { code: ` ${code.toLowerCase()}` })).toMatchObject({
    ok: true,
    added: 88,
  })
  const other = made.browser(made.logIn())
  expect(await other('/api/afdian/redeem', { code })).toMatchObject({ ok: false, error: '兑换码已被使用' })
  for (let guess = 0; guess < 10; guess++) await ask('/api/afdian/redeem', { code: `X${guess}` })
  // After ten wrong guesses the next one is refused with 429, whatever the code.
  expect(await ask('/api/afdian/redeem', { code: 'Y' })).toMatchObject({ status: 429 })
  expect(await balance()).toBe(88)
  expect(() => runCommand(made.store, ['codes', '-5'])).toThrow('CREDITS')
})

test('an order is credited once when paid, never when cancelled, and only its owner sees it', async () => {
  const { made, ask, balance } = user()
  const submit = (address: unknown, action: string) =>
    made.ask(`${String(address)}/${action}`, { method: 'POST' })
  // In floating point 1.15 * 100 is slightly below 115, so rounding down would credit 114.
  const paid = await ask('/api/pay/create_wap_order', { amount: '1.15' })
  const dropped = await ask('/api/pay/create_wap_order', { product_id: 'tier6' })
  const statusPath = `/api/pay/order_status/${String(paid.order_no)}`
  expect(await ask(statusPath)).toMatchObject({ status: 'pending' })

  // Paying twice must credit once, and cancelling afterwards must not undo it. The other order is
  // cancelled first, so paying it must have no effect.
  for (const action of ['pay', 'pay', 'cancel']) await submit(paid.pay_url, action)
  for (const action of ['cancel', 'pay']) await submit(dropped.pay_url, action)
  expect(await balance()).toBe(115)
  expect(await ask(statusPath)).toMatchObject({ status: 'paid' })
  // The list must match in length too, so the cancelled order may not appear.
  expect((await ask('/api/afdian/alipay-orders')).orders).toMatchObject([
    { credits_added: 115, total_amount: 1.15 },
  ])
  expect(await made.browser(made.logIn())(statusPath)).toMatchObject({ status: 404 })
})

test('amounts that are negative, huge or no number make no order', async () => {
  const { ask } = user()
  // 0.99 and 500.01 lie just outside the range, 1.234 has a fraction of a cent, and '1e2' is
  // refused although Number would read it as 100.
  for (const amount of [-1, 0, 0.99, 500.01, 1e21, 1.234, '1e2', 'abc', null]) {
    expect(await ask('/api/afdian/alipay-create', { amount })).toMatchObject({ status: 400, ok: false })
  }
  expect((await ask('/api/afdian/alipay-orders')).orders).toEqual([])
})

// A public HOST or PUBLIC_URL turns payment off unless PAYMENT_STAND_IN is '1', and '0' turns it
// off even with the default address.
test.each([
  [{ HOST: '0.0.0.0' }, false],
  [{ PUBLIC_URL: 'https://vu.example' }, false],
  [{ HOST: '0.0.0.0', PAYMENT_STAND_IN: '1' }, true],
  [{ PAYMENT_STAND_IN: '0' }, false],
])('with %o payment works: %s', async (environment, ok) => {
  expect(await user(0, environment).ask('/api/afdian/alipay-create', { amount: 6 })).toMatchObject({ ok })
})

test('an invitation code rewards both at the registration; a wrong one can be corrected', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { made, ask, balance } = user()
  seedActivities(made.service)
  setDay(9) // By then all the rewards below may be claimed
  const { invite_code } = await ask('/api/afdian/invite/my-code')
  const friend = made.browser()
  const phone = '13712345678'
  await friend('/api/server/send-code', { phone })
  // Splitting at the phone number keeps its own digits out of the search, which takes the first
  // six digits that follow it.
  const sentCode = (to = phone) =>
    /\d{6}/.exec(readFileSync(join(made.settings.dataFolder, 'outbox.log'), 'utf8').split(to)[1] ?? '')?.[0]
  const entries = { phone, code: sentCode(), password: 'abc123', nickname: '小雨' }

  expect(await friend('/api/server/register', { ...entries, invite_code: 'WRONG' })).toMatchObject({
    status: 400,
  })
  // The same sent code is used again, so the attempt with the wrong invitation must not have used
  // it up.
  expect(await friend('/api/server/register', { ...entries, invite_code })).toMatchObject({ success: true })
  expect([await balance(), (await friend('/api/user/credits')).credits]).toEqual([30, 515])
  expect((await ask('/api/afdian/invite/stats')).invitees).toMatchObject([{ username: '137****5678' }])

  // Another friend, whose number looks the same once it is masked
  const other = made.browser()
  // Masked, this number is also 137****5678. The inviter must still get another 30, so invitees
  // can't be told apart by the masked form.
  const alike = '13799995678'
  await other('/api/server/send-code', { phone: alike })
  const next = { ...entries, phone: alike, code: sentCode(alike), invite_code }
  expect(await other('/api/server/register', next)).toMatchObject({ success: true })
  expect(await balance()).toBe(60)

  const rewards = [
    '/api/afdian/checkin',
    '/api/afdian/activity/newcomer-claim',
    '/outside/cloud/api/activities/good-morning/checkin',
    '/outside/cloud/api/activities/one-line-diary/participate',
  ]
  // Sends all four claims at once. Each gets the same body, though it is the diary that needs a
  // text.
  const claimAll = () =>
    Promise.all(rewards.map(async (path) => (await friend(path, { text: '今天下雨' })).success))
  expect(await claimAll()).toEqual([true, true, true, true])

  // Leaving and coming back earns neither of them anything more
  await friend('/api/user/delete-account', { confirm: true })
  await friend('/api/server/send-code', { phone })
  expect(await friend('/api/server/register', { ...entries, code: sentCode(), invite_code })).toMatchObject({
    success: true,
  })
  // The new account has the same phone number, so what it claimed before must outlast the deletion
  // of the old account.
  expect(await claimAll()).toEqual([false, false, false, false])
  expect([await balance(), (await friend('/api/user/credits')).credits]).toEqual([60, 0])
})

test('after a random run of charges, refunds, rewards and repeats all figures agree with the ledger', async () => {
  const { made, account, ask, checkIn } = user()
  const pay = paidWork(made.service)
  // A fixed seed gives the same run each time, so a failure can be repeated.
  const random = seededRandom('ledger')
  for (let step = 0; step < 400; step++) {
    // 400 steps at 70 a day cover 1 to 6 March, and the last day gets the remaining 50.
    setDay(1 + Math.floor(step / 70))
    // Prices go up to 9.00 in steps of a cent: a draw of 0.5 gives 4.5.
    const bill = { price: Math.ceil(random() * 900) / 100, category: 'chat', note: '主聊' } as const
    // About 15% of the steps check in, 15% claim the gift and 70% try a charge. Above 0.8 the
    // charge is refunded, but not if it failed for lack of credits.
    const choice = random()
    if (choice < 0.15) await checkIn()
    else if (choice < 0.3) await ask('/api/afdian/activity/newcomer-claim', {})
    else if (pay.charge(account, bill) && choice > 0.8) pay.refund(account, bill)
  }

  const lines: CreditLedgerEntry[] = []
  // Reads up to 500 lines. The sums below can agree with the balance only if these pages hold the
  // whole ledger.
  for (let page = 1; page <= 10; page++) {
    lines.push(...((await ask(`/api/user/credits/ledger?page=${page}&limit=50`)).log as CreditLedgerEntry[]))
  }
  // Adds whole cents, as adding the fractions directly would let rounding errors build up over
  // hundreds of lines.
  const sumOf = (some: CreditLedgerEntry[]) =>
    some.reduce((sum, { amount }) => sum + Math.round(amount * 100), 0) / 100
  // The clock still stands on 6 March, so these are today's lines.
  const todays = lines.filter(({ ts }) => ts.startsWith('2026-03-06'))
  expect(lines.length).toBeGreaterThan(100)
  expect(await ask('/api/user/credits')).toMatchObject({ credits: sumOf(lines), daily: sumOf(todays) })
  // The newest line comes first, and its running balance must equal the sum of all lines.
  expect(lines[0]?.balance).toBe(sumOf(lines))
  // today_credits is what was spent, as a positive number: refunds and rewards don't lower it,
  // while daily above is the net sum.
  expect((await ask('/api/user/stats')).today_credits).toBe(-sumOf(todays.filter(({ amount }) => amount < 0)))
})
