// The rows that a typed client is built from: each turns a description of a request into a method.
import { recordOf } from '../../../contract/fields.ts'
import { newKey } from '../../kit/ids.ts'
import { authFetch, type FetchOptions, type RequestOptions, requestJson } from './authFetch.ts'
import { isRefusal, Refusal } from './replies.ts'

type RequestSpec = [method: string, path: string, body?: object, headers?: Record<string, string>]

/** Builds a path with every interpolated value encoded as one segment. */
export function at(texts: TemplateStringsArray, ...parts: (string | number)[]) {
  return String.raw({ raw: texts }, ...parts.map(encodeURIComponent))
}

/** "?a=1&b=2" of the values that are given; empty when none is. */
export function queryOf(values: Record<string, string | number | boolean | null | undefined>) {
  const given = Object.entries(values).filter(([, value]) => (value ?? '') !== '')
  return given.length > 0 ? `?${new URLSearchParams(given.map(([key, value]) => [key, String(value)]))}` : ''
}

export function formOf(name: string, file: Blob, fileName?: string) {
  const form = new FormData()
  if (fileName) form.append(name, file, fileName)
  else form.append(name, file)
  return form
}

/**
 * The headers of a write that sets, clears, stops or copies something. Others may have changed it since an answer was
 * lost, so the next tap must do it again and not just get the answer of the first one.
 */
export const carriedOutAnew = () => ({ 'Idempotency-Key': newKey('w-') })

function initOf([method, , body, headers = {}]: RequestSpec): RequestOptions {
  if (!body) return { method, headers }
  if (body instanceof FormData) return { method, headers, body }
  return { method, headers: { 'Content-Type': 'application/json', ...headers }, body: JSON.stringify(body) }
}

/** Answers the parsed reply whatever its status, and never toasts: see `judgeReply`. */
export const json =
  <Args extends unknown[]>(ask: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  <T = unknown>(...args: Args) => {
    const request = ask(...args)
    return requestJson<T>(request[1], initOf(request), options)
  }

/**
 * Answers what `read` makes of the reply. Rejects with a `Refusal` when the service said no, by its status or in the
 * reply, so that the caller has one path for every failure.
 */
export const checked =
  <Args extends unknown[], Reply>(
    read: (reply: unknown) => Reply,
    ask: (...args: Args) => RequestSpec,
    options?: FetchOptions,
  ) =>
  async (...args: Args): Promise<Reply> => {
    const request = ask(...args)
    const response = await authFetch(request[1], initOf(request), { ...options, silent: true })
    const reply: unknown = response.ok ? await response.json() : await response.json().catch(() => undefined)
    if (!response.ok || isRefusal(reply)) throw new Refusal(reply, response.status)
    return read(reply)
  }

/** Answers the response itself and never toasts: for streams, and where the status matters. */
export const raw =
  <Args extends unknown[]>(ask: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  (...args: Args) => {
    const request = ask(...args)
    return authFetch(request[1], initOf(request), { silent: true, ...options })
  }

/** Returns the reply as a blob. A refusal is a blob too: only one whose type begins with "audio" is audio. */
export const audio =
  <Args extends unknown[]>(ask: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  async (...args: Args) => {
    const request = ask(...args)
    const response = await authFetch(request[1], initOf(request), options)
    return response.blob()
  }

/**
 * One request without repeats or words for the user: for pages that ask again by themselves, and for writes that tell
 * their own failure. A signal of the caller's own replaces the usual time limit.
 */
export const sendOnce = (request: RequestSpec, signal?: AbortSignal) =>
  fetch(request[1], { ...initOf(request), signal })

/** The reply's fields, whatever its status. Rejects without an answer or with one that isn't JSON. */
export const askOnce = async (...request: RequestSpec) => recordOf(await (await sendOnce(request)).json())

/** Sent once, without repeats. A `timeout` replaces the usual time limit. */
export const once =
  <Args extends unknown[]>(
    ask: (...args: Args) => RequestSpec,
    { timeout }: Pick<FetchOptions, 'timeout'> = {},
  ) =>
  async <T = unknown>(...args: Args): Promise<T> => {
    const response = await sendOnce(ask(...args), timeout ? AbortSignal.timeout(timeout) : undefined)
    return response.json()
  }

/** For calls that wait for a model or upload a file. */
export const slow: FetchOptions = { timeout: 120_000 }
