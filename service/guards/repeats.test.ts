/*
 * Sends writes through answerRepeats on a small app and tells from a counter whether the handler
 * ran again or an earlier answer was repeated. Each test gets its own service and counter. A
 * restart swaps in a new app on that same service, so what the middleware holds in memory is gone,
 * while the store and the count stay.
 */
import { type Context, Hono } from 'hono'
import { expect, test, vi } from 'vitest'
import { testService } from '../testService.ts'
import type { AuthEnv } from './authentication.ts'
import { answerRepeats } from './repeats.ts'

/** A path that counts how often it really works; `account` stands for who asks. */
function counter(answer: (count: number, c: Context) => Response | Promise<Response>) {
  const { service } = testService()
  const start = () => {
    const app = new Hono<AuthEnv>()
    app.use('*', async (c, next) => {
      c.set('account', Number(c.req.header('account')))
      await next()
    })
    // Has to come after the account is set, which becomes part of the id that an answer is kept
    // under.
    app.use('*', answerRepeats(service))
    app.post('*', (c) => answer(++state.count, c))
    return app
  }
  const state = { count: 0 }
  let app = start()
  const post = async (key: string, path = '/pay', account = 1, body?: RequestInit['body']) => {
    const headers = { 'idempotency-key': key, account: String(account) }
    // Node refuses a stream as the body of a request unless `duplex` is 'half'.
    const response = await app.request(path, { method: 'POST', headers, body, duplex: 'half' } as RequestInit)
    return `${response.status} ${await response.text()}`
  }
  return { post, state, restart: () => (app = start()) }
}

test('a repeated write is carried out once, also after a restart', async () => {
  const { post, state, restart } = counter((count) => Response.json({ count }, { status: 201 }))
  expect(await post('a')).toBe('201 {"count":1}')
  await vi.waitFor(async () => {
    restart()
    expect(await post('a')).toBe('201 {"count":1}')
  })
  // Key, path and account all go into the hashed id, so changing any one of them runs the handler
  // again: counts 2, 3 and 4.
  expect(await post('b')).toBe('201 {"count":2}')
  expect(await post('a', '/other')).toBe('201 {"count":3}')
  expect(await post('a', '/pay', 2)).toBe('201 {"count":4}')
  expect(state.count).toBe(4)
})

test('a repeat that comes while the first still runs waits for its answer', async () => {
  let finish = () => {}
  const work = new Promise<void>((resolve) => (finish = resolve))
  const { post, state } = counter(async (count) => {
    await work
    return new Response(`streamed ${count}`)
  })
  const replies = [post('a'), post('a'), post('a')]
  finish()
  expect(await Promise.all(replies)).toEqual(Array(3).fill('200 streamed 1'))
  expect(state.count).toBe(1)
})

test.each([400, 401, 429, 500])('after a %i the same key may try again', async (status) => {
  const { post } = counter((count) => new Response(null, { status: count === 1 ? status : 200 }))
  expect(await post('a')).toBe(`${status} `)
  await vi.waitFor(async () => expect(await post('a')).toBe('200 '))
})

test('tokens are repeated for a moment and never written down', async () => {
  const headers = { 'cache-control': 'no-store' }
  const { post, restart } = counter((count) => new Response(`token ${count}`, { headers }))
  expect(await post('a')).toBe('200 token 1')
  expect(await post('a')).toBe('200 token 1')
  restart()
  expect(await post('a')).toBe('200 token 2')
})

// A bare error is a refusal because neither `success` nor `ok` is true and `status` isn't 'ok';
// the stream is left out for its content type alone.
test.each([
  ['success: false', () => Response.json({ success: false })],
  ['ok: false', () => Response.json({ ok: false })],
  ['a bare error', () => Response.json({ error: '积分不足' })],
  ['a stream', () => new Response('data: [DONE]\n', { headers: { 'content-type': 'text/event-stream' } })],
])('%s with status 200 is not kept', async (_, answer) => {
  const { post, state } = counter(answer)
  await post('a')
  await post('a')
  expect(state.count).toBe(2)
})

test('the key alone names the write: a body that was put together anew is the same one', async () => {
  const { post } = counter(async (count, c) => new Response(`${count} ${await c.req.text()}`))
  expect(await post('a', '/pay', 1, '{"history":["早"]}')).toBe('200 1 {"history":["早"]}')
  // With an account set, the body isn't hashed into the id, so the longer history never reaches
  // the handler.
  expect(await post('a', '/pay', 1, '{"history":["早","在"]}')).toBe('200 1 {"history":["早"]}')
})

test("half a body on an open connection doesn't hold up the repeat", async () => {
  const { post, state } = counter((count) => Response.json({ count }))
  let cut = () => {}
  const half = new ReadableStream({
    start(controller) {
      controller.enqueue(Buffer.from('{"a"'))
      cut = () => controller.error(new Error('reset'))
    },
  })
  const first = post('a', '/pay', 1, half)
  // The first request is still reading its body and hasn't claimed the id, so this one doesn't
  // wait for it.
  expect(await post('a', '/pay', 1, '{"a":1}')).toBe('200 {"count":1}')
  cut()
  // The broken stream makes readBytes give undefined, and the 400 is sent before the handler is
  // reached, which keeps the count at 1.
  expect(await first).toMatch(/^400/)
  expect(state.count).toBe(1)
})
