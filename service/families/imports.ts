import { Hono } from 'hono'
import * as v from 'valibot'
import { loggedIn } from '../guards/authentication.ts'
import { checkedForm } from '../guards/checkedBody.ts'
import type { Service } from '../service.ts'

const PREVIEW = 200

const Upload = v.object({ file: v.file(), slug: v.optional(v.string()) })

/** Exported chats come in UTF-8, from older phones and computers in GB 18030 or UTF-16. Undefined for what isn't text. */
function textOf(bytes: Uint8Array): string | undefined {
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  for (const encoding of isWide ? ['utf-16le'] : ['utf-8', 'gb18030']) {
    try {
      const text = new TextDecoder(encoding, { fatal: true }).decode(bytes)
      return text.includes('\0') ? undefined : text.replace(/\r\n?/g, '\n').trim()
    } catch {
      // The next one may fit
    }
  }
  return undefined
}

/** Counted in a loop: `Array.from` on a large text would block the service for seconds. */
function countSigns(text: string) {
  let count = 0
  for (const _sign of text) count++
  return count
}

/** Chats that the user brings along: /api/import/. */
export function imports(_service: Service) {
  const routes = new Hono<{ Variables: { account: number } }>()
  routes.use(loggedIn)

  /** With a `slug` the file is for a character in the making, else the wizard has yet to be opened for it. */
  routes.post('/upload', async (c) => {
    const { file, slug } = await checkedForm(c, Upload, { error: '请选择聊天记录文件' })
    const text = textOf(new Uint8Array(await file.arrayBuffer()))
    if (text === undefined) return c.json({ error: '只能导入文本格式的聊天记录' }, 400)
    if (!text) return c.json({ error: '文件里没有聊天记录' }, 400)
    return c.json({
      status: 'ok',
      char_count: countSigns(text),
      preview: text.slice(0, PREVIEW),
      parsed_text: text,
      need_analyze: !slug,
    })
  })
  return routes
}
