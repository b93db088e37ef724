import type { Context } from 'hono'

/** A text to keep; `plainName` is for whoever can't read the other letters of `name`. */
export function sendFile(c: Context, plainName: string, name: string, text: string) {
  // By way of bytes: half an emoji, with which a cut name may end, can't be encoded
  const encoded = encodeURIComponent(Buffer.from(name).toString())
  return c.body(text, 200, {
    'content-type': 'text/plain; charset=utf-8',
    'content-disposition': `attachment; filename="${plainName}"; filename*=UTF-8''${encoded}`,
  })
}
