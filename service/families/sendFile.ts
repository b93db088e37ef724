import { Readable } from 'node:stream'
import type { Context } from 'hono'

/** A long answer as a stream: joining its pieces and sending them at once would hold up other requests. */
export const streamOf = (pieces: AsyncIterable<string | Buffer>) =>
  Readable.toWeb(Readable.from(pieces, { objectMode: false })) as ReadableStream

/** File systems allow 255 bytes, and each takes three in the header. */
const longestStem = 60

/** A long name loses the end of its stem and keeps its extension. */
function shortened(name: string) {
  const extension = /\.\w{1,8}$/.exec(name)?.[0] ?? ''
  return name.slice(0, Math.min(name.length - extension.length, longestStem)) + extension
}

/** Sends a text as a download; `plainName` is the ASCII fallback for `name`. */
export function sendFile(c: Context, plainName: string, name: string, text: string | ReadableStream) {
  // Goes through bytes, since a truncated name may end in a lone surrogate that can't be encoded
  const encoded = encodeURIComponent(Buffer.from(shortened(name)).toString())
  return c.body(text, 200, {
    'content-type': 'text/plain; charset=utf-8',
    'content-disposition': `attachment; filename="${plainName}"; filename*=UTF-8''${encoded}`,
  })
}
