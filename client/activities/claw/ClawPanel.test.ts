/*
 * Plays claw games through the real activity page while a scripted service answers. openMachine
 * sets the routes, mounts the page, opens the one machine and hands back the service along with
 * ways to press, tap and wait. A full game is two presses: the first buys the play and starts the
 * dive, the second lets the toy go. Tests swap routes midway with service.answer, then compare
 * toasts, page text and the requests that were sent. Several of them hold an answer back or drop
 * it, to check that no coin or prize is lost or counted twice.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type FakeRoutes, fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import '../SquarePage.vue'

/**
 * How long a test waits after the first and the second press of a game, so that the claw has
 * finished that part.
 */
const DIVE_MS = 4000
const DROP_MS = 2500
const prize = { name: '小熊', type: 'credit', amount: 5 }

beforeEach(() => {
  // Fragments are kept in the device's storage, and two tests expect exactly 10 of them, so no
  // earlier count may remain.
  localStorage.clear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/** A machine with coins in it, whose only toy lies right under the claw. */
async function openMachine(routes: FakeRoutes) {
  // A test's own routes are spread last and replace a default with the same key; the other
  // defaults stay.
  const service = fakeService({
    'GET */api/activities': {
      success: true,
      items: [{ id: 'claw-low', type: 'claw', status: 'published', title: '小机器' }],
    },
    'GET */claw-config': { success: true, prizes: [prize] },
    'GET */claw/coins': { success: true, coins: 3 },
    'POST */claw/play': { success: true, mode: 'target', target_index: 0, coins: 2 },
    ...routes,
  })
  const { default: SquarePage } = await import('../SquarePage.vue') // Anew after a reload
  const mounted = await mountScreen(SquarePage)
  await mounted.tap('小机器')
  await vi.dynamicImportSettled()
  await mounted.wait(50)
  async function press(thenWait: number) {
    // The cabinet puts its own press in place of this button's action, so the same click buys a
    // play or releases a toy, depending on the phase.
    await mounted.page.find('.cc-action').trigger('click')
    await mounted.wait(thenWait)
  }
  return { service, press, ...mounted }
}

test.each([
  { answer: { success: false, need_coins: true }, words: '没有币啦，请先投币' },
  { answer: { success: false, error: '活动已结束' }, words: '活动已结束' },
  { answer: offline, words: '抓取失败: 网络错误' },
  { answer: { success: true, mode: 'unknown' }, words: '抓取失败' },
])('a play that starts no dive says why and can be tried again: $words', async ({ answer, words }) => {
  const { service, page, press, toasts } = await openMachine({ 'POST */claw/play': answer })
  // Opening the machine already sends a dry play to learn the target, so only requests after this
  // count come from the presses.
  const before = service.sent('POST */claw/play').length
  await press(100)
  // Refusals and network errors arrive as toasts, but the unknown mode is told by the widget
  // itself, under its title.
  expect([...toasts(), page.find('.clawcap-sub').text()]).toContain(words)
  await press(100)
  // The second press reaches the service only if the first failure has ended the pending state.
  expect(service.sent('POST */claw/play')).toHaveLength(before + 2)
})

test.each([
  { outcome: { won: true, prize }, words: '收下奖励' },
  { outcome: { won: false }, words: '没抓住，下次加油！' },
])('in mode "auto" the play decides and no claim is sent: $words', async ({ outcome, words }) => {
  const { service, page, press } = await openMachine({
    'POST */claw/play': { success: true, mode: 'auto', coins: 2, ...outcome },
  })
  await press(DIVE_MS)
  await press(DROP_MS)
  expect(page.text()).toContain(words)
  // In this mode the delivery either reveals the prize named by the play or shows a miss, and
  // neither path emits a claim.
  expect(service.sent('POST */claw/claim')).toEqual([])
})

test('a wrong toy is given back at once, and the next game takes a coin that is left before one is bought', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0.5) // 小熊 lies under the claw
  const { service, page, press, tap, wait } = await openMachine({
    'GET */claw-config': { success: true, config: { cost: 10 }, prizes: [prize, { ...prize, name: '小狗' }] },
    'POST */claw/play': { success: true, mode: 'target', target_index: 1, coins: 1 },
    'GET */claw/coins': { success: true, coins: 1 },
  })
  // The claim stays unanswered for now, so the words checked below come from the cabinet and not
  // from a reply.
  const claim = heldAnswer()
  service.answer({ 'POST */claw/claim': claim.answer })
  await press(DIVE_MS)
  await press(DROP_MS)
  // The play asked for toy 1, but the service hears that toy 0 was delivered.
  expect(service.bodies('POST */claw/claim')).toEqual([{ toy_index: 0 }])
  expect(page.text()).toContain('那是小熊！请找到小狗。')
  expect(page.text()).not.toContain('收下奖励')
  claim.give({ success: true, won: false })
  await wait(50)
  await tap('再来一次')
  // One coin is left after the first game, and playAgain inserts another only when there are none.
  expect(service.sent('POST */claw/coin')).toEqual([])

  service.answer({
    'POST */claw/play': { success: true, mode: 'target', target_index: 0, coins: 0 },
    'GET */claw/coins': { success: true, coins: 0 },
  })
  await press(DIVE_MS)
  await press(DROP_MS)
  // With 0 coins left the button names the price of the coin that it will buy.
  await tap('再来一次（10 积分）')
  expect(service.bodies('POST */claw/coin')).toEqual([{ coins: 1 }])
})

test('a machine that comes to the front again aims at the next toy when another device has caught this one', async () => {
  const { service, page, wait } = await openMachine({
    'GET */claw-config': { success: true, prizes: [prize, { ...prize, name: '小狗' }] },
  })
  expect(page.find('.clawcap-target').text()).toBe('小熊')
  service.answer({ 'POST */claw/play': { success: true, mode: 'target', target_index: 1 } })
  // Coming to the front runs the preview again. The cabinet accepts the new target because it is
  // idle and no play is pending.
  document.dispatchEvent(new Event('visibilitychange'))
  await wait(100)
  expect(page.find('.clawcap-target').text()).toBe('小狗')
})

test('coins whose answer was lost are told as inserted', async () => {
  const { service, tap, toasts } = await openMachine({
    'GET */claw-config': { success: true, config: { cost: 10 }, prizes: [prize] },
    'GET /api/user/credits': { credits: 500 },
  })
  // The insert gets no reply, but the coin read after it gives 8. That is above the 3 known
  // before, so the 5 coins count as charged.
  service.answer({ 'POST */claw/coin': offline, 'GET */claw/coins': { success: true, coins: 8 } })
  await tap('投币')
  await tap('5 枚')
  await vi.waitFor(() => expect(toasts()).toContain('🪙 已投入 5 枚币'))
})

test('a won prize whose answer is lost is no miss, and is claimed again before the next play', async () => {
  const prize = { name: '碎片', type: 'fragment', amount: 10 }
  const { service, page, press, tap, wait, toasts } = await openMachine({ 'POST */claw/claim': offline })
  await press(DIVE_MS)
  await press(DROP_MS)
  await tap('收下奖励')
  const said = new Set<string>()
  // Toasts are gathered every second, since one that has gone by the end would be missed.
  for (let second = 0; second < 5; second++) {
    await wait(1000)
    for (const text of toasts()) said.add(text)
  }
  expect(page.text()).not.toContain('没抓住')
  expect([...said].join()).toContain('奖品还没领到')
  // An open claim turns this press into another claim and a new preview instead of a play.
  await press(500)
  const claim = heldAnswer()
  service.answer({ 'POST */claw/claim': claim.answer })
  // The first of these presses can send the claim once more, and the second has to wait for its
  // answer.
  await press(500)
  await press(500)
  claim.give({ success: true, won: true, prize, fragment_gain: 10 })
  await wait(500)
  expect(toasts()).toContain('🧩 碎片 +10！')
  // The claim moves the target, which has to be seen before the next coin is spent
  expect(service.bodies('POST */claw/play').filter(({ dry }) => !dry)).toHaveLength(1)
  // Each repeat carries the key of the first attempt, which marks them all as one claim.
  const keys = service.sent('POST */claw/claim').map(({ headers }) => headers.get('Idempotency-Key'))
  expect(new Set(keys).size).toBe(1)
})

test('fragments for which the device has no room are claimed again once it has', async () => {
  const won = { success: true, won: true, prize: { name: '碎片', type: 'fragment' }, fragment_gain: 10 }
  const { service, press, tap, toasts } = await openMachine({ 'POST */claw/claim': won })
  const device = localStorage
  // Only writing the fragments fails; everything else still reaches the real storage.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => device.getItem(key),
    removeItem: (key: string) => device.removeItem(key),
    setItem(key: string, value: string) {
      if (key === 'rerev_pet_fragments') throw new DOMException('full', 'QuotaExceededError')
      device.setItem(key, value)
    },
  })
  await press(DIVE_MS)
  await press(DROP_MS)
  // The service has answered that the prize is won, yet the claim stays open because its fragments
  // could not be added.
  expect(toasts()).toContainEqual(expect.stringContaining('碎片没有存下'))
  vi.stubGlobal('localStorage', device)
  await tap('收下奖励')
  await press(500)
  // The result is 10 and not 20, since the first answer added nothing.
  expect(localStorage.getItem('rerev_pet_fragments')).toBe('10')
  const keys = service.sent('POST */claw/claim').map(({ headers }) => headers.get('Idempotency-Key'))
  expect([keys.length, new Set(keys).size]).toEqual([2, 1])
})

test('a play and a claim that a reload breaks off are asked for again, with the coin and the prize', async () => {
  const keysOf = (service: Awaited<ReturnType<typeof openMachine>>['service'], path: string) =>
    service.sent(`POST */claw/${path}`).map(({ headers }) => headers.get('Idempotency-Key'))
  const play = await openMachine({ 'POST */claw/play': offline })
  await play.press(100)
  play.screen.unmount()
  const claim = await openMachine({ 'POST */claw/claim': heldAnswer().answer })
  await claim.press(DIVE_MS)
  await claim.press(DROP_MS)
  claim.screen.unmount()
  // The page opened second repeats the key of the unanswered play, so it asks for the same
  // purchase and not a new one. The list also holds dry plays, hence toContain.
  expect(keysOf(claim.service, 'play')).toContain(keysOf(play.service, 'play').at(-1))

  vi.resetModules() // Nothing is left in memory
  const prize = { name: '碎片', type: 'fragment', amount: 10 }
  const later = await openMachine({
    'POST */claw/claim': { success: true, won: true, prize, fragment_gain: 10 },
  })
  // No press is needed: the preview made on opening sends an open claim first.
  await later.wait(500)
  expect(keysOf(later.service, 'claim')).toEqual(keysOf(claim.service, 'claim'))
  expect(localStorage.getItem('rerev_pet_fragments')).toBe('10')
})

test('a claim that is refused late does not end the next paid dive', async () => {
  const claim = heldAnswer()
  const { page, press, tap, wait } = await openMachine({ 'POST */claw/claim': claim.answer })
  await press(DIVE_MS)
  await press(DROP_MS)
  await tap('收下奖励')
  await press(500)
  // The next press is already waiting for this answer. Had its play gone out before, the restart
  // that follows a refusal would have cut the dive short.
  claim.give({ success: true, won: false })
  await wait(DIVE_MS)
  // This label shows that the claw is holding a toy, so the dive ran to its end.
  expect(page.find('.cc-action').text()).toBe('投放')
})

test('while the price of a coin is unknown, none is named and no coin is sold', async () => {
  const { service, page, tap, wait } = await openMachine({ 'GET */claw-config': refused(500) })
  await tap('投币')
  // clawConfigOf fills in a cost of 5 when none arrived, so a number here would be an invented
  // price.
  expect(page.text()).not.toMatch(/\d 积分 \/|每次 \d/)
  // The only dialog is the machine itself; the one for buying coins did not open.
  expect(page.findAll('[role="dialog"]')).toHaveLength(1)
  service.answer({ 'GET */claw-config': { success: true, config: { cost: 10 }, prizes: [prize] } })
  // Opening the machine again is what reads the price anew.
  await tap('关闭')
  await wait(1000)
  await tap('小机器')
  await wait(1000)
  await tap('投币')
  expect(page.text()).toContain('投币（10 积分 / 枚）')
})
