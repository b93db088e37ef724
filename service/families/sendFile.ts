import type { Context } from 'hono'

/** File systems allow 255 bytes, and each takes three in the header. */
const longestStem = 60

/** A long name loses the end of its stem and keeps its extension. */
function shortened(name: string) {
  const extension = /\.\w{1,8}$/.exec(name)?.[0] ?? ''
  return name.slice(0, Math.min(name.length - extension.length, longestStem)) + extension
}

/** Sends a text as a download; `plainName` is the ASCII fallback for `name`. */
export function sendFile(
  c: Context,
  plainName: string,
  name: string,
  text: string | Uint8Array<ArrayBuffer>,
) {
  // Goes through bytes, since a truncated name may end in a lone surrogate that can't be encoded
  const encoded = encodeURIComponent(Buffer.from(shortened(name)).toString())
  return c.body(text, 200, {
    'content-type': 'text/plain; charset=utf-8',
    'content-disposition': `attachment; filename="${plainName}"; filename*=UTF-8''${encoded}`,
  })
}
