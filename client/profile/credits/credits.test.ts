/*
 * Mounts the credits page, or its composable alone, against a fake service and checks the figures
 * and messages a user sees. Several tests let the service complete an action and then lose or
 * refuse the answer, so the page has to find out the true state by asking again. Others cover the
 * device's kept balance and a complete outage.
 */
import { expect, onTestFinished, test } from 'vitest'
import { failedLoads } from '../../kit/failedLoads.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { DAY_MS } from '../../kit/time.ts'
import { fakeService, offline } from '../../testing/fakeService.ts'
import { mountComposable, mountScreen } from '../../testing/mountScreen.ts'
import { reloaded } from '../../testing/reloaded.ts'
import CreditsPage from './CreditsPage.vue'
import { entriesOf } from './ledger.ts'
import { pageRow } from './ledgerRows.ts'
import { useCreditsCentre } from './useCreditsCentre.ts'

const loggedIn = { 'GET /api/server/status': { logged_in: true, username: 'alice' } }

// A description decides the title only where the category doesn't: `voice_call` wins over a
// description that speaks of a check-in. `constructor` is a name that plain objects inherit, so a
// careless table lookup would find something there; the raw text has to decide instead.
test.each([
  [{ category: 'other', desc: '每日签到奖励' }, '签到'],
  [{ category: 'voice_call', desc: '签到' }, '实时语音'],
  [{ category: 'constructor', raw: '购买语音包' }, '充值'],
  [{ category: 'chat', role: '助手' }, '主聊 · 助手'],
])('the ledger page titles %o as %s', (line, title) => {
  expect(entriesOf([line]).map(pageRow)).toMatchObject([{ title }])
})

test('the sums of a busy week reach beyond the first page, and a falling balance has one sign', async () => {
  // One date for each page of 100 entries; page 1 takes index 0.
  const pages = ['2026-01-05 09:00:00', '2026-01-02 09:00:00', '2025-12-01 09:00:00']
  const service = fakeService({
    ...loggedIn,
    'GET /api/user/credits': { credits: 1200, daily: -35 },
    'GET /api/user/credits/ledger': ({ query }) => ({
      log: Array.from({ length: 100 }, () => ({ amount: -3, ts: pages[Number(query.get('page')) - 1] })),
    }),
  })
  const { page, tap, wait } = await mountScreen(CreditsPage)
  await tap('明细')
  await wait(400)
  // 100 entries of 3 make 300, and two pages make 600. The page from December adds nothing to
  // these sums, and no fourth is requested. The daily change of -35 keeps its single minus sign.
  expect(page.findAll('.figure-value').map((figure) => figure.text())).toEqual(['0', '-35', '300', '600'])
  // Though 300 entries were loaded, ten are drawn at first.
  expect(page.findAll('.ledger-row')).toHaveLength(10)
  expect(service.sent('GET */ledger')).toHaveLength(3)
})

test('a check-in refused for a broken streak offers the repair, which completes the day', async () => {
  fakeService({
    ...loggedIn,
    'GET /api/afdian/checkin-status': { streak: 3 },
    'POST /api/afdian/checkin': { ok: false, streak_broken: true },
    'POST /api/afdian/checkin-repair': { ok: true, streak: 4, reward: 10 },
  })
  const { page, tap, wait } = await mountScreen(CreditsPage)
  // With a streak of 3 behind the user, today already counts as day 4 before the check-in.
  expect(page.get('.day.is-today').text()).toContain('4')
  await tap('签到')
  await tap('补签（消耗5积分）')
  expect(page.text()).toContain('连续天数已保留 (第4天)')
  expect(page.text()).toContain('今日已签到')
  // The notice of success goes away by itself within these four seconds.
  await wait(4000)
  expect(page.text()).not.toContain('补签成功')
})

test.each([
  [
    'a refusal, since another device was faster',
    { ok: false, error: '今天已经签到过了' },
    '今天已经签到过了',
  ],
  ['a lost answer', undefined, '网络错误'],
])('the figures follow the ledger after %s', async (_, reply, told) => {
  // Stands for the service's own record, which balance and check-in status both follow.
  let isDone = false
  fakeService({
    ...loggedIn,
    'GET /api/user/credits': () => ({ credits: isDone ? 510 : 500 }),
    'GET /api/afdian/checkin-status': () => ({ streak: Number(isDone), checked_in_today: isDone }),
    'POST /api/afdian/checkin': () => {
      // Set before the answer is refused or lost, so the day is done although the page is told
      // otherwise.
      isDone = true
      if (!reply) throw new TypeError('Failed to fetch')
      return reply
    },
  })
  const { page, tap } = await mountScreen(CreditsPage)
  await tap('签到')
  expect(page.text()).toContain(told)
  // 510 instead of 500 shows that the balance was fetched again after the failure.
  expect(page.get('.balance-figure').text()).toBe('510')
  expect(page.text()).toContain('今日已签到')
})

test('a code whose answer was lost is redeemed once, also after a reload', async () => {
  // The key under which the code was first redeemed; null until then.
  let key: string | null = null
  fakeService({
    ...loggedIn,
    'POST /api/afdian/redeem': ({ headers }) => {
      // The first request matches nothing, stores its key and loses its answer. The second
      // succeeds only with the same key; a new one would be told that the code is used. A request
      // without the header would equal the initial null and succeed too early, failing the first
      // round.
      const isRepeat = headers.get('Idempotency-Key') === key
      if (isRepeat) return { ok: true, added: 100 }
      if (key) return { ok: false, error: '兑换码已被使用' }
      key = headers.get('Idempotency-Key')
      return offline()
    },
  })
  for (const told of ['网络错误', '兑换成功！+100 积分']) {
    // Imports the page afresh for each round, so the key can't survive merely in the module's
    // memory.
    const { default: Page } = await reloaded(() => import('./CreditsPage.vue'))
    const { page, screen, tap } = await mountScreen(Page)
    await tap('兑换码')
    await page.get('input').setValue('abcd')
    await tap('兑换')
    expect(page.text()).toContain(told)
    screen.unmount()
  }
})

test("a newcomer's gift whose answer was lost is told as received", async () => {
  // Goes to 1 before the answer is lost, so the status then reports the gift as claimed, from
  // which the page can tell that the claim went through.
  let total_claimed = 0
  fakeService({
    ...loggedIn,
    'GET */newcomer-status': () => ({ eligible: true, total_claimed, can_claim_today: !total_claimed }),
    'POST */newcomer-claim': () => {
      total_claimed = 1
      return offline()
    },
  })
  const { tap, toasts, wait } = await mountScreen(CreditsPage)
  await tap('新人')
  await wait(400)
  await tap('领取 +50')
  expect(toasts()).toEqual(['领取成功 +50 积分'])
})

// The two ages lie on either side of the 30 days for which a balance is kept; past the limit the
// figure is 0.
test.each([
  [10, 77],
  [31, 0],
])('a refused balance falls back to a record %i days old: %i', async (days, credits) => {
  fakeService({ ...loggedIn, 'GET /api/user/credits': { success: false } })
  const { state } = await mountComposable(() => {
    // Written before `useCreditsCentre` starts, under the key for the logged-in name, with a time
    // stamp set back by the given days.
    deviceStorage.setStamped('zq_credits_cache_alice', { credits: 77 }, Date.now() - days * DAY_MS)
    return useCreditsCentre()
  })
  expect(state.balance.value.credits).toBe(credits)
})

test('during an outage no figure reads 0, no tab loads for ever, and a refresh is told as failed', async () => {
  // The set is shared by the whole module, so an entry left in it would reach later tests.
  onTestFinished(() => failedLoads.clear())
  // The login status still answers, so the page knows its user while the other GET requests fail.
  fakeService({ 'GET /api/*': () => Response.json({ success: false }, { status: 500 }), ...loggedIn })
  failedLoads.add('/api/user/credits')
  const { page, tap, wait, toasts } = await mountScreen(CreditsPage)
  const figures = page.findAll('.balance-figure, .figure-value, .streak').map((figure) => figure.text())
  // A dash says that the figure is unknown, where a 0 would pass for a real balance or streak.
  expect(figures).toEqual(['—', '—', '—', '—'])
  await tap('刷新积分')
  expect(toasts()).toEqual(['刷新失败，请稍后再试'])
  await tap('邀请')
  await wait(400)
  expect(page.text()).toContain('暂时没能加载')
})
