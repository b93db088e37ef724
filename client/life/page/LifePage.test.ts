/*
 * Mounts the life page against a fake service and checks what the user gets to read when answers
 * come late, get lost or are refused. `serve` sets up two characters, and each test adds the
 * routes that it needs. `service.answer` changes the replies while the page is open, so that one
 * request can succeed at first and fail later. The waits give the page time for the requests it
 * sends by itself.
 */
import { expect, onTestFinished, test } from 'vitest'
import { failedLoads } from '../../kit/failedLoads.ts'
import { deviceStorage, tabStorage } from '../../kit/storage.ts'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountScreen } from '../../testing/mountScreen.ts'
import LifePage from './LifePage.vue'

const LIN = 'GET /api/agent/life/lin'
/**
 * The story is the text by which the tests tell whether a life is on show, and whose it is.
 */
const living = (story: string) => ({ success: true, life: { life_enabled: true, _today_narrative: story } })

/**
 * A test's own routes are spread last and so replace a default of the same name. One character
 * comes with a slug, the other with the number 7 as its id.
 */
const serve = (routes: Parameters<typeof fakeService>[0] = {}) =>
  fakeService({
    'GET /api/skills': [{ slug: 'lin', name: '林', avatar: '🌲', profile: { identity: '花匠' } }],
    'GET /api/agent/profile/list': { agents: [{ id: 7, name: '周' }] },
    ...routes,
  })

test('a hand-over naming nobody selects nobody; the picker lists each character once', async () => {
  serve({ 'GET /api/agent/life/7': living('周的一天') })
  // The first entry repeats character 7 with its id as text and an old name, the second has no
  // name. The picker must therefore show 周 once, under the name from the service, and "x" by its
  // id.
  deviceStorage.setJson('wx_my_agents', [
    { id: '7', name: '旧周' },
    { id: 'x', avatarImage: 'x.png' },
  ])
  tabStorage.setJson('life_agent', { agent_id: 'gone' })
  const { page, tap } = await mountScreen(LifePage)
  expect(page.text()).toContain('请从上方选择一个智能体')
  await tap('选择角色')
  expect(page.findAll('.row').map((row) => row.text())).toEqual(['🌲林', '🤖周', '🤖x'])
  await tap('周')
  expect(page.text()).toContain('周的一天')
  expect(deviceStorage.text('life_last_agent')).toBe('7')
})

test("one character's replies, early or late, never show under another", async () => {
  const late = heldAnswer()
  const service = serve({
    [LIN]: late.answer,
    [`${LIN}/dreams`]: { dreams: [{ date: '2026-01-05', content: '林的梦' }] },
    'GET /api/agent/life/7': living('周的一天'),
  })
  const { page, tap, wait } = await mountScreen(LifePage)
  await tap('林')
  await tap('周')
  // Lin's life arrives when 周 is already chosen, and it must not replace what is shown.
  late.give(living('林的一天'))
  await wait(100)
  expect(page.text()).toContain('周的一天')
  expect(page.text()).not.toMatch(/林的一天|林的梦/)
  // The other direction: Lin's life now can't be read, and the story of 周 must not stay on in its
  // place.
  service.answer({ [LIN]: refused(500, {}) })
  await page.get('.agent-picker').trigger('click')
  await tap('林')
  await wait(10_000)
  expect(page.text()).not.toContain('周的一天')
})

test('a life that could not be read is not offered for sale, and can be asked for again', async () => {
  // A 500 doesn't tell whether there is a life, so offering to start one could sell it a second
  // time.
  const service = serve({ [LIN]: refused(500, {}) })
  const { page, tap, wait } = await mountScreen(LifePage)
  await wait(10_000)
  expect(page.text()).not.toContain('开启生活模拟')
  service.answer({ [LIN]: living('林的一天') })
  await tap('重试')
  expect(page.text()).toContain('林的一天')
})

test('what is missing from a life because its request failed is not told as none', async () => {
  serve({
    [LIN]: living('林的一天'),
    [`${LIN}/achievements`]: refused(500, {}),
    'GET /api/agent/lin/relationship': refused(500, {}),
  })
  // `failedLoads` is shared by the tests of this file, and the entry added below would otherwise
  // reach into the next ones.
  onTestFinished(() => failedLoads.clear())
  failedLoads.add('/api/agent/life/lin/achievements')
  const { page, wait } = await mountScreen(LifePage)
  await wait(10_000)
  expect(page.text()).toContain('林的一天')
  // These are the texts for no achievements and no closeness, which a failed request doesn't
  // prove.
  expect(page.text()).not.toMatch(/暂无已解锁成就|「陌生」|刚认识|亲密度 0/)
})

test('a reload that fails after a decision keeps the running life', async () => {
  const service = serve({
    [LIN]: living('林的一天'),
    [`${LIN}/big-events`]: { pending: { title: '远行', choices: [{ label: '出发' }] } },
    'POST */choose': { success: true },
  })
  const { page, tap, wait } = await mountScreen(LifePage)
  // Changed after the page has shown the life, so that the decision gets through and the reload
  // after it fails.
  service.answer({ [LIN]: refused(500, {}) })
  await tap('出发')
  await wait(10_000)
  // Proves that the life was asked for again; without that, the story would still stand for want
  // of a reload.
  expect(service.sent(LIN).length).toBeGreaterThan(1)
  expect(page.text()).toContain('林的一天')
})

test('a generation belongs to its character, and is told once after the page was left', async () => {
  const service = serve({ 'POST */enable': { success: true, status: 'generating' } })
  const { screen, page, tap, wait, toasts } = await mountScreen(LifePage)
  // Changed after mounting: the page first finds no life and offers to start one, and then finds
  // it being generated.
  service.answer({ [LIN]: { success: true, generating: true } })
  await tap('开启')
  await tap('确认开启')
  await wait(2000)
  // The request carries the character's name and identity as the list of skills gave them.
  expect(service.bodies('POST */enable')).toEqual([{ meta: { name: '林', identity: '花匠' } }])
  expect(page.text()).toContain('生活生成中…')

  // The present character's name opens the picker, and the second tap chooses the other one.
  await tap('林')
  await tap('周')
  await wait(5000)
  expect(page.text()).not.toContain('生活生成中…')
  // The mark is kept under the character's own key, so it outlasts the switch to another one.
  expect(deviceStorage.text('life_generating_lin')).toBe('1')

  await tap('周')
  await tap('林')
  screen.unmount()
  // The answer no longer says `generating`, which ends the wait even though the story is empty.
  service.answer({ [LIN]: living('') })
  await wait(5500) // The first toast still stands, and a second one would be there
  expect(toasts()).toEqual(['生活已生成完成'])
  expect(deviceStorage.text('life_generating_lin')).toBeFalsy()
})

test('a life whose start was paid while the answer got lost is shown, not called a failure', async () => {
  const service = serve()
  const { page, tap, wait, toasts } = await mountScreen(LifePage)
  service.answer({
    'POST */enable': () => {
      // The life starts before the connection fails, as when a service has done its work but the
      // answer is lost.
      service.answer({ [LIN]: living('林的一天') })
      return offline()
    },
  })
  await tap('开启')
  await tap('确认开启')
  await wait(1000)
  expect(page.text()).toContain('林的一天')
  expect(toasts()).toEqual(['生活已开启'])
})

test('a life that stays paused for want of credits says so', async () => {
  // Both answers hold the same paused life. The toggle reports success, yet the life is still
  // paused, and its narrative gives the reason that the toast must show.
  const life = { life_enabled: true, life_paused: true, _offline_narrative: '积分不足' }
  serve({ [LIN]: { success: true, life }, 'POST */toggle-pause': { success: true, life } })
  const { tap, toasts } = await mountScreen(LifePage)
  await tap('▶️ 继续')
  expect(toasts()).toEqual(['积分不足'])
})

test('a service that only toggles, and has set a paused life going again, is not called paused', async () => {
  // The life runs before and after the request, so the success in the answer must not be read as a
  // pause.
  const life = { life_enabled: true, life_paused: false }
  serve({ [LIN]: { success: true, life }, 'POST */toggle-pause': { success: true, life } })
  const { tap, toasts } = await mountScreen(LifePage)
  await tap('更多')
  await tap('⏸️ 暂停生活')
  expect(toasts()).toEqual(['没能暂停，生活还在继续'])
})

test('a life that goes on while the answer got lost is not called paused', async () => {
  const paused = { life_enabled: true, life_paused: true }
  const service = serve({ [LIN]: { success: true, life: paused } })
  const { tap, wait, toasts } = await mountScreen(LifePage)
  // From here on the life runs, but the answer to the toggle never arrives. The page can learn the
  // outcome just by reading the life again.
  service.answer({
    [LIN]: { success: true, life: { ...paused, life_paused: false } },
    'POST */toggle-pause': offline,
  })
  await tap('▶️ 继续')
  await wait(4000)
  expect(toasts()).toEqual(['已继续'])
})

test('a refused close leaves its dialog open and the life shown', async () => {
  // The refusal comes as an ordinary reply with `success` false, not as an error status.
  serve({ [LIN]: living('林的一天'), 'POST */disable': { success: false, error: '稍后再试' } })
  const { page, tap, toasts } = await mountScreen(LifePage)
  for (const control of ['更多', '❌ 关闭生活', '确认关闭']) await tap(control)
  expect(toasts()).toEqual(['稍后再试'])
  expect(page.text()).toContain('林的一天')
  expect(page.find('[role="dialog"]').text()).toContain('确认关闭')
})

test('a life that another device has closed is gone here, too, once it is to be closed', async () => {
  const service = serve({
    [LIN]: living('林的一天'),
    'POST */disable': refused(404, { error: '还没有开启生活' }),
  })
  const { page, tap, toasts } = await mountScreen(LifePage)
  // Reading the life now gives 404 as well. What the user wanted is already so, and the refused
  // request ends with the message of a successful close.
  service.answer({ [LIN]: refused(404, {}) })
  for (const control of ['更多', '❌ 关闭生活', '确认关闭']) await tap(control)
  expect(toasts()).toEqual(['生活模拟已关闭'])
  expect(page.text()).not.toContain('林的一天')
})
