/*
 * Runs the page-wide fetch wrapper over fake platform functions under fake timers, checking its
 * time limit, which 401 answers end the login, and which failures are remembered as failed loads.
 * The last test stacks the retrying request function on top, so both layers' timers run on one
 * clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { failedLoads } from '../../kit/failedLoads.ts'
import { logIn } from '../testLogin.ts'
import { globalFetchPatch } from './fetchGuard.ts'
import { send } from './send.ts'

const expired = vi.fn<() => void>()
beforeEach(() => {
  vi.useFakeTimers()
  expired.mockReset()
  window.addEventListener('rerev:auth-expired', expired)
})
afterEach(() => {
  // Must come before the real timers return: a login that ended leaves a 1.5 s timer, and until it
  // fires further expiries in this module are swallowed.
  vi.runAllTimers()
  vi.useRealTimers()
  failedLoads.clear()
  window.removeEventListener('rerev:auth-expired', expired)
})

/**
 * Never answers. It settles only when its signal aborts, and without a signal it would hang
 * forever.
 */
const silent = (_input: unknown, init?: RequestInit) =>
  new Promise<Response>((_resolve, reject) => {
    init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))
  })

test('without a signal of its own a request ends after 25 s, with one it waits', async () => {
  const ended: string[] = []
  const own = new AbortController()
  const send = globalFetchPatch(silent)
  send('/api/skills').catch(() => ended.push('guarded'))
  send('/api/skills', { signal: own.signal }).catch(() => ended.push('own'))
  await vi.advanceTimersByTimeAsync(24_999)
  expect(ended).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(ended).toEqual(['guarded'])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(ended).toEqual(['guarded'])
  own.abort()
  await vi.advanceTimersByTimeAsync(0)
  expect(ended).toEqual(['guarded', 'own'])
})

// The profile row ends the login, the marker header leaves the 401 to the sender, and an account
// endpoint's 401 says nothing about the stored login.
test.each([
  { url: '/api/user/profile', headers: undefined, ends: true },
  { url: '/api/user/profile', headers: { 'X-Rerev-Auth-Handled': '1' }, ends: false },
  { url: '/api/server/login', headers: undefined, ends: false },
])('a 401 from $url with $headers: the login ends: $ends', async ({ url, headers, ends }) => {
  // Without a stored token no 401 could end anything, and the first row would fail.
  logIn()
  const response = await globalFetchPatch(async () => new Response('', { status: 401 }))(url, { headers })
  expect(response.status).toBe(401)
  expect(expired).toHaveBeenCalledTimes(ends ? 1 : 0)
})

test('a read that runs out of time counts as not loaded, one that its screen withdrew does not', async () => {
  vi.stubGlobal('fetch', globalFetchPatch(silent))
  const leaving = new AbortController()
  send(['GET', '/api/moments/feed'], { signal: leaving.signal }).catch(() => {})
  send(['GET', '/api/skills']).catch(() => {})
  leaving.abort()
  // Three attempts of 15 s with pauses of 1 s and 2 s between them: 15 + 1 + 15 + 2 + 15 = 48.
  await vi.advanceTimersByTimeAsync(48_000)
  expect([...failedLoads]).toEqual(['/api/skills'])
})
