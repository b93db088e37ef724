/*
 * Reads each response of `sendDataLines` to its end as plain text, so that the events, their order
 * and the end mark are checked together.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { sendDataLines } from './dataLines.ts'

const requestWith = (signal?: AbortSignal) => ({ req: { raw: new Request('http://127.0.0.1/', { signal }) } })

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a stream stays alive while a model thinks, and leaves no timer behind', async () => {
  vi.useFakeTimers()
  const response = sendDataLines(requestWith(), async (send) => {
    await new Promise((resolve) => setTimeout(resolve, 40_000))
    send({ type: 'content', content: '晚\n安' })
  })
  // `produce` runs before anyone reads, and its lines queue up in the body. In 40 s the 15 s
  // interval fires twice, at 15 and 30.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(await response.text()).toBe(
    ': waiting\n\n: waiting\n\ndata: {"type":"content","content":"晚\\n安"}\n\ndata: [DONE]\n\n',
  )
  expect(vi.getTimerCount()).toBe(0)
})

test('an internal error ends the stream with an error event that reveals no details', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // A plain `Error` is neither a `ModelFailure` nor a `Refusal`, so its message must not reach the
  // client.
  const response = sendDataLines(requestWith(), () => Promise.reject(new Error('no such table')))
  expect(await response.text()).toBe(
    'data: {"type":"error","error":"服务出错了，请稍后再试"}\n\ndata: [DONE]\n\n',
  )
})

test('a closed connection aborts the work, and what it still sends goes nowhere', async () => {
  const connection = new AbortController()
  const c = requestWith(connection.signal)
  const response = sendDataLines(c, async (send, signal) => {
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
    send({ type: 'late' })
  })
  // `produce` has already run up to its listener here; one added after the abort would never fire.
  connection.abort()
  // Even the end mark is dropped, yet the body must still close, or this read would hang.
  expect(await response.text()).toBe('')
})
