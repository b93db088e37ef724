import { setImmediate } from 'node:timers/promises'
import type { Context } from 'hono'
import { createMiddleware } from 'hono/factory'
import { JSON_PIECE, shapeMeter } from './jsonShape.ts'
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
  /** A record that is read again with many requests. */
  medium: { bytes: 6 * 1024 * 1024, values: 50_000, error: '内容过大' },
  large: { bytes: largestBody, values: 300_000, error: '文件过大，最大 20MB' },
} satisfies Record<string, JsonLimit>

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
export async function inPieces(bytes: Buffer, take: (piece: Buffer) => unknown) {
  for (let at = 0; at < bytes.length; at += PIECE) {
    if (at > 0) await setImmediate()
    take(bytes.subarray(at, at + PIECE))
  }
}

/** What all requests together may hold: one import, or a few large bodies of another kind. */
const mostHeld = largestImport + 4 * largestBody
/** Parsed and stored, such a body takes several times its length; an import is read part by part. */
const COPIES = 4
let held = 0
const lengths = new WeakMap<Context['req'], number>()

/** A place in the memory for a large body, until its request has been answered. */
function reserve({ req }: Context, length: number) {
  if (lengths.has(req)) return
  const size = length > largestBody ? length : COPIES * length
  if (held + size > mostHeld) throw new Refusal(503, '服务正忙，请稍后再试')
  held += size
  lengths.set(req, size)
}

function release({ req }: Context) {
  held -= lengths.get(req) ?? 0
  lengths.delete(req)
}

async function collect(c: Context, stream: ReadableStream<Uint8Array>, stated?: number) {
  const length = stated ?? largestBody
  // Most bodies of unknown length are short, and clearing room for the longest would cost each of them milliseconds
  let bytes = new Uint8Array(stated ?? PIECE)
  let filled = 0
  for await (const chunk of stream) {
    if (filled + chunk.length > length) throw new Refusal(413, jsonLimits.large.error)
    if (filled + chunk.length > PIECE) reserve(c, length)
    if (filled + chunk.length > bytes.length) {
      const short = bytes
      bytes = new Uint8Array(length)
      bytes.set(short)
    }
    bytes.set(chunk, filled)
    filled += chunk.length
    if (filled % PIECE < chunk.length) await setImmediate()
  }
  if (filled < (stated ?? 0)) throw new Error('The body was cut off')
  return filled < bytes.length ? bytes.buffer.slice(0, filled) : bytes.buffer
}

/**
 * The whole body, which may be asked for again and is held only once; undefined when it was cut off. Ask for it only
 * when its sender may send it: until then it costs nothing.
 */
export async function readBytes(c: Context): Promise<Buffer<ArrayBuffer> | undefined> {
  const { req } = c
  const stated = req.header('transfer-encoding') ? undefined : req.header('content-length')
  const isShort = stated !== undefined && Number(stated) <= PIECE
  if (!isShort && !req.bodyCache.arrayBuffer && req.raw.body) {
    const body = collect(c, req.raw.body, stated === undefined ? undefined : Number(stated))
    // The cache holds promises, whatever its type says
    Object.assign(req.bodyCache, { arrayBuffer: body })
  }
  const body = await req.arrayBuffer().catch((failure: unknown) => {
    if (failure instanceof Refusal) throw failure
    return undefined
  })
  return body && Buffer.from(body)
}

/** Each part costs time, whatever its size. */
const mostFormParts = 200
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

/** A file of a form. Its bytes stay where they arrived: copies of a large one would fill the memory. */
export class UploadedFile {
  readonly name: string
  readonly type: string
  readonly bytes: Buffer<ArrayBuffer>

  constructor(name: string, type: string, bytes: Buffer<ArrayBuffer>) {
    this.name = name
    this.type = type
    this.bytes = bytes
  }
}

function fieldOf(part: Buffer<ArrayBuffer>) {
  const headEnd = part.subarray(0, longestPartHead).indexOf('\r\n\r\n')
  const head = part.toString('utf8', 0, Math.max(0, headEnd))
  const name = /; ?name="([^"]*)"/i.exec(head)?.[1]
  if (name === undefined) return undefined
  const content = part.subarray(headEnd + 4)
  const fileName = /; ?filename="([^"]*)"/i.exec(head)?.[1]
  if (fileName === undefined) return { name: unescaped(name), value: content.toString() }
  const type = /^content-type: ?(.*)/im.exec(head)?.[1] ?? 'text/plain'
  return { name: unescaped(name), value: new UploadedFile(unescaped(fileName), type, content) }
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
    const field = fieldOf(part)
    if (!field) return undefined
    fields.set(field.name, [...(fields.get(field.name) ?? []), field.value])
  }
  return Object.fromEntries(
    [...fields].map(([name, values]) => [name, values.length > 1 ? values : values[0]]),
  )
}

/** The limit of every request, whoever reads its body. */
export const limitBody = createMiddleware(async (c, next) => {
  const [most, error] =
    c.req.path === '/api/user/import'
      ? [largestImport, '文件过大，最大 256MB']
      : [largestBody, jsonLimits.large.error]
  // The rest of such a body is never read, so its connection can't carry another request
  if (Number(c.req.header('content-length')) > most)
    return c.json(refusalBody(error), 413, { connection: 'close' })
  try {
    await next()
  } finally {
    release(c)
  }
})
