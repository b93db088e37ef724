/*
 * Checks how a request fares in `authFetch`: repeated attempts, toasts, the caller's abort, the
 * renewal of an expired token and the end of a login. `answer` puts a scripted queue in place of
 * `fetch`, fake timers let pauses and timeouts pass at once, and `told` and `expired` record which
 * toasts appear and whether the login was ended. Both records are shared by the tests, so they are
 * emptied before each one, and pending timers are run out after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { watch } from 'vue'
import { toasts } from '../notices/notices.ts'
import { logIn, tokenWith } from '../testLogin.ts'
import { authFetch } from './authFetch.ts'
import { authHeaders, readAuthToken } from './loginTokens.ts'
import { raw } from './requestTable.ts'
import { ask } from './send.ts'

const told: string[] = []
// Runs synchronously, because two toasts within one tick would otherwise arrive as a single change
// and only the later one would be recorded.
watch(
  toasts,
  (now, before) => {
    const newest = now.at(-1)
    // A change can also be a toast going away. The last one left is then no newer than the last
    // one before, so it isn't recorded a second time.
    if (newest && newest.id > (before.at(-1)?.id ?? 0)) told.push(newest.text)
  },
  { flush: 'sync' },
)
const expired = vi.fn<() => void>()

beforeEach(() => {
  vi.useFakeTimers()
  told.length = 0
  expired.mockReset()
  window.addEventListener('rerev:auth-expired', expired)
})
afterEach(() => {
  vi.runAllTimers() // Also ends the pause between two expiries
  vi.useRealTimers()
  window.removeEventListener('rerev:auth-expired', expired)
})

type Answer = Response | Error | 'never'

/** Answers one request after another; a request that is never answered ends with its signal. */
function answer(...answers: Answer[]) {
  // Each request takes the next answer from the queue. Once the queue is empty, a request behaves
  // as with 'never' and ends only through its signal.
  const send = vi.fn<(url: string, init: RequestInit) => Promise<Response>>((_url, init) => {
    const next = answers.shift()
    if (next instanceof Response) return Promise.resolve(next)
    if (next instanceof Error) return Promise.reject(next)
    return new Promise<Response>((_resolve, reject) => {
      const end = () => reject(init.signal?.reason)
      // A signal that was aborted earlier fires no further event, so waiting for one alone would
      // leave the request hanging.
      if (init.signal?.aborted) end()
      init.signal?.addEventListener('abort', end)
    })
  })
  vi.stubGlobal('fetch', send)
  return send
}

const status = (code: number, text = '{}') => new Response(text, { status: code })
const offline = () => new TypeError('Failed to fetch')
/**
 * Reads the headers as the plain object that `fetch` was given, so a name has to be spelled
 * exactly as it was sent.
 */
const headersOf = (send: ReturnType<typeof answer>, call: number) =>
  (send.mock.calls[call]?.[1].headers ?? {}) as Record<string, string>

// `sent` counts the first attempt too: two network failures and a 200 make three requests, with
// one toast before each of the two repeats. When the service stays busy, the third 429 is handed
// to the caller without another toast.
test.each([
  {
    what: 'two network failures and an answer',
    answers: [offline(), offline(), status(200)],
    options: {},
    sent: 3,
    says: ['网络异常，正在重试...', '网络异常，正在重试...'],
    result: 200,
  },
  { what: 'a failed service', answers: [status(500)], options: {}, sent: 1, says: [], result: 500 },
  {
    what: 'an upload too large',
    answers: [status(413)],
    options: {},
    sent: 1,
    says: ['文件过大，最大 20MB'],
    result: 413,
  },
  {
    what: 'busy, without a wish to wait',
    answers: [status(429)],
    options: {},
    sent: 1,
    says: [],
    result: 429,
  },
  {
    what: 'busy all the time',
    answers: [status(429), status(429), status(429)],
    options: { retry429: true },
    sent: 3,
    says: ['网络繁忙，正在重试...', '网络繁忙，正在重试...'],
    result: 429,
  },
  {
    what: 'no answer in time',
    answers: ['never' as const],
    options: { retries: 0 },
    sent: 1,
    says: ['请求超时，请检查网络'],
    result: 'AbortError',
  },
  {
    what: 'no answer for somebody who wants no toasts',
    answers: [offline()],
    options: { retries: 0, silent: true },
    sent: 1,
    says: [],
    result: 'TypeError',
  },
])('$what', async ({ answers, options, sent, says, result }) => {
  const send = answer(...answers)
  // Either ending becomes a plain value, the status or the name of the error, so one column of the
  // table can hold both. The handlers are attached before the timers run, or a rejection in the
  // meantime would count as unhandled.
  const outcome = authFetch('/api/skills', {}, options).then(
    (reply) => reply.status,
    (failure: Error) => failure.name,
  )
  await vi.runAllTimersAsync()
  expect(await outcome).toBe(result)
  expect(send).toHaveBeenCalledTimes(sent)
  expect(told).toEqual(says)
})

test('all attempts of one write carry one key, the next write another', async () => {
  const send = answer(offline(), status(200), status(200))
  const sendHello = raw(() => ['makes', 'POST', '/api/chat/ann/send', { message: '嗨' }])
  const first = sendHello()
  await vi.runAllTimersAsync()
  await first
  await sendHello()
  // Calls 0 and 1 are the attempts of the first write, call 2 is the second write. Its address and
  // body are the same, so the key can't be made from them alone.
  const keys = [0, 1, 2].map((call) => headersOf(send, call)['Idempotency-Key'])
  expect(keys[0]).toBeTruthy()
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})

test.each(['during the request', 'during the pause before the next attempt'])(
  "the caller's own abort %s ends it at once, without a toast",
  async (when) => {
    const send = answer(when === 'during the request' ? 'never' : offline())
    const controller = new AbortController()
    const outcome = authFetch('/api/skills', { signal: controller.signal }).catch(
      (failure: Error) => failure.name,
    )
    // After 100 ms the request is still open or the first pause is still running. The network
    // failure has had its toast by then, so the list is emptied to hold only what the abort
    // brings.
    await vi.advanceTimersByTimeAsync(100)
    told.length = 0
    controller.abort()
    // Advancing by nothing settles the promises without letting the pause run out, so the ending
    // can only come from the abort.
    await vi.advanceTimersByTimeAsync(0)
    expect(await outcome).toBe('AbortError')
    expect(send).toHaveBeenCalledTimes(1)
    expect(told).toEqual([])
  },
)

test('an expired token is renewed once and the request sent again', async () => {
  logIn()
  const fresh = tokenWith({ user_id: 7, exp: 9_999_999_999 })
  const renewed = Response.json({ success: true, token: fresh })
  // The text of the first 401 says that the token ran out, which leads to the refresh. The third
  // answer is for the repeated request.
  const send = answer(status(401, '{"error":"Token has expired"}'), renewed, status(200, '{"credits":5}'))
  expect(await ask(['GET', '/api/user/credits', undefined, authHeaders()])).toEqual({ credits: 5 })
  expect(send.mock.calls.map(([url]) => url)).toEqual([
    '/api/user/credits',
    '/api/server/refresh',
    '/api/user/credits',
  ])
  // The caller built its headers before the renewal, so the old token in them has to be replaced
  // for the repeat.
  expect(headersOf(send, 2).Authorization).toBe(`Bearer ${fresh}`)
  expect(readAuthToken()).toBe(fresh)
  expect(expired).not.toHaveBeenCalled()
})

test("a renewed token of somebody else isn't taken, and the login ends", async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  logIn()
  const other = Response.json({ success: true, token: tokenWith({ user_id: 8 }) })
  answer(status(401, 'token has expired'), other)
  // The caller still gets the refused answer itself; the failed renewal doesn't turn it into an
  // exception.
  expect((await authFetch('/api/user/credits')).status).toBe(401)
  expect(expired).toHaveBeenCalledOnce()
  expect(readAuthToken()).toBe('')
})

test('ten refused requests end the login once', async () => {
  logIn()
  answer(...Array.from({ length: 10 }, () => status(401)))
  // All ten are started together, so none of them waits to see how another one ended.
  await Promise.all(Array.from({ length: 10 }, () => authFetch('/api/user/profile')))
  expect(expired).toHaveBeenCalledOnce()
})

test.each([
  { what: 'a wrong password', url: '/api/server/login' },
  { what: 'a picture host', url: 'https://pictures.example/a.png' },
  {
    what: 'a request from before a newer login',
    url: '/api/user/profile',
    // Runs while the request is under way. The 401 then concerns the token the request left with,
    // and the newer login must outlast it.
    meanwhile: () => logIn('another'),
  },
  { what: 'a visitor', url: '/api/user/profile', isVisitor: true },
])("a 401 of $what doesn't end the login", async ({ url, meanwhile, isVisitor }) => {
  if (!isVisitor) logIn()
  const send = answer()
  // Replaces the queue, so that each request gets a fresh 401, however many are sent.
  send.mockImplementation(async () => {
    meanwhile?.()
    return status(401)
  })
  await authFetch(url)
  expect(expired).not.toHaveBeenCalled()
})

test('the cloud service gets the login token, a host whose name begins alike does not', async () => {
  const tag = document.head.appendChild(document.createElement('meta'))
  tag.name = 'cloud-service-base'
  tag.content = 'https://cloud.example/v1'
  // The base address is read when the modules load, and they were loaded at the top without the
  // tag. They have to be loaded again while the tag is in the page; afterwards it can go.
  vi.resetModules()
  const { withCloudAuth } = await import('./authFetch.ts')
  tag.remove()
  const token = logIn()
  const own = { headers: { authorization: 'own' } }
  expect(withCloudAuth('https://cloud.example/v1/api/feedback').headers).toEqual({
    Authorization: `Bearer ${token}`,
  })
  // A caller's own authorization wins, even in lower case, and the very same object comes back.
  expect(withCloudAuth('https://cloud.example/v1/api/feedback', own)).toBe(own)
  // `/v10` starts with the whole base but isn't below it, so comparing beginnings is enough only
  // if a slash has to follow the base.
  for (const url of ['https://cloud.example.evil.cn/v1/', 'https://cloud.example/v10', '/api/skills', '//x'])
    expect(withCloudAuth(url).headers).toBeUndefined()
})
