import { createHash, randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { createMiddleware } from 'hono/factory'
import { fieldsOf } from '../../contract/fields.ts'
import type { Service } from '../service.ts'
import { idempotentResponses, type StoredResponse } from '../store/idempotentResponses.ts'
import { logFailure } from '../wrongSetting.ts'
import type { AuthEnv } from './authentication.ts'
import { refusalBody } from './refusal.ts'
import { jsonLimits, readBytes } from './requestBody.ts'

const TOKEN_KEPT_MS = 5 * 60_000

/** A route's handle on the answer that repeats of its request will get. */
interface Receipt {
  id: string
  /** Call it inside the write's transaction, so that a crash can't keep the write and lose its response. */
  write(response: StoredResponse): void
  /** Repeats wait for work that goes on after the route has returned. */
  holdUntil(work: Promise<unknown>): void
}

const receipts = new WeakMap<Context, Receipt>()

/** Undefined for a request without an `Idempotency-Key`. */
export const receiptOf = (c: Context) => receipts.get(c)

/** An id that all repeats of a request share; a request that can't be repeated gets one of its own. */
export const requestId = (c: Context) => receipts.get(c)?.id ?? randomUUID()

/** Some paths refuse with status 200 and say so in the body. */
export function isRefusal(answer: unknown): boolean {
  const { success, ok, status, error } = fieldsOf(answer) ?? {}
  if (success === false || ok === false || status === 'error') return true
  return Boolean(error) && success !== true && ok !== true && status !== 'ok'
}

/**
 * The response in the form in which it is stored. Undefined for a refusal, which has changed nothing and whose cause
 * may be gone by the next try, and for a stream, which may still fail.
 */
export async function storableResponse(response: Response): Promise<StoredResponse | undefined> {
  const type = response.headers.get('content-type') ?? ''
  if (response.status >= 400 || type.startsWith('text/event-stream')) return
  const body = Buffer.from(await response.clone().arrayBuffer())
  if (type.startsWith('application/json') && body.length > 0 && isRefusal(JSON.parse(body.toString()))) return
  return { status: response.status, headers: JSON.stringify([...response.headers]), body }
}

const hashOf = (content: string | Buffer) => createHash('sha256').update(content).digest('base64url')

const responseOf = ({ status, headers, body }: StoredResponse) =>
  new Response(body.length > 0 ? Buffer.from(body) : null, { status, headers: JSON.parse(headers) })

/**
 * A client that got no answer sends its write again under the same `Idempotency-Key`. The repeat gets the first answer,
 * also while that is still being worked on, instead of charging, posting or creating a second time. The key stands for
 * what the user wants of this address. The body may differ: a chat has gone on meanwhile, and its history with it. Only
 * somebody who isn't logged in has to send the same one, since it may hold the password that the answer was given for.
 */
export function answerRepeats(service: Service) {
  const stored = service.store.use(idempotentResponses)
  const running = new Map<string, Promise<void>>()
  /** Answers that carry a token don't belong in the store. */
  const inMemory = new Map<string, StoredResponse>()

  async function keep(id: string, account: number | undefined, response: Response) {
    const answer = await storableResponse(response)
    if (!answer) return
    if (response.headers.get('cache-control') !== 'no-store')
      return stored.add(id, account, answer, service.now())
    inMemory.set(id, answer)
    setTimeout(() => inMemory.delete(id), TOKEN_KEPT_MS).unref()
  }

  return createMiddleware<AuthEnv>(async (c, next) => {
    const key = c.req.header('idempotency-key')
    if (!key || c.req.method === 'GET' || c.req.method === 'HEAD') return next()
    const account = c.get('account')
    // Whoever isn't logged in has no more to write than a form; a longer body stays unread until a route allows it
    const isLong = !(Number(c.req.header('content-length') ?? 0) <= jsonLimits.small.bytes)
    if (account === undefined && (isLong || c.req.header('transfer-encoding'))) return next()
    // Before the key is taken: half a body on a dead connection must not hold up the repeat
    const body = await readBytes(c)
    if (!body) return c.json(refusalBody('请求不完整，请重试'), 400)
    const { pathname, search } = new URL(c.req.url)
    const id = hashOf(JSON.stringify([account ?? hashOf(body), c.req.method, pathname + search, key]))

    while (running.has(id)) await running.get(id)
    const first = inMemory.get(id) ?? stored.find(id, service.now())
    if (first) return responseOf(first)

    let wakeRepeats = () => {}
    running.set(
      id,
      new Promise((resolve) => {
        wakeRepeats = resolve
      }),
    )
    const release = () => {
      running.delete(id)
      wakeRepeats()
    }
    let isWritten = false
    let laterWork: Promise<unknown> | undefined
    receipts.set(c, {
      id,
      write(response) {
        stored.add(id, account, response, service.now())
        isWritten = true
      },
      holdUntil(work) {
        laterWork = work
      },
    })
    try {
      await next()
      // The write is done either way, and its answer must reach the client
      if (!isWritten)
        await keep(id, account, c.res).catch((failure) =>
          logFailure('A response could not be stored', failure),
        )
    } finally {
      if (laterWork) laterWork.then(release, release)
      else release()
    }
  })
}
