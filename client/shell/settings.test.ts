/*
 * Checks that `changeSettings` loses no change: each one reads the record, alters it and writes it
 * back whole, behind the one before it. Fake services play a slow or failing network and a second
 * device. The queue is module state, so a change that was left hanging in one test would hold up
 * the next.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeService, offline, refused } from '../testing/fakeService.ts'
import { globalFetchPatch } from './requests/fetchGuard.ts'
import { changeSettings, withSwitch } from './settings.ts'

/** A service that keeps the record it is given. */
function serviceWith(stored: unknown, status = 200) {
  const service = { stored, writes: 0 }
  fakeService({
    'GET /api/settings': () => Response.json(service.stored, { status }),
    'POST /api/settings': ({ body }) => {
      // The body replaces the whole record, so a field that a change failed to carry over would be
      // missing afterwards.
      service.stored = body
      service.writes++
      return { success: true }
    },
  })
  return service
}

test('two changes at once both last, and unknown fields stay', async () => {
  // `newer` stands for a field this client doesn't know. If both changes read before either wrote,
  // the later write would undo the earlier one.
  const service = serviceWith({ font_size: 14, newer: { field: 1 } })
  await Promise.all([
    changeSettings((settings) => ({ ...settings, theme: 'dark' })),
    changeSettings((settings) => ({ ...settings, font_size: 16 })),
  ])
  expect(service.stored).toEqual({ font_size: 16, theme: 'dark', newer: { field: 1 } })
})

test('a change that another device was faster than is made again on its record', async () => {
  let stored: object = { font_size: 14 }
  let version = 1
  fakeService({
    'GET /api/settings': () => {
      const reply = Response.json(stored, { headers: { 'settings-version': String(version) } })
      // The reply is built first and still says version 1 without a theme; only then does the
      // other device write version 2. The first POST therefore carries 1 and gets 412, and the
      // second try reads the dark theme and keeps it.
      if (version === 1) stored = { font_size: 14, theme: 'dark', version: ++version }
      return reply
    },
    'POST /api/settings': ({ body, headers }) => {
      if (headers.get('settings-version') !== String(version)) return refused(412, { success: false })
      stored = body
      return { success: true }
    },
  })
  await changeSettings((settings) => ({ ...settings, font_size: 16 }))
  expect(stored).toMatchObject({ font_size: 16, theme: 'dark' })
})

test('a setting that is chosen again after a lost answer is written, though another device has changed it back', async () => {
  const stored = { theme: 'light' }
  const service = fakeService({ 'GET /api/settings': () => stored, 'POST /api/settings': offline })
  // Stubbed after `fakeService`, so that the patch wraps the fake `fetch`.
  vi.stubGlobal('fetch', globalFetchPatch(fetch))
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  for (const _try of [1, 2]) {
    const change = changeSettings((settings) => ({ ...settings, theme: 'dark' })).catch(() => {})
    // Fake time, long enough for the automatic repeats to run out, so that `change` has settled
    // before the next try.
    await vi.advanceTimersByTimeAsync(9000)
    await change
  }
  const keys = service.sent('POST /api/settings').map(({ headers }) => headers.get('Idempotency-Key'))
  // Two changes of three sends each make 6 requests. The repeats of one change share its key,
  // while the second change, being a `sets`, gets its own: 2 keys.
  expect([keys.length, new Set(keys).size]).toEqual([6, 2])
})

// Writing on top of any of these would replace the user's stored settings with little more than
// the theme.
test.each([
  { reply: { error: '请先登录' }, status: 200 },
  { reply: {}, status: 500 },
  { reply: [], status: 200 },
  { reply: null, status: 200 },
])('nothing is written after the read answered $status $reply', async ({ reply, status }) => {
  const service = serviceWith(reply, status)
  await expect(changeSettings((settings) => ({ ...settings, theme: 'dark' }))).rejects.toThrow('设置读取失败')
  expect(service.writes).toBe(0)
  serviceWith({})
  await expect(changeSettings((settings) => settings)).resolves.toEqual({}) // A failure holds nobody up
})

test('a switch that is off has no entry', () => {
  expect(withSwitch({ ann: true, bo: true }, 'ann', false)).toEqual({ bo: true })
  expect(withSwitch(undefined, 'ann', true)).toEqual({ ann: true })
})
