/*
 * Mounts the activity square on a fake service, drives it by taps on visible text, and checks what
 * it shows and sends. openCentre supplies default routes that a test can override, and
 * service.answer swaps them later to stage a lost reply, a new balance or a new day. Held answers
 * fix the order in which replies arrive. Where money or a reward is at stake, the Idempotency-Key
 * headers tell whether a second request repeats the first or is a new one.
 */
import { type DOMWrapper, flushPromises } from '@vue/test-utils'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { NOT_LOADED } from '../kit/failedLoads.ts'
import { localDateTime } from '../kit/time.ts'
import { savePetUnlocked } from '../life/pet/petUnlocks.ts'
import { useWallet } from '../profile/wallet/useWallet.ts'
import { type FakeRoutes, fakeService, heldAnswer, offline, refused } from '../testing/fakeService.ts'
import { mountComposable } from '../testing/mountScreen.ts'
import './SquarePage.vue'

// The host page names the cloud's address before any module reads it
vi.hoisted(() => {
  // Its content is the prefix of the cloud's paths that the tests expect, such as
  // /cloud/api/activities/evening/checkin-status.
  document.head.append(
    Object.assign(document.createElement('meta'), { name: 'cloud-service-base', content: '/cloud' }),
  )
})
// The next test file gets the same document
afterAll(() => document.querySelector('meta[name="cloud-service-base"]')?.remove())

/**
 * `more` is spread last, so it can replace the title as well as add fields.
 */
const activity = (id: string, type: string, more = {}) => ({
  id,
  type,
  status: 'published',
  title: `🎈 ${id}`,
  ...more,
})
/**
 * The first test's tab count of 4, with 3 running, fits morning, evening, share and the upcoming
 * one. An id of '..' would climb a level in a request path, so that entry must not be listed.
 */
const items = [
  activity('morning', 'checkin'),
  activity('evening', 'checkin'),
  activity('share', 'task'),
  activity('soon', 'holiday', { time_status: 'upcoming' }),
  activity('wheel', 'lottery'),
  activity('claw-mid-high', 'claw'),
  activity('..', 'checkin', { title: 'escape' }),
]
/**
 * One spin and a guarantee at 10: with the default miss streak of 9 the wheel starts at 9 / 10.
 */
const lottery = {
  success: true,
  config: { max_spins: 1, guarantee_spins: 10 },
  prizes: [{ name: '贴纸' }, { name: '3 积分' }],
}

beforeEach(async () => {
  // Keys of unanswered requests can outlast a page, so each test starts with empty storage.
  localStorage.clear()
  // Imported here rather than at the top, since a test may have reset the modules and the page
  // would then use another instance.
  const { failedLoads } = await import('../kit/failedLoads.ts')
  failedLoads.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Opens the square. The given routes are spread after the defaults and win over them; the result
 * joins the service with the helpers of the mounted screen.
 */
async function openCentre(routes: FakeRoutes = {}) {
  const service = fakeService({
    'GET */api/activities': { success: true, items },
    'GET /api/user/credits': { credits: 100 },
    'GET */lottery-config': lottery,
    'GET */lottery/my-count': { success: true, miss_streak: 9 },
    ...routes,
  })
  // After a reset of the modules both must be new, since they share the toasts
  const { default: SquarePage } = await import('./SquarePage.vue')
  const { mountScreen } = await import('../testing/mountScreen.ts')
  const mounted = await mountScreen(SquarePage)
  async function open(title: string) {
    await mounted.tap(title)
    // A tap may open a part that is loaded on demand, so its import has to settle before the page
    // is read.
    await vi.dynamicImportSettled()
    await mounted.wait(50)
  }
  return { service, open, ...mounted }
}

test('lists each activity once, and keeps a higher claw machine closed', async () => {
  const { page, tap, toasts } = await openCentre()
  expect(page.find('[role="tab"]').text()).toMatch(/活动\s*4/)
  expect(page.text()).toMatch(/进行中\s*3 个/)
  expect(page.text()).not.toMatch(/🎈|escape/)
  // One unlocked pet must not be enough for this machine.
  savePetUnlocked({ shuang: true })
  await tap('claw-mid-high')
  expect(toasts()).toEqual(['🔒 解锁中级桌宠后开放'])
  expect(page.find('[role="dialog"]').exists()).toBe(false)
})

test("a list of activities that failed isn't shown as none, though the cloud answers everything else", async () => {
  // The two lists fail while the task status succeeds, so the page can't blame a cloud that is
  // wholly out of reach.
  const { page, tap, wait } = await openCentre({
    'GET */api/activities': refused(500, {}),
    'GET */exchange-goods': refused(500, {}),
    'GET */daily-task/status': { success: true },
  })
  await wait(10_000)
  expect(page.text()).toContain(NOT_LOADED)
  expect(page.text()).not.toContain('暂无')
  await tap('积分商城')
  await wait(5000)
  expect(page.text()).not.toContain('商城准备中')
})

// The detail of morning is held back until its dialog is closed and evening is open.
test("a late detail doesn't take over the activity that was opened after it", async () => {
  const late = heldAnswer()
  const { service, page, open, tap, wait } = await openCentre({
    'GET */api/activities/morning': late.answer,
    'POST */checkin': { success: true },
  })
  await open('morning')
  await tap('关闭')
  await open('evening')
  // items[0] is morning, so a page that took this reply would change the heading and sign in to
  // the wrong activity.
  late.give({ success: true, item: items[0] })
  await wait(50)
  expect(page.get('[role="dialog"] h2').text()).toContain('evening')
  await tap('今日签到')
  // The pattern also matches the status of the daily sign-in, which isn't under /activities/,
  // hence the filter below. No request for morning may remain.
  const paths = [...service.sent('*/checkin-status'), ...service.sent('POST */checkin')].map(
    ({ path }) => path,
  )
  expect(paths.filter((path) => path.includes('/activities/'))).toEqual([
    '/cloud/api/activities/evening/checkin-status',
    '/cloud/api/activities/evening/checkin',
  ])
})

// The progress and its date come from one route, the claimed flags from another that goes offline
// after the first read.
test('a claimed task stays claimed while the flags are unreadable, but not into the next day', async () => {
  const progress = (date: string) => ({ success: true, date, chat: { count: 12 } })
  const { service, page, tap, wait } = await openCentre({
    'GET /api/afdian/daily-task-status': progress('2026-01-05'),
    'GET */daily-task/status': { success: true, chat: { claimed: true } },
  })
  service.answer({ 'GET */daily-task/status': offline })
  await tap('每日任务')
  await wait(5000)
  expect(page.text()).toContain('✅ 已领取')
  // The flags stay offline and the count stays 12; the new date alone must end the remembered
  // claim.
  service.answer({ 'GET /api/afdian/daily-task-status': progress('2026-01-06') })
  await wait(30_000)
  expect(page.text()).toContain('领取奖励')
})

test('each task is claimed under a key of its own: after a lost answer another one must not get it', async () => {
  const route = 'POST */daily-task/claim'
  const { service, page, tap, wait } = await openCentre({
    'GET /api/afdian/daily-task-status': { success: true, chat: { count: 12 }, image: { count: 1 } },
    'GET */daily-task/status': { success: true },
    [route]: offline,
  })
  await tap('每日任务')
  await wait(300)
  // The buttons are collected before the first click: one for the chat task and one for the image
  // task.
  for (const button of page.findAll('button').filter((one) => one.text() === '领取奖励')) {
    await button.trigger('click')
    await wait(300)
  }
  const claims = service.sent(route).map(({ headers }) => headers.get('Idempotency-Key'))
  // Two claims were sent, with two different keys; a shared key would give [2, 1].
  expect([claims.length, new Set(claims).size]).toEqual([2, 2])
})

test("counts and cards that the cloud didn't deliver aren't shown as none", async () => {
  const { service, page, open, tap, wait } = await openCentre({
    'GET */morning/checkin-status': offline,
    'GET */my-cards': offline,
  })
  await open('morning')
  await wait(5000)
  // The dash stands for an unknown count.
  expect(page.text()).toContain('— 天已签到')
  await tap('关闭')
  // A delivered zero is shown as 0, so the page must tell it from a missing answer.
  service.answer({ 'GET */morning/checkin-status': { success: true, days: 0 } })
  await open('morning')
  expect(page.text()).toContain('0 天已签到')
  await tap('关闭')
  await tap('积分商城')
  await tap('我的畅聊卡')
  await wait(5000)
  expect(page.text()).not.toContain('背包空空如也')
})

// Checks the bag twice, while the answer is held and after an empty list has arrived.
test('a bag of chat cards is called empty only once the cloud has said so', async () => {
  const held = heldAnswer()
  const { page, open, tap, wait } = await openCentre({ 'GET */my-cards': held.answer })
  await open('积分商城')
  await tap('我的畅聊卡')
  expect(page.text()).not.toContain('背包空空如也')
  held.give({ success: true, cards: [] })
  await wait(50)
  expect(page.text()).toContain('背包空空如也')
})

test('a double tap signs in once, and the balance follows', async () => {
  const held = heldAnswer()
  const { service, page, tap, wait, toasts } = await openCentre({ 'POST /api/afdian/checkin': held.answer })
  await tap('签到 +10')
  // The first request is still held, so this tap meets a sign-in under way.
  await tap('签到 +10')
  // Set before the reply is given, so that a balance read after the sign-in finds 120 instead of
  // 100. The button offers 10, but this sign-in on a streak of 7 is told as 20.
  service.answer({ 'GET /api/user/credits': { credits: 120 } })
  held.give({ ok: true, streak: 7 })
  await wait(50)
  expect(service.sent('POST /api/afdian/checkin')).toHaveLength(1)
  expect(toasts()).toEqual(['✅ 签到成功！+20 积分'])
  expect(page.text()).toContain('120 积分')
})

async function pickPicture(page: DOMWrapper<Element>) {
  const picker = page.find('input[type="file"]')
  // A file input takes no plain array as its files, so an own property covers the built-in one. It
  // can't be redefined, so call this once per input.
  Object.defineProperty(picker.element, 'files', { value: [new File(['x'], 'a.png', { type: 'image/png' })] })
  await picker.trigger('change')
}

test('a submission whose answer was lost is sent again as the same one', async () => {
  // Counts the upload addresses handed out; a second upload would be sent as 'picture 2'.
  let uploads = 0
  const { service, page, open, tap, wait, toasts } = await openCentre({
    'POST */upload-url': () => ({ success: true, upload_url: '/put', object_key: `picture ${++uploads}` }),
    'PUT /put': {},
    'GET */my-submission': { success: true, submissions: [], today_count: 0 },
    'POST */participate': offline,
  })
  await open('share')
  await tap('提交任务')
  await pickPicture(page)
  await wait(300)
  // Both tries fail, and must carry the same picture and the same key.
  for (let tries = 0; tries < 2; tries++) {
    await tap('提交')
    await wait(300)
  }
  expect(service.bodies('POST */participate')).toMatchObject([{ image: 'picture 1' }, { image: 'picture 1' }])
  const [lost, again] = service
    .sent('POST */participate')
    .map(({ headers }) => headers.get('Idempotency-Key'))
  expect(again).toBe(lost)

  const arrived = { success: true, submissions: [{ status: 'pending' }], today_count: 1 }
  // The submission is recorded and only its answer is lost. The list then has one entry and a
  // count of 1, from which the page must conclude success.
  service.answer({
    'POST */participate': () => {
      service.answer({ 'GET */my-submission': arrived })
      offline()
    },
  })
  await tap('提交')
  await vi.waitFor(() => expect(toasts()).toContain('✅ 提交成功，等待审核！'))
})

test('a submission that never arrived is not told as sent because of one from another device', async () => {
  const { service, page, open, tap, wait, toasts } = await openCentre({ 'POST */participate': offline })
  await open('share')
  // The count is already 1 before anything is sent from here, so finding 1 after the failure
  // proves nothing about this submission.
  service.answer({ 'GET */my-submission': { success: true, submissions: [{}], today_count: 1 } })
  await tap('提交任务')
  await page.find('textarea').setValue('做完了')
  await tap('提交')
  await wait(300)
  expect(toasts().at(-1)).toBe('提交失败: 网络错误')
})

// Without text nothing is left to send, so no request may go out; with text it is sent trimmed,
// with an empty image. Either way the user is told about the picture.
test.each([
  { text: '', sent: [], toast: '截图上传失败，请重试' },
  { text: ' 做完了 ', sent: [{ text: '做完了', image: '' }], toast: '截图上传失败，本次只提交了文字说明' },
])('a screenshot that was not uploaded is never dropped silently: $toast', async ({ text, sent, toast }) => {
  const { service, page, open, tap, wait, toasts } = await openCentre({
    'POST */participate': { success: true },
  })
  await open('share')
  await tap('提交任务')
  await pickPicture(page)
  await page.find('textarea').setValue(text)
  await wait(300)
  await tap('提交')
  await wait(300)
  // For arrays toMatchObject also compares the length, so an empty `sent` means that no request
  // was made.
  expect(service.bodies('POST */participate')).toMatchObject(sent)
  expect(toasts()).toContain(toast)
})

// The index 0 points to the sticker in the list, while the named prize is the second one; the name
// must win.
test('the wheel shows the prize that the service names, and a guaranteed draw restarts the progress', async () => {
  const { page, open, tap, wait } = await openCentre({
    'POST */lottery/spin': {
      success: true,
      prize_index: 0,
      prize: { name: '3 积分' },
      forced_guarantee: true,
    },
  })
  await open('wheel')
  expect(page.text()).toContain('已 9 / 10')
  await tap('积分 / 次')
  // Leaves the wheel time to finish turning before the result is read.
  await wait(5500)
  expect(page.text()).toContain('获得「3 积分」')
  await tap('再来')
  await flushPromises()
  // The forced guarantee takes the progress from 9 to 0, and the single allowed spin is used up.
  expect(page.text()).toContain('已 0 / 10')
  expect(page.text()).toContain('剩余 0 次')
})

// Covers a success that names no prize, a refusal with a reason, and no answer at all.
test.each([
  { answer: { success: true }, toast: '抽奖失败' },
  { answer: { success: false, error: '活动已结束' }, toast: '活动已结束' },
  { answer: offline, toast: '抽奖失败: 网络错误' },
])('a draw without a result stops the wheel and reads the balance: $toast', async ({ answer, toast }) => {
  const { service, page, open, tap, wait, toasts } = await openCentre({ 'POST */lottery/spin': answer })
  await open('wheel')
  service.answer({ 'GET /api/user/credits': { credits: 95 } })
  await tap('积分 / 次')
  await wait(100)
  expect(toasts().at(-1)).toBe(toast)
  expect(page.text()).toContain('95 积分')
  // A second request can go out only if the failed draw has released the wheel.
  await tap('积分 / 次')
  expect(service.sent('POST */lottery/spin')).toHaveLength(2)
})

// Each item needs its own remembered key: a single slot would be overwritten by the second
// purchase.
test('a purchase whose answer was lost is not paid again after another item was bought', async () => {
  const items = [1, 2].map((id) => ({ id, type: 'star', name: `第${id}袋`, cost: 20, stock: 5 }))
  const route = 'POST */activities/exchange'
  const { service, open, page, tap, toasts } = await openCentre({
    'GET */exchange-goods': { success: true, items },
    [route]: offline,
  })
  await open('积分商城')
  async function buy(name: string) {
    // Both cards have the same button text, so the button is found through the label of its card.
    await page.find(`[aria-label="${name}"] button`).trigger('click')
    await open('确认兑换')
  }
  await buy('第1袋')
  expect(toasts().join()).toContain('可能已经付了')
  await tap('取消')
  service.answer({ [route]: { success: true } })
  await buy('第2袋')
  await buy('第1袋')
  // The order is bag 1 lost, bag 2 bought, bag 1 again; the first and third are the same purchase.
  const [lost, other, again] = service.sent(route).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(again).toBe(lost)
  expect(other).not.toBe(lost)
})

// Coins dated now or 9 seconds back may belong to the lost purchase, so buying again is a new wish
// with a new key. An entry a minute old can't, so the key is kept and the purchase isn't paid
// twice.
test.each([
  { seen: 'the coins of a lost purchase', age: 0, bought: 'another' },
  { seen: 'such coins by a clock that is behind', age: 9000, bought: 'another' },
  { seen: 'only older coins', age: 60_000, bought: 'the same' },
])('who sees $seen in the wallet and buys again buys $bought', async ({ age, bought }) => {
  const route = 'POST */activities/exchange'
  const goods = { success: true, items: [{ id: 1, type: 'star', name: '星币', cost: 20, stock: 5 }] }
  const { service, open, tap } = await openCentre({ 'GET */exchange-goods': goods, [route]: offline })
  for (const text of ['积分商城', '兑换', '确认兑换']) await open(text)
  const log = [{ amount: 2200, type: 'exchange', note: '', time: localDateTime(Date.now() - age) }]
  service.answer({ 'GET /api/user/star-wallet': { success: true, balance_coin: 2200, log } })
  // Stands for a visit to the wallet, which reads the log while the square stays mounted.
  const { wait } = await mountComposable(useWallet)
  await wait(100)
  await tap('确认兑换')
  const [lost, again] = service.sent(route).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(again === lost ? 'the same' : 'another').toBe(bought)
})

test.each([
  { wish: 'a draw', route: 'POST */lottery/spin', taps: ['wheel', '积分 / 次'] },
  { wish: 'a purchase', route: 'POST */activities/exchange', taps: ['积分商城', '兑换', '确认兑换'] },
])('$wish whose answer was lost is not paid again after a reload', async ({ route, taps }) => {
  const goods = { success: true, items: [{ id: 1, type: 'star', name: '星币', cost: 20, stock: 5 }] }
  // Plays one visit from a fresh start to leaving the page, and returns the keys that it sent.
  // Browser storage isn't cleared between visits of one test, so a key can come back only from
  // there.
  async function tryIt(answer: FakeRoutes[string]) {
    vi.resetModules() // Nothing is left in memory
    vi.useRealTimers() // Modules may keep the clock that they find
    const { service, open, page, screen } = await openCentre({
      'GET */exchange-goods': goods,
      [route]: answer,
    })
    service.answer({ 'GET /api/user/credits': { credits: 95 } })
    for (const tap of taps) await open(tap)
    expect(page.text()).toContain('95')
    // The old page must be gone before the next visit mounts its own.
    screen.unmount()
    return service.sent(route).map(({ headers }) => headers.get('Idempotency-Key'))
  }
  const [lost] = await tryIt(offline)
  const [repeated] = await tryIt({ success: true })
  // The second visit got its answer, which settles the key; a third one with the same key would
  // get the old result instead of a new one.
  const [next] = await tryIt({ success: true })
  expect(lost).toBeTruthy()
  expect(repeated).toBe(lost)
  expect(next).not.toBe(lost)
})

test('a chat card whose start got no answer is shown as running, since its time runs', async () => {
  const card = { id: 1, status: 'idle', usage_days: 1 }
  // The route is a function, so each request reads the card as it is at that moment.
  const { open, page, tap, wait } = await openCentre({
    'GET */my-cards': () => ({ success: true, cards: [card] }),
    'POST */chatcard/activate': () => {
      // The service starts the card before the answer is lost, and only reading the cards again
      // can reveal it.
      card.status = 'active'
      return offline()
    },
  })
  await open('积分商城')
  await tap('我的畅聊卡')
  await tap('立即使用')
  await wait(300)
  expect(page.text()).toContain('使用中')
})

test('a page left open over midnight offers the new day its check-ins', async () => {
  const signed = { checked_in_today: true, streak: 3 }
  const { service, page, open, wait } = await openCentre({
    'GET /api/afdian/checkin-status': signed,
    'GET */morning/checkin-status': { success: true, days: 3, today_checked_in: true },
  })
  await open('morning')
  expect(page.text()).toContain('今日已签到')
  // The lookahead finds the shorter label of the daily sign-in, which the longer one of the
  // activity would otherwise match too.
  expect(page.text()).toMatch(/今日已签(?!到)/)
  // With both statuses offline the service can't announce the new day, so the page has to notice
  // it by its own clock.
  service.answer({ '*/checkin-status': offline })
  // Three hours pass midnight only if the test's clock starts at nine in the evening or later.
  await wait(3 * 3_600_000)
  expect(page.text()).toContain('签到 +')
  expect(page.text()).toContain('今日签到')
  expect(page.text()).not.toContain('今日已签')
})
