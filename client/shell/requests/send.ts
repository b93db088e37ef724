import { recordOf } from '../../../contract/fields.ts'
import { authFetch, type FetchOptions, type RequestOptions, type WriteMethod } from './authFetch.ts'
import { type Effect, noteAnswer, writeKey } from './writeKeys.ts'

type Headers = Record<string, string>
type Read = [method: 'GET' | 'HEAD', path: string, body?: undefined, headers?: Headers]
/** A write says first what it does: `['sets', 'PUT', '/api/settings', settings]`. */
type Write = [effect: Effect, method: WriteMethod, path: string, body?: object, headers?: Headers]
export type RequestSpec = Read | Write

export const isRead = (request: RequestSpec): request is Read => request[0] === 'GET' || request[0] === 'HEAD'

/** `send` puts the request on its way. */
function deliver(
  request: RequestSpec,
  send: (path: string, init: RequestOptions) => Promise<Response>,
): Promise<Response> {
  if (isRead(request)) {
    const [method, path, , headers] = request
    return send(path, { method, headers })
  }
  const [effect, method, path, content, more] = request
  const isForm = content instanceof FormData
  const body = isForm ? content : content && JSON.stringify(content)
  const key = writeKey(effect, path, { method, body })
  const headers = {
    'Idempotency-Key': key,
    ...(content && !isForm && { 'Content-Type': 'application/json' }),
    ...more,
  }
  return noteAnswer(path, { method, body }, key, send(path, { method, headers, body }))
}

/** The parsed answer, whatever its status. With it a purchase is over, and the next equal one is another. */
export async function answerOf(request: RequestSpec, response: Response): Promise<unknown> {
  const reply: unknown = await response.json()
  const [effect] = request
  if (typeof effect === 'object') effect.answered()
  return reply
}

/**
 * Answers the response itself and never toasts: for streams, and where the status matters. Whoever buys something this way
 * closes the purchase with `openRequests` when its result is in place.
 */
export function send(
  request: RequestSpec,
  { signal, ...options }: FetchOptions & { signal?: AbortSignal } = {},
) {
  return deliver(request, (path, init) => authFetch(path, { ...init, signal }, { silent: true, ...options }))
}

/**
 * One request without repeats or words for the user: for pages that ask again by themselves, and for writes that tell
 * their own failure. A signal of the caller's own replaces the usual time limit.
 */
export const sendOnce = (request: RequestSpec, signal?: AbortSignal) =>
  deliver(request, (path, init) => fetch(path, { ...init, signal }))

/** Answers the parsed reply whatever its status: see `judgeReply`. `T` is not checked. */
export const ask = async <T = unknown>(request: RequestSpec, options?: FetchOptions) =>
  (await answerOf(request, await send(request, options))) as T

/** The fields of the one answer to `sendOnce`, whatever its status. Rejects without an answer or with one that isn't JSON. */
export const askOnce = async (...request: RequestSpec) =>
  recordOf(await answerOf(request, await sendOnce(request)))
