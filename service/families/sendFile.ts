import type { Context } from 'hono'

/** File systems allow 255 bytes, and each takes three in the header. */
const longestStem = 60

/** A long name loses the end of its stem and keeps its extension. */
function shortened(name: string) {
  const extension = /\.\w{1,8}$/.exec(name)?.[0] ?? ''
  return name.slice(0, Math.min(name.length - extension.length, longestStem)) + extension
}

/** A text to keep; `plainName` is for whoever can't read the other letters of `name`. */
export function sendFile(c: Context, plainName: string, name: string, text: string) {
  // By way of bytes: half an emoji, with which a cut name may end, can't be encoded
  const encoded = encodeURIComponent(Buffer.from(shortened(name)).toString())
  return c.body(text, 200, {
    'content-type': 'text/plain; charset=utf-8',
    'content-disposition': `attachment; filename="${plainName}"; filename*=UTF-8''${encoded}`,
  })
}
