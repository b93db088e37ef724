import { setImmediate } from 'node:timers/promises'
import type { Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { createMiddleware } from 'hono/factory'
import { Refusal, refusalBody } from './refusal.ts'

/** 20 MB of file, and what a form adds around it. */
const largestBody = 20 * 1024 * 1024 + 64 * 1024

/** An exported account holds all its pictures, and has to fit back in. */
const largestImport = 256 * 1024 * 1024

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

/** Measured and decoded in a few milliseconds. */
const JSON_PIECE = 256 * 1024

const [QUOTE, BACKSLASH, COMMA, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('"\\,[]{}')

/** Measures JSON without parsing it, piece by piece. Each call tells how all pieces so far stand to the limits. */
function shapeMeter(mostValues: number) {
  let depth = 0
  let values = 0
  let strings = 0
  let isInString = false
  let isEscaped = false
  // In UTF-8 the bytes looked for are never part of another character
  return (piece: Buffer) => {
    for (let at = 0; at < piece.length; at++) {
      const byte = piece[at]
      if (isInString) {
        isInString = isEscaped || byte !== QUOTE
        isEscaped = !isEscaped && byte === BACKSLASH
        continue
      }
      if (byte === QUOTE) {
        isInString = true
        strings++
      } else if (byte === CLOSE_LIST || byte === CLOSE_RECORD) depth--
      else if (byte === COMMA) values++
      else if (byte === OPEN_LIST || byte === OPEN_RECORD) {
        values++
        depth++
      }
      if (depth < 0 || depth > deepest) return 'malformed'
      if (values > mostValues || strings > 2 * mostValues) return 'too large'
    }
    return 'fine'
  }
}

/** Turns the pieces of a JSON text into its value, and throws when they are none. */
export type JsonParser = (pieces: string[]) => unknown

const parseAtOnce: JsonParser = (pieces) => JSON.parse(pieces.join(''))

/** The body as JSON; undefined when it is none. Refuses with 413 before parsing what is over the limit. */
export async function readJson(c: Context, limit: JsonLimit, parse = parseAtOnce): Promise<unknown> {
  const tooLarge = () => new Refusal(413, limit.error)
  if (Number(c.req.header('content-length')) > limit.bytes) throw tooLarge()
  const bytes = await readBytes(c)
  if (!bytes) return undefined
  if (bytes.byteLength > limit.bytes) throw tooLarge()
  // A foreign or sandboxed page can post plain text without the browser asking first, but not this type
  if (!/^application\/json\b/i.test(c.req.header('content-type') ?? '')) return undefined
  const measure = shapeMeter(limit.values)
  const decoder = new TextDecoder()
  const pieces: string[] = []
  for (let at = 0; at < bytes.length; at += JSON_PIECE) {
    const piece = bytes.subarray(at, at + JSON_PIECE)
    const shape = measure(piece)
    if (shape === 'too large') throw tooLarge()
    if (shape === 'malformed') return undefined
    pieces.push(decoder.decode(piece, { stream: at + JSON_PIECE < bytes.length }))
    if (bytes.length > JSON_PIECE) await setImmediate()
  }
  try {
    return await parse(pieces)
  } catch {
    return undefined
  }
}

/** Copying 20 MB in one step holds the thread for tens of milliseconds, so large bodies are handled in pieces. */
const PIECE = 1024 * 1024

/** Hands `bytes` to `take` piece by piece, and lets other requests have their turn in between. */
export async function inPieces(bytes: Buffer<ArrayBuffer>, take: (piece: Buffer<ArrayBuffer>) => unknown) {
  for (let at = 0; at < bytes.length; at += PIECE) {
    if (at > 0) await setImmediate()
    take(bytes.subarray(at, at + PIECE))
  }
}

async function collect(stream: ReadableStream<Uint8Array>, length: number) {
  const bytes = new Uint8Array(length)
  let filled = 0
  for await (const chunk of stream) {
    bytes.set(chunk, filled)
    filled += chunk.length
    if (filled % PIECE < chunk.length) await setImmediate()
  }
  if (filled < length) throw new Error('The body was cut off')
  return bytes.buffer
}

/** The whole body, which may be asked for again; undefined when it was cut off. */
export async function readBytes({ req }: Context): Promise<Buffer<ArrayBuffer> | undefined> {
  const length = Number(req.header('content-length'))
  if (length > PIECE && !req.bodyCache.arrayBuffer && !req.header('transfer-encoding') && req.raw.body) {
    // The cache holds promises, whatever its type says
    Object.assign(req.bodyCache, { arrayBuffer: collect(req.raw.body, length) })
  }
  const body = await req.arrayBuffer().catch(() => undefined)
  return body && Buffer.from(body)
}

/** Each part costs time, whatever its size. */
export const mostFormParts = 200
const longestPartHead = 8 * 1024

/** The parts between the boundaries, not copied; undefined when the closing boundary is missing. */
function partsOf(bytes: Buffer<ArrayBuffer>, boundary: string) {
  const mark = `--${boundary}`
  const parts = []
  let at = bytes.indexOf(mark)
  while (at >= 0) {
    const start = at + mark.length + 2
    if (bytes.toString('latin1', start - 2, start) === '--') return parts
    if (parts.length >= mostFormParts) throw new Refusal(413, jsonLimits.small.error)
    const end = bytes.indexOf(`\r\n${mark}`, start)
    if (end < 0) break
    parts.push(bytes.subarray(start, end))
    at = end + 2
  }
  return undefined
}

/** Browsers escape only these three characters in names. */
const unescaped = (name: string) => name.replace(/%(22|0D|0A)/gi, decodeURIComponent)

async function fieldOf(part: Buffer<ArrayBuffer>) {
  const headEnd = part.subarray(0, longestPartHead).indexOf('\r\n\r\n')
  const head = part.toString('utf8', 0, Math.max(0, headEnd))
  const name = /; ?name="([^"]*)"/i.exec(head)?.[1]
  if (name === undefined) return undefined
  const content = part.subarray(headEnd + 4)
  const fileName = /; ?filename="([^"]*)"/i.exec(head)?.[1]
  if (fileName === undefined) return { name: unescaped(name), value: content.toString() }
  const pieces: Blob[] = []
  await inPieces(content, (piece) => pieces.push(new Blob([piece])))
  const type = /^content-type: ?(.*)/im.exec(head)?.[1] ?? 'text/plain'
  return { name: unescaped(name), value: new File(pieces, unescaped(fileName), { type }) }
}

/**
 * A multipart body by field name, with a list where a name is repeated; undefined when it is none. The platform's own
 * parser copies the whole body three times without a pause.
 */
export async function readForm(c: Context): Promise<Record<string, unknown> | undefined> {
  const type = c.req.header('content-type') ?? ''
  const boundary = /^multipart\/form-data; ?boundary="?([^";]{1,70})"?$/i.exec(type)?.[1]
  const bytes = boundary && (await readBytes(c))
  const parts = bytes && partsOf(bytes, boundary)
  if (!parts) return undefined
  const fields = new Map<string, unknown[]>()
  for (const part of parts) {
    const field = await fieldOf(part)
    if (!field) return undefined
    fields.set(field.name, [...(fields.get(field.name) ?? []), field.value])
  }
  return Object.fromEntries(
    [...fields].map(([name, values]) => [name, values.length > 1 ? values : values[0]]),
  )
}

// The rest of such a body is never read, so its connection can't carry another request
const refuseHugeBody = (c: Context, error = jsonLimits.large.error) =>
  c.json(refusalBody(error), 413, { connection: 'close' })
const limitWhileReading = bodyLimit({ maxSize: largestBody, onError: (c) => refuseHugeBody(c) })

/**
 * The limit of every request, whoever reads its body. A body of known length is left untouched: once its stream is
 * opened, Node no longer discards what a route doesn't read, and the next request on the connection is reset.
 */
export const limitBody = createMiddleware(async (c, next) => {
  // No route can read a body of these, and asking for one builds a whole `Request`
  if (c.req.method === 'GET' || c.req.method === 'HEAD') return next()
  const length = c.req.header('content-length')
  if (length === undefined || c.req.header('transfer-encoding')) return limitWhileReading(c, next)
  if (c.req.path !== '/api/user/import') return Number(length) > largestBody ? refuseHugeBody(c) : next()
  return Number(length) > largestImport ? refuseHugeBody(c, '文件过大，最大 256MB') : next()
})
