/*
 * Checks what the service turns away before a route does its work: requests from foreign pages,
 * bodies that are too large, too deep or broken, and uploads without a login. Most tests call the
 * app through `ask`. The last two start a real server on a free port, because they are about when
 * an answer arrives and what becomes of the connection, which only a socket can show.
 */
import { once } from 'node:events'
import { Agent, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { expect, onTestFinished, test } from 'vitest'
import { createApp } from '../app.ts'
import { testService } from '../testService.ts'

// `Origin` must match the host including its port, and `Sec-Fetch-Site` must not name another
// site. A request with neither passes, as from the phone application. The last row needs the check
// of `Host`: to the browser, a foreign name that leads to this machine is the same origin.
test.each([
  ['the page itself', { host: '127.0.0.1:8080', origin: 'http://127.0.0.1:8080' }, 200],
  ['a download in a new window', { host: 'localhost:8080', 'sec-fetch-site': 'same-origin' }, 200],
  ['the address typed by hand', { host: '[::1]:8080', 'sec-fetch-site': 'none' }, 200],
  ['the phone application', { host: '192.168.1.5:8080' }, 200],
  ['another site', { host: '127.0.0.1:8080', origin: 'https://evil.example' }, 403],
  ['another program on this machine', { host: '127.0.0.1:8080', origin: 'http://127.0.0.1:3000' }, 403],
  ['a picture on a page of another port', { host: '127.0.0.1:8080', 'sec-fetch-site': 'same-site' }, 403],
  ['a page without an origin', { host: '127.0.0.1:8080', origin: 'null' }, 403],
  ['a picture on another site', { host: '127.0.0.1:8080', 'sec-fetch-site': 'cross-site' }, 403],
  ['a name that points here', { host: 'evil.example:8080', 'sec-fetch-site': 'same-origin' }, 403],
])('%s: %o', async (_who, headers, status) => {
  const { ask } = testService()
  for (const path of ['/api/version', '/outside/cloud/api/activities/announce-latest']) {
    const response = await ask(path, { headers })
    expect(response.status).toBe(status)
    // Without this header a browser keeps the answer from scripts of other origins, so even
    // allowed requests must not get it.
    expect(response.headers.get('access-control-allow-origin')).toBeNull()
  }
})

// The origin is compared with PUBLIC_URL, not with `Host`: the second row passes although the two
// differ, and the fifth is refused although they agree.
test.each([
  ['the proxy passes the name on', { host: 'vu.example:8443', origin: 'https://vu.example:8443' }, 200],
  ['the proxy puts its own name', { host: '127.0.0.1:8080', origin: 'https://vu.example:8443' }, 200],
  ['another site through the proxy', { host: 'vu.example:8443', origin: 'https://evil.example' }, 403],
  ['another port of that name', { host: 'vu.example:8443', origin: 'https://vu.example:3000' }, 403],
  ['another name', { host: 'evil.example', origin: 'https://evil.example' }, 403],
  ['no name', { host: '' }, 403],
])('under a public address: %s', async (_what, headers, status) => {
  const { ask } = testService({ PUBLIC_URL: 'https://vu.example:8443/' })
  expect((await ask('/api/version', { headers })).status).toBe(status)
})

test('a body over 20 MB is refused, also when its size is not told', async () => {
  const { ask, logIn } = testService()
  const { headers } = logIn()
  const megabyte = new Uint8Array(1024 * 1024)
  // A stream has no known length, so the limit can only take effect while reading. 21 MiB are
  // about 22 million bytes.
  const body = new ReadableStream({
    start(controller) {
      for (let sent = 0; sent < 21; sent++) controller.enqueue(megabyte)
      controller.close()
    },
  })
  // `fetch` demands `duplex: 'half'` for a streamed body; the cast is there because the type may
  // not know it.
  const response = await ask('/api/settings', {
    method: 'POST',
    headers,
    body,
    duplex: 'half',
  } as RequestInit)
  expect(response.status).toBe(413)
  expect(await response.json()).toMatchObject({ success: false, error: '文件过大，最大 20MB' })
})

test('unknown paths and broken bodies are answered with JSON', async () => {
  const { ask, logIn } = testService()
  const { headers } = logIn()
  expect(await (await ask('/api/nothing/here')).json()).toMatchObject({ success: false })
  const broken = await ask('/api/server/login', { method: 'POST', headers, body: '{' })
  expect(broken.status).toBe(400)
  expect(await broken.json()).toMatchObject({ success: false })
})

test('what is nested too deep to be written down again is refused like any wrong body', async () => {
  const { browser, logIn } = testService()
  const ask = browser(logIn())
  const body = `{"a":${'['.repeat(20_000)}${']'.repeat(20_000)}}`
  expect(await ask('/api/settings', {}, { body })).toMatchObject({ status: 400 })
  // Still the first launch: nothing of the refused body was stored.
  expect(await ask('/api/settings')).toMatchObject({ status: 200, first_launch: true })
})

// Size isn't the only limit: two million small items make about 4 MB and are refused, while one
// text of 5 MB passes on the same path. Brackets and quotes within a text must not count as
// structure, not even after a text that ends in an escaped backslash.
test.each([
  [
    'a long text where no picture belongs',
    '/api/server/login',
    JSON.stringify({ username: 'a'.repeat(300_000) }),
    413,
  ],
  ['20 MB of brackets', '/api/agent/profile/save', '['.repeat(20_000_000), 400],
  ['millions of wrong items', '/api/settings', `{"models":[${'1,'.repeat(2_000_000)}1]}`, 413],
  ['a picture as text', '/api/settings', JSON.stringify({ wallpaper: 'a'.repeat(5_000_000) }), 200],
  [
    'a record that every later request would read',
    '/api/settings',
    JSON.stringify({ a: 'a'.repeat(7e6) }),
    413,
  ],
  [
    'brackets and quotes inside a text',
    '/api/settings',
    JSON.stringify({ a: '\\', b: '"[{'.repeat(999) }),
    200,
  ],
])('JSON limits: %s', async (_what, path, body, status) => {
  const { ask, logIn } = testService()
  expect((await ask(path, { method: 'POST', headers: logIn().headers, body })).status).toBe(status)
})

test('a form of thousands of parts is refused before it is parsed', async () => {
  const { ask, logIn } = testService()
  const body = new FormData()
  // Small in bytes, so it is the number of parts that gets the form refused.
  for (let part = 0; part < 2000; part++) body.append('slug', 'a')
  expect((await ask('/api/import/upload', { method: 'POST', headers: logIn().headers, body })).status).toBe(
    413,
  )
})

test('nothing of a large body is awaited from somebody who is not logged in', async () => {
  const server = serve({ fetch: createApp(testService().service).fetch, hostname: '127.0.0.1', port: 0 })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  // Announces 20 MB, of which a single byte is sent. A server that waited for the rest would never
  // answer, and the test would time out.
  const headers = { 'idempotency-key': 'a', 'content-length': 20_000_000 }
  const upload = request({ host: '127.0.0.1', port, path: '/api/user/import', method: 'POST', headers })
  onTestFinished(() => {
    // Breaking off an unfinished upload can raise an error, which would fail the run if nobody
    // listened.
    upload.on('error', () => {}).destroy()
    server.close()
  })
  upload.write('a')
  const [response] = await once(upload, 'response')
  expect(response.statusCode).toBe(401)
})

test.each([
  ['a route that takes no body', '/api/server/logout', 200_000, 200],
  ['a request without a login', '/api/settings', 3_000_000, 401],
  ['a body over the small limit', '/api/server/login', 3_000_000, 413],
])('the connection outlives an unread body: %s', async (_what, path, size, status) => {
  const server = serve({ fetch: createApp(testService().service).fetch, hostname: '127.0.0.1', port: 0 })
  // With a single kept socket, the second request follows the first on the same connection while
  // that stays open, so leftovers of an unread body would get in its way.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  onTestFinished(() => {
    agent.destroy()
    server.close()
  })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const post = (path: string, body: string) =>
    new Promise((resolve, reject) => {
      // The two bodies differ in length and so in key; the second request can't be taken for a
      // repetition of the first.
      const headers = { 'idempotency-key': String(body.length) }
      // The response has to be drained, or `end` never comes and the socket isn't released for the
      // next request.
      request({ host: '127.0.0.1', port, path, method: 'POST', agent, headers }, (response) =>
        response.resume().on('end', () => resolve(response.statusCode)),
      )
        .on('error', reject)
        .end(body)
    })
  expect(await post(path, 'a'.repeat(size))).toBe(status)
  expect(await post('/api/server/logout', '{}')).toBe(200)
})
