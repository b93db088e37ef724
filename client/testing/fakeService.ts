import { vi } from 'vitest'
import type { Fields } from '../../contract/fields.ts'

export interface FakeRequest {
  method: string
  /** Decoded, without the query. */
  path: string
  /** The whole address as it was sent. */
  url: string
  /** The parts that the route names with a colon. */
  params: Record<string, string>
  query: URLSearchParams
  headers: Headers
  /** The parsed JSON or the entries of a form; empty without a body. */
  body: Fields
}

/**
 * JSON to answer with status 200, a `Response`, or a function that returns either. Throwing simulates a network
 * failure.
 */
export type FakeAnswer = ((request: FakeRequest) => unknown) | object | null

/** Routes look like "GET /api/chat/:slug/history". The method may be left out, and "*" stands for any text. */
export type FakeRoutes = Record<string, FakeAnswer>

function paramsOf(route: string, { method, url }: FakeRequest): Record<string, string> | undefined {
  const [, wanted = method, path = ''] = /^(?:([A-Z]+) )?(.*)$/.exec(route) ?? []
  const pattern = encodeURI(path)
    .replaceAll('%25', '%') // A route may be written encoded or plain
    .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '.*')
    .replace(/\/:(\w+)/g, '/(?<$1>[^/]+)')
  const match = wanted === method && new RegExp(`^${pattern}$`).exec(new URL(url, location.href).pathname)
  if (!match) return undefined
  return Object.fromEntries(
    Object.entries(match.groups ?? {}).map(([name, part]) => [name, decodeURIComponent(part)]),
  )
}

function requestOf(url: string, { method = 'GET', headers, body }: RequestInit): FakeRequest {
  const { pathname, searchParams } = new URL(url, location.href)
  return {
    method,
    url,
    path: decodeURIComponent(pathname),
    params: {},
    query: searchParams,
    headers: new Headers(headers),
    body:
      body instanceof FormData ? Object.fromEntries(body) : typeof body === 'string' ? JSON.parse(body) : {},
  }
}

/**
 * Takes the place of the network for one test. The last route that fits answers, so that a test can override what a shared
 * set-up put first; a request without a route gets 404.
 */
export function fakeService(routes: FakeRoutes = {}) {
  const table = Object.entries(routes)
  const requests: FakeRequest[] = []

  async function respond(request: FakeRequest): Promise<Response> {
    const found = table.findLast(([route]) => paramsOf(route, request))
    if (!found) return refused(404, { error: 'No such route' })
    const [route, answer] = found
    request.params = paramsOf(route, request) ?? {}
    if (answer instanceof Response) return answer.clone() // It may be asked for again
    const made: unknown = typeof answer === 'function' ? await answer(request) : answer
    return made instanceof Response ? made : Response.json(made === undefined ? {} : made)
  }

  vi.stubGlobal('fetch', (address: string | URL, init: RequestInit = {}) => {
    const request = requestOf(String(address), init)
    requests.push(request)
    return new Promise<Response>((resolve, reject) => {
      init.signal?.throwIfAborted()
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      respond(request).then(resolve, reject)
    })
  })

  const sent = (route: string) => requests.filter((request) => paramsOf(route, request))
  return {
    requests,
    sent,
    bodies: (route: string) => sent(route).map(({ body }) => body),
    /** Adds routes, or answers differently from now on. */
    answer: (more: FakeRoutes) => void table.push(...Object.entries(more)),
  }
}

export const refused = (status: number, body: object = {}) => Response.json(body, { status })

/** An answer for a route that can't be reached. */
export function offline(): never {
  throw new TypeError('Failed to fetch')
}

/** A streamed reply of these events. `isCut` leaves out the end mark, as a broken connection does. */
export function dataLines(events: unknown[], { isCut = false } = {}) {
  const lines = [...events.map((event) => JSON.stringify(event)), ...(isCut ? [] : ['[DONE]'])]
  return new Response(lines.map((line) => `data: ${line}\n\n`).join(''), {
    headers: { 'Content-Type': 'text/event-stream' },
  })
}

/** An answer that the test gives later: use `answer` as the route's function and call `give` when it is time. */
export function heldAnswer() {
  let give: (reply: unknown) => void = () => {}
  const reply = new Promise((resolve) => {
    give = resolve
  })
  return { answer: () => reply, give }
}
