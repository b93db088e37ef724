/*
 * Checks the switch for automatic reading, kept for each character both on this device and at the
 * service. A switch holds here at once and is reported in the background; `hydrateFromBackend`
 * later compares the two sides. The tests settle who wins: the service's answer, unless the user
 * has switched meanwhile or a report never got through. Reports may outlive their test, so ids and
 * timers are chosen with care.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { fakeService, heldAnswer, offline, refused } from '../../testing/fakeService.ts'
import { toasts } from '../notices/notices.ts'
import { autoReadStore } from './autoRead.ts'

beforeEach(() => {
  autoReadStore.autoReadByAgent = {}
})

/** Answers what the service knows and notes what it is told. */
function service(known: unknown) {
  const told: unknown[] = []
  fakeService({
    '*': ({ method, url, body }) => {
      // Reading requests aren't noted, so `told` holds only the reports, each with its address and
      // the value sent.
      if (method !== 'GET') told.push([url, body.auto_read])
      return { auto_read: known }
    },
  })
  return told
}

test('each switch is told to the service, a blank id to nobody', async () => {
  const told = service(null)
  autoReadStore.setAutoReadFor('  ', true)
  // The id is trimmed before use: the stored key is `安` without blanks, and the address holds its
  // encoded form.
  void autoReadStore.toggleAutoReadFor(' 安 ')
  expect(autoReadStore.isAutoRead('安')).toBe(true)
  expect(JSON.parse(localStorage.getItem('rerev_auto_read_agents') ?? '')).toEqual({ 安: true })
  void autoReadStore.toggleAutoReadFor('安')
  expect(autoReadStore.isAutoRead('安')).toBe(false)
  // Polled because the reports go out in the background. Their order counts: the last one is what
  // the service will believe.
  await expect
    .poll(() => told)
    .toEqual([
      ['/api/chat/%E5%AE%89/auto-read', true],
      ['/api/chat/%E5%AE%89/auto-read', false],
    ])
})

test.each([
  { answer: {}, kind: 'success' },
  { answer: new Response(null, { status: 204 }), kind: 'success' },
  { answer: refused(500, { error: '出错了' }), kind: 'error' },
  { answer: refused(404), kind: 'success' }, // A character that is known to this device alone
])('"off" holds at once, and is only said to be done after the answer: $kind', async ({ answer, kind }) => {
  toasts.value = []
  autoReadStore.setAutoReadFor('eva', true, true)
  const held = heldAnswer()
  fakeService({ 'POST *': held.answer })
  const switched = autoReadStore.toggleAutoReadFor('eva')
  // The answer is still held here: the switch is already off, but no notice claims that it's done.
  expect([autoReadStore.isAutoRead('eva'), toasts.value]).toEqual([false, []])
  held.give(answer)
  await switched
  // Even the refusal with 500 leaves the switch off; just the kind of notice differs.
  expect([autoReadStore.isAutoRead('eva'), toasts.value[0]?.kind]).toEqual([false, kind])
})

// A true or false from the service replaces the device's value. With null, a device that is on
// keeps its value and reports it once; with undefined and a device that is off there is nothing to
// tell.
test.each([
  { here: true, known: false, after: false, told: 0 },
  { here: false, known: true, after: true, told: 0 },
  { here: true, known: null, after: true, told: 1 },
  { here: false, known: undefined, after: false, told: 0 },
])('here $here, at the service $known: $after', async ({ here, known, after, told }) => {
  const id = String(known) // Each its own, since a report may still be under way when its test ends
  autoReadStore.setAutoReadFor(id, here, true)
  const calls = service(known)
  await autoReadStore.hydrateFromBackend(id)
  expect(autoReadStore.isAutoRead(id)).toBe(after)
  expect(calls).toHaveLength(told)
})

test("a late answer doesn't take back what the user has just switched", async () => {
  autoReadStore.setAutoReadFor('ann', false, true)
  service(false)
  const hydrated = autoReadStore.hydrateFromBackend('ann')
  // Comes between the question and its answer, so the service's `false` is older than this switch
  // and must not undo it.
  autoReadStore.setAutoReadFor('ann', true, true)
  await hydrated
  expect(autoReadStore.isAutoRead('ann')).toBe(true)
})

test("a report that has to be sent again doesn't overtake the next one", async () => {
  vi.useFakeTimers()
  let tries = 0
  // Only the first try fails. The requests are then true, true again, and false: the second report
  // waits until the first has got through, or the service would end up with the older value.
  const { requests } = fakeService({ '*': () => (++tries === 1 ? offline() : {}) })
  autoReadStore.setAutoReadFor('ann', true)
  autoReadStore.setAutoReadFor('ann', false)
  await vi.runAllTimersAsync()
  vi.useRealTimers()
  expect(requests.map(({ body }) => body.auto_read)).toEqual([true, true, false])
})

test('a switch that the service never heard of is not taken back by what it still believes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fakeService({ '*': offline })
  autoReadStore.setAutoReadFor('ben', true, true)
  autoReadStore.setAutoReadFor('ben', false)
  // Lets all tries run out, so the service still believes `true` when it is asked next.
  await vi.runAllTimersAsync()
  const { bodies } = fakeService({ 'GET *': { auto_read: true }, 'POST *': {} })
  await autoReadStore.hydrateFromBackend('ben')
  await vi.runAllTimersAsync()
  // The device's "off" outlasts the service's `true`, and hydrating reports it again.
  expect([autoReadStore.isAutoRead('ben'), bodies('POST *')]).toEqual([false, [{ auto_read: false }]])
})

test('a switch that the service never heard of also holds after a restart', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  fakeService({ '*': offline })
  autoReadStore.setAutoReadFor('cleo', true, true)
  autoReadStore.setAutoReadFor('cleo', false)
  await vi.runAllTimersAsync()
  // Makes the next import run the module afresh, so what the old one held in memory is gone and
  // the unreported switch has to come from storage.
  vi.resetModules()
  const { autoReadStore: restarted } = await import('./autoRead.ts')
  const { bodies } = fakeService({ 'GET *': { auto_read: true }, 'POST *': {} })
  await restarted.hydrateFromBackend('cleo')
  await vi.runAllTimersAsync()
  expect([restarted.isAutoRead('cleo'), bodies('POST *')]).toEqual([false, [{ auto_read: false }]])
})
