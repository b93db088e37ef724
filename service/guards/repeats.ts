import { createHash } from 'node:crypto'
import { createMiddleware } from 'hono/factory'
import type { Service } from '../service.ts'
import { idempotentResponses } from '../store/idempotentResponses.ts'
import type { AuthEnv } from './authentication.ts'

const minute = 60_000
const day = 24 * 60 * minute
/** Speech and pictures are large, and nobody asks for the same ones again after an hour. */
const large = 100_000

/** A refusal has changed nothing, and its cause may be gone: a body cut off on its way, a login that had run out. */
const isDone = (status: number) => status < 400

/**
 * A client that got no answer sends its write again under the same `Idempotency-Key`. The repeat gets the first answer,
 * also while that is still being worked on, instead of charging, posting or creating a second time.
 */
export function answerRepeats({ store, now }: Service) {
  const kept = store.use(idempotentResponses)
  /** Answers on their way, and for some minutes those that may not be written down. */
  const recent = new Map<string, Promise<Response>>()

  async function keep(id: string, reply: Response) {
    if (!isDone(reply.status)) return recent.delete(id)
    // Tokens are marked this way; they don't belong in the store
    if (reply.headers.get('cache-control') === 'no-store') {
      return void setTimeout(() => recent.delete(id), 5 * minute).unref()
    }
    const headers = JSON.stringify([...reply.headers])
    try {
      const body = new Uint8Array(await reply.arrayBuffer())
      const life = body.length > large ? 60 * minute : 3 * day
      kept.add(id, { status: reply.status, headers, body }, now(), now() + life)
    } finally {
      recent.delete(id)
    }
  }

  return createMiddleware<AuthEnv>(async (c, next) => {
    const key = c.req.header('idempotency-key')
    if (!key || c.req.method === 'GET' || c.req.method === 'HEAD') return next()
    const about = [c.get('account') ?? '', c.req.method, c.req.path, key]
    const id = createHash('sha256').update(JSON.stringify(about)).digest('base64url')

    const first = recent.get(id)
    if (first) return (await first).clone()
    const stored = kept.find(id, now())
    if (stored) {
      const { status, headers, body } = stored
      return new Response(body.length > 0 ? Buffer.from(body) : null, {
        status,
        headers: JSON.parse(headers),
      })
    }

    const answer = next().then(() => c.res.clone())
    recent.set(id, answer)
    answer.catch(() => recent.delete(id))
    const reply = await answer
    void keep(id, reply.clone()).catch((failure) => console.error('A reply could not be kept', failure))
  })
}
