/*
 * Exercises the account flows against a fake service: context tiers, paid services, the supplement
 * form, and the repeating of settings whose answer was lost. Composables are mounted for each
 * test, and `wait` lets time pass for repeats and pending promises. Many tests swap an answer
 * midway or hold one back, to play another device or a slow network, so the order of their steps
 * matters.
 */
import { expect, test, vi } from 'vitest'
import { textOf } from '../../../contract/fields.ts'
import { holdsUnsaved } from '../../kit/unsaved.ts'
import { lifeClient } from '../../life/lifeClient.ts'
import { momentsClient } from '../../life/moments/momentsClient.ts'
import { profileClient } from '../../profile/profileRecord.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { globalFetchPatch } from '../../shell/requests/fetchGuard.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { autoReadStore } from '../../shell/stores/autoRead.ts'
import { type FakeRequest, fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { mountComposable } from '../../testing/mountScreen.ts'
import { tierOptionsOf } from './tierOptions.ts'
import { useContextTiers } from './useContextTiers.ts'
import { usePaidServices } from './usePaidServices.ts'
import { useSupplement } from './useSupplement.ts'

const TIER = '/api/user/context-tier'

// Without tiers the built-in ones are listed. In the second row `standard` and `advanced` drop out
// because the service doesn't name them, `free` has no price and gets 0, and the unknown `gold`
// goes last under its own id.
test.each([
  [undefined, ['基础档 2', '进阶档 4', '高级档 6', '专业档 8']],
  [{ gold: { price: 9 }, pro: { price: 0 }, free: {} }, ['基础档 0', '专业档 0', 'gold 9']],
])('known tiers come first, in their order: %o', (tiers, rows) => {
  expect(tierOptionsOf(tiers).map(({ name, price }) => `${name} ${price}`)).toEqual(rows)
})

test('a refused tier is taken back, unless a later one was chosen', async () => {
  const service = fakeService({
    [`GET ${TIER}`]: { default: 'standard' },
    [`PUT ${TIER}`]: refused(400, { error: '不行' }),
  })
  const { state: tiers, wait } = await mountComposable(() => useContextTiers())
  await tiers.load()
  await tiers.chooseDefault('pro')
  expect([tiers.defaultTier.value, tiers.message.value]).toEqual(['standard', '切换失败：不行'])

  await wait(2000)
  // Held back, so that the second choice is made while the first is still unanswered.
  const slow = heldAnswer()
  service.answer({ [`PUT ${TIER}`]: slow.answer })
  const first = tiers.chooseDefault('pro')
  await wait(0)
  const second = tiers.chooseDefault('advanced')
  // The two "pro" below are the refused choice from above and the held one; "advanced" waits in
  // the queue until the held one is answered.
  await wait(0)
  // Were both under way, the service might hear the earlier one last, and charge by it
  expect(service.bodies(`PUT ${TIER}`).map(({ tier }) => tier)).toEqual(['pro', 'pro'])
  service.answer({ [`PUT ${TIER}`]: { ok: true } })
  slow.give({ ok: false })
  await Promise.all([first, second])
  // The late refusal of "pro" doesn't revert the screen, because "advanced" has become the last
  // change for that key.
  expect([tiers.defaultTier.value, tiers.message.value]).toEqual(['advanced', '默认档位已切换'])
})

test('a tier whose answer was lost shows as the service has it, since turns are charged by that', async () => {
  let kept = 'standard'
  fakeService({
    [`GET ${TIER}`]: () => ({ default: kept }),
    [`PUT ${TIER}`]({ body }: FakeRequest) {
      // The tier is stored before the answer gets lost, so the change has taken effect although
      // the page sees a failure.
      kept = String(body.tier)
      return offline()
    },
  })
  const { state: tiers, wait } = await mountComposable(() => useContextTiers())
  await tiers.load()
  void tiers.chooseDefault('pro')
  await wait(5000) // As long as the repeats take
  // Success is claimed because the tier was read back after the failure and equals the one sent.
  expect([tiers.defaultTier.value, tiers.message.value]).toEqual(['pro', '默认档位已切换'])
})

test('while the tiers are unread no default and no price is claimed, and every choice is sent', async () => {
  const service = fakeService({ [`GET ${TIER}`]: refused(500, { ok: false }), [`PUT ${TIER}`]: { ok: true } })
  const { state: tiers } = await mountComposable(() => useContextTiers())
  await tiers.load()
  // Before a successful load the default is an empty id, which no option has, instead of "free".
  expect(tiers.optionOf(tiers.defaultTier.value)).toBeUndefined()
  // An unread character also shows "", so this choice looks like no change. It is sent all the
  // same because nothing has loaded, with null as the form for "no tier".
  await tiers.chooseFor('agent_42', '')
  expect(service.bodies(`PUT ${TIER}`)).toEqual([{ tier: null, slug: 'agent_42' }])
})

test.each([
  ['a tier', () => apiClient.setContextTier('free', 'agent_42')],
  ['reading aloud', () => autoReadStore.syncToBackend('42', false)],
  ['a paused life', () => lifeClient.pause('42', true)],
  ['a closed life', () => lifeClient.disable('42')],
  ['paused moments', () => momentsClient.pause('42', true)],
  ['closed moments', () => momentsClient.disable('42')],
  ["a skill's temperature", () => apiClient.updateSkill('lin', { temperature: 1 })],
  ["an agent's temperature", () => agentStore.patchAgent('42', { temperature: 1 })],
  ['a nickname', () => profileClient.save({ name: '小雨' })],
])('%s is set anew after a lost answer, since another device may have changed it back', async (_, set) => {
  const service = fakeService({ '*': offline, 'GET */profile/list': { agents: [{ id: '42' }] } })
  // Wraps the `fetch` that is global at this moment, so it has to come after the fake service is
  // set up.
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  const { wait } = await mountComposable(() => undefined)
  // The same value is set twice in a row, with time for the repeats of each. Rejections are
  // ignored, since no answer ever arrives.
  for (const _try of [1, 2]) await Promise.all([set().catch(() => {}), wait(9000)])
  const keys = service.sent('*').flatMap(({ headers }) => headers.get('Idempotency-Key') ?? [])
  // Six requests with two keys: the repeats of one setting share a key, and the second setting
  // gets a new one. With the old key a service could take it for a repeat and not apply it.
  expect([keys.length, new Set(keys).size]).toEqual([6, 2])
})

test("only a change of a character's tier is sent, also of one that another device has chosen", async () => {
  let kept = 'pro'
  const service = fakeService({
    [`GET ${TIER}`]: () => ({ current: { agent_42: kept } }),
    [`PUT ${TIER}`]({ body }: FakeRequest) {
      // A tier of null is kept as "", which stands for no override.
      kept = textOf(body.tier)
      return { ok: true }
    },
  })
  const { state: tiers, wait } = await mountComposable(() => useContextTiers())
  await tiers.load()
  // "pro" is what the service has already, so nothing is sent. The first "" differs and goes out
  // as null; the second matches again and is skipped.
  for (const tier of ['pro', '', '']) await tiers.chooseFor('agent_42', tier)
  expect(service.bodies(`PUT ${TIER}`)).toEqual([{ tier: null, slug: 'agent_42' }])
  // With neither an override nor a default in the reply the character falls back to "free", which
  // costs 2.
  expect(tiers.priceFor('agent_42')).toBe(2)

  // Another device chooses "pro" again while this page still shows "". The tier is looked up
  // before the choice is skipped, so the difference is noticed and the choice is sent.
  kept = 'pro'
  await tiers.chooseFor('agent_42', '')
  expect(kept).toBe('')
  kept = 'pro'
  // Coming back to the page reads the tiers anew, which brings in the price of "pro", 8.
  document.dispatchEvent(new Event('visibilitychange'))
  await wait(100)
  expect(tiers.priceFor('agent_42')).toBe(8)
})

test('an entry leaves the list with its last service, and stays when the stop is refused', async () => {
  const entry = (agent_id: string) => ({ agent_id, services: { life: true, moments: true } })
  const service = fakeService({
    'GET /api/services/active': { success: true, items: [entry('lin'), entry('zoririduv')] },
    'POST /api/services/stop': { success: false },
  })
  const { state, toasts } = await mountComposable(() => usePaidServices())
  await state.load()
  const [item] = state.items.value
  if (!item) throw new Error('No entry')
  await state.stopAll(item)
  // One of the two entries in the answer is listed, and the refused stop leaves it there.
  expect([state.items.value.length, toasts()]).toEqual([1, ['取消失败']])

  service.answer({ 'POST /api/services/stop': { success: true } })
  const slow = heldAnswer()
  service.answer({ 'GET /api/services/active': slow.answer })
  // This load starts before the stop and is answered after it, with `life` still true. Such an
  // outdated answer must not switch the stopped service on again.
  const late = state.load()
  await state.stop(item, 'life')
  slow.give({ success: true, items: [entry('lin')] })
  await late
  expect(state.items.value.map(({ services }) => services.life)).toEqual([false])
  await state.stop(item, 'moments')
  expect(state.items.value).toEqual([])
})

test('picked files are appended to the typed text; nothing is sent when all are unreadable', async () => {
  const { state } = await mountComposable(() => useSupplement())
  // The own `text` property shadows the method of `File`, so reading this one rejects.
  const unreadable = Object.assign(new File([], '坏.txt'), { text: () => Promise.reject(new Error('gone')) })
  // With a character chosen, the missing text is what keeps `canMerge` false.
  state.form.slug = 'lin'
  await state.addFiles([unreadable])
  expect(state.canMerge.value).toBe(false)
  state.form.text = '她怕黑'
  await state.addFiles([new File(['爱喝茶\n'], 'a.md'), unreadable])
  // The file's trailing line break is gone, and a blank line separates it from the typed text. The
  // unreadable file adds no text, but its name is listed.
  expect(state.form).toMatchObject({ text: '她怕黑\n\n爱喝茶', fileNames: 'a.md、坏.txt' })
})

// Each row holds the same single character. The last two aren't valid UTF-8, so `File.text()`
// alone would give replacement characters.
test.each([
  ['UTF-8', [0xe8, 0x8c, 0xb6]],
  ['GB 18030', [0xb2, 0xe8]],
  ['UTF-16', [0xff, 0xfe, 0x36, 0x83]],
])('a file in %s is read as what it says', async (_encoding, bytes) => {
  const { state } = await mountComposable(() => useSupplement())
  await state.addFiles([new File([Uint8Array.from(bytes)], 'a.txt')])
  expect(state.form.text).toBe('茶')
})

test('what is typed after a merge is asked about before it is left, the merged text is not', async () => {
  fakeService({ 'POST */supplement': { success: true } })
  const { state } = await mountComposable(() => useSupplement())
  Object.assign(state.form, { slug: 'lin', text: '去年冬天她教我做了第一只可颂，烤糊了一半' })
  expect(holdsUnsaved()).toBe(true)
  await state.submitSupplement()
  // The merged text remains in the form, yet it no longer counts as unsaved; adding to it makes
  // the form unsaved again.
  expect(holdsUnsaved()).toBe(false)
  state.form.text += '，后来她把糊的那半吃了'
  expect(holdsUnsaved()).toBe(true)
})

test('"nothing is charging" is shown only after the list has loaded', async () => {
  const service = fakeService({ 'GET /api/services/active': refused(400, { error: '不行' }) })
  const { state: paid } = await mountComposable(() => usePaidServices())
  await paid.load()
  // The list is empty here as well, but only because it couldn't be read, so the text passed in
  // isn't used.
  expect(paid.emptyListText('没有')).toBe('暂时没能加载')

  service.answer({ 'GET /api/services/active': { success: true, items: [] } })
  await paid.load()
  expect(paid.emptyListText('没有')).toBe('没有')
})
