import { createReadStream, statSync } from 'node:fs'
import { Readable } from 'node:stream'
import { Hono } from 'hono'
import { loggedIn } from '../guards/authentication.ts'
import type { Service } from '../service.ts'
import { files as records } from '../store/files.ts'

/** The ending is for clients that judge a file by its address; the service goes by the id alone. */
export const fileAddress = (id: string, ending: string) => `/api/files/${id}.${ending}`

/** The first and last byte that a `Range` header asks for; undefined when it asks for no single range. */
function rangeOf(header: string | undefined, size: number) {
  const [, from, to] = /^bytes=(\d{0,15})-(\d{0,15})$/.exec(header ?? '') ?? []
  if (!from) return to ? { start: Math.max(size - Number(to), 0), end: size - 1 } : undefined
  return { start: Number(from), end: to ? Math.min(Number(to), size - 1) : size - 1 }
}

/** An account's own files. Audio players need ranges to seek. */
export function files({ store }: Service) {
  const stored = store.use(records)
  const routes = new Hono<{ Variables: { account: number } }>()

  routes.get('/:name', loggedIn, (c) => {
    const [id = ''] = c.req.param('name').split('.')
    const file = stored.find(c.get('account'), id)
    const path = stored.pathOf(c.get('account'), id)
    const size = file && statSync(path, { throwIfNoEntry: false })?.size
    if (!file || size === undefined) return c.json({ success: false, error: '没有这个文件' }, 404)

    const headers = {
      etag: `"${id}"`,
      'accept-ranges': 'bytes',
      'cache-control': 'private, no-cache',
      // What people upload never runs as a page of this service
      'content-security-policy': "sandbox; default-src 'none'",
    }
    if (c.req.header('if-none-match') === headers.etag) return c.body(null, 304, headers)
    const range = rangeOf(c.req.header('range'), size)
    if (range && range.start > range.end) return c.body(null, 416, { 'content-range': `bytes */${size}` })

    return new Response(
      // Nobody would read or close the stream of a HEAD request
      c.req.method === 'HEAD' ? null : (Readable.toWeb(createReadStream(path, range)) as ReadableStream),
      {
        status: range ? 206 : 200,
        headers: {
          ...headers,
          'content-type': file.type,
          'content-length': String(range ? range.end - range.start + 1 : size),
          ...(range && { 'content-range': `bytes ${range.start}-${range.end}/${size}` }),
        },
      },
    )
  })
  return routes
}
