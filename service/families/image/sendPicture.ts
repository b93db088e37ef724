import type { Context } from 'hono'
import { ABSENT_TAG } from '../../../contract/characters/skill.ts'

interface Picture {
  bytes: Uint8Array
  type: string
}

/** For a missing picture: an error, or 304 when the client only checks whether it exists. */
export const sendAbsent = (c: Context, error: string) =>
  c.req.header('if-none-match') === ABSENT_TAG ? c.body(null, 304) : c.json({ success: false, error }, 404)

/** Sends a stored picture. Its name identifies the content, so the client can cache it. */
export function sendPicture(c: Context, picture: Picture | undefined, name: string) {
  if (!picture) return sendAbsent(c, '没有这张图片')
  const tag = `"${name}"`
  const headers = {
    etag: tag,
    'cache-control': 'private, no-cache',
    'content-security-policy': "default-src 'none'",
  }
  if (c.req.header('if-none-match') === tag) return c.body(null, 304, headers)
  return c.body(new Uint8Array(picture.bytes), 200, { ...headers, 'content-type': picture.type })
}
