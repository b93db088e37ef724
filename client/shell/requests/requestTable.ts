// The rows that a typed client is built from: each turns a description of a request into a method.
import type { FetchOptions } from './authFetch.ts'
import { isRefusal, Refusal } from './replies.ts'
import { answerOf, ask, isRead, type RequestSpec, send, sendOnce } from './send.ts'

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

/** The same request with further headers. */
export function withHeaders(request: RequestSpec, more: Record<string, string>): RequestSpec {
  if (isRead(request)) {
    const [method, path, , headers] = request
    return [method, path, undefined, { ...headers, ...more }]
  }
  const [effect, method, path, body, headers] = request
  return [effect, method, path, body, { ...headers, ...more }]
}

/** A row of `send`. */
export const raw =
  <Args extends unknown[]>(row: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  (...args: Args) =>
    send(row(...args), options)

/** A row of `ask`, which never toasts. */
export const json =
  <Args extends unknown[]>(row: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  <T = unknown>(...args: Args) =>
    ask<T>(row(...args), { ...options, silent: true })

/**
 * Answers what `read` makes of the reply. Rejects with a `Refusal` when the service said no, by its status or in the
 * reply, so that the caller has one path for every failure.
 */
export const checked =
  <Args extends unknown[], Reply>(
    read: (reply: unknown) => Reply,
    row: (...args: Args) => RequestSpec,
    options?: FetchOptions,
  ) =>
  async (...args: Args): Promise<Reply> => {
    const request = row(...args)
    const response = await send(request, { ...options, silent: true })
    const answer = answerOf(request, response)
    const reply = await (response.ok ? answer : answer.catch(() => undefined))
    if (!response.ok || isRefusal(reply)) throw new Refusal(reply, response.status)
    return read(reply)
  }

/** Returns the reply as a blob. A refusal is a blob too: only one whose type begins with "audio" is audio. */
export const audio =
  <Args extends unknown[]>(row: (...args: Args) => RequestSpec, options?: FetchOptions) =>
  async (...args: Args) => {
    const response = await send(row(...args), { silent: false, ...options })
    return response.blob()
  }

/** Sent once, without repeats. A `timeout` replaces the usual time limit. */
export const once =
  <Args extends unknown[]>(
    row: (...args: Args) => RequestSpec,
    { timeout }: Pick<FetchOptions, 'timeout'> = {},
  ) =>
  async <T = unknown>(...args: Args): Promise<T> => {
    const request = row(...args)
    const response = await sendOnce(request, timeout ? AbortSignal.timeout(timeout) : undefined)
    return (await answerOf(request, response)) as T
  }

/** For calls that wait for a model or upload a file. */
export const slow: FetchOptions = { timeout: 120_000 }
