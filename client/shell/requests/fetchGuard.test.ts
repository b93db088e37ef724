import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { failedLoads } from '../../kit/failedLoads.ts'
import { logIn } from '../testLogin.ts'
import { requestJson } from './authFetch.ts'
import { globalFetchPatch } from './fetchGuard.ts'

const expired = vi.fn<() => void>()
beforeEach(() => {
  vi.useFakeTimers()
  expired.mockReset()
  window.addEventListener('rerev:auth-expired', expired)
})
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
  failedLoads.clear()
  window.removeEventListener('rerev:auth-expired', expired)
})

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
  await vi.advanceTimersByTimeAsync(60_000)
  expect(ended).toEqual(['guarded'])
  own.abort()
  await vi.advanceTimersByTimeAsync(0)
  expect(ended).toEqual(['guarded', 'own'])
})

test.each([
  { url: '/api/user/profile', headers: undefined, ends: true },
  { url: '/api/user/profile', headers: { 'X-Rerev-Auth-Handled': '1' }, ends: false },
  { url: '/api/server/login', headers: undefined, ends: false },
])('a 401 from $url with $headers: the login ends: $ends', async ({ url, headers, ends }) => {
  logIn()
  const response = await globalFetchPatch(async () => new Response('', { status: 401 }))(url, { headers })
  expect(response.status).toBe(401)
  expect(expired).toHaveBeenCalledTimes(ends ? 1 : 0)
})

test('a second tap after a lost answer repeats the same write; after an answer it is a new one', async () => {
  const keys: (string | null)[] = []
  const outcomes = [false, true, true]
  const send = globalFetchPatch(async (_input, init) => {
    keys.push(new Headers(init?.headers).get('Idempotency-Key'))
    if (!outcomes.shift()) throw new TypeError('Failed to fetch')
    return new Response('{}')
  })
  const pay = () => send('/api/shop/buy', { method: 'POST', body: '{"item":3}' })
  await expect(pay()).rejects.toThrow('Failed to fetch')
  await pay()
  await pay()
  expect(keys[0]).toBeTruthy()
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})

test('on, off and on again are three separate writes, even if the first got no answer', async () => {
  const keys: (string | null)[] = []
  const send = globalFetchPatch(async (_input, init) => {
    keys.push(new Headers(init?.headers).get('Idempotency-Key'))
    if (keys.length === 1) throw new TypeError('Failed to fetch')
    return new Response('{}')
  })
  const set = (auto_read: boolean) =>
    send('/api/chat/ann/auto-read', { method: 'POST', body: JSON.stringify({ auto_read }) })
  await expect(set(true)).rejects.toThrow('Failed to fetch')
  await set(false)
  await set(true)
  expect(new Set(keys).size).toBe(3)
})

test('a read that runs out of time counts as not loaded, one that its screen withdrew does not', async () => {
  vi.stubGlobal('fetch', globalFetchPatch(silent))
  const leaving = new AbortController()
  requestJson('/api/moments/feed', { signal: leaving.signal }).catch(() => {})
  requestJson('/api/skills').catch(() => {})
  leaving.abort()
  await vi.advanceTimersByTimeAsync(48_000)
  expect([...failedLoads]).toEqual(['/api/skills'])
})
