import type { Context } from 'hono'
import { Refusal } from './refusal.ts'

/** 20 MB of file, and what a form adds around it. */
export const largestBody = 20 * 1024 * 1024 + 64 * 1024

interface JsonLimit {
  bytes: number
  /** Parsing time follows the number of values, not of bytes: one long text is cheap, a million lists are not. */
  values: number
  error: string
}

export const jsonLimits = {
  small: { bytes: 256 * 1024, values: 50_000, error: '内容过大' },
  large: { bytes: largestBody, values: 300_000, error: '文件过大，最大 20MB' },
} satisfies Record<string, JsonLimit>

/** No record nests so far; one of thousands of levels can be parsed, but not serialised again. */
const deepest = 50

/** Where the JSON string that opens at `start` closes; the text's end when it never does. */
function endOfString(text: string, start: number) {
  for (let at = text.indexOf('"', start + 1); at !== -1; at = text.indexOf('"', at + 1)) {
    let backslashes = 0
    while (text[at - 1 - backslashes] === '\\') backslashes++
    if (backslashes % 2 === 0) return at
  }
  return text.length
}

/** Measures JSON text without parsing it, and stops as soon as it is past a limit. */
function shapeOf(text: string, mostValues: number) {
  const marks = /["[\]{},]/g
  let depth = 0
  let values = 0
  let strings = 0
  for (let found = marks.exec(text); found; found = marks.exec(text)) {
    const [mark] = found
    if (mark === '"') {
      marks.lastIndex = endOfString(text, found.index) + 1
      strings++
    } else if (mark === ']' || mark === '}') depth--
    else {
      values++
      if (mark !== ',') depth++
    }
    if (depth < 0 || depth > deepest) return 'malformed'
    if (values > mostValues || strings > 2 * mostValues) return 'too large'
  }
  return 'fine'
}

/** The body as JSON; undefined when it is none. Refuses with 413 before parsing what is over the limit. */
export async function readJson(c: Context, limit: JsonLimit): Promise<unknown> {
  const tooLarge = () => new Refusal(413, limit.error)
  if (Number(c.req.header('content-length')) > limit.bytes) throw tooLarge()
  const bytes = await c.req.arrayBuffer().catch(() => undefined)
  if (!bytes) return undefined
  if (bytes.byteLength > limit.bytes) throw tooLarge()
  const text = new TextDecoder().decode(bytes)
  const shape = shapeOf(text, limit.values)
  if (shape === 'too large') throw tooLarge()
  try {
    return shape === 'fine' ? JSON.parse(text) : undefined
  } catch {
    return undefined
  }
}
