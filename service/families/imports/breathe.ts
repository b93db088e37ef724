import { setImmediate } from 'node:timers/promises'

const SLICE_MS = 5
let sliceStart = 0

/** Awaited at every step of a long loop: every few milliseconds it lets other requests have their turn. */
export async function breathe() {
  if (performance.now() - sliceStart < SLICE_MS) return
  await setImmediate()
  sliceStart = performance.now()
}

/** The lines of a text, without splitting all of it at once. */
export function* linesOf(text: string) {
  for (let start = 0; start < text.length; ) {
    const found = text.indexOf('\n', start)
    const end = found < 0 ? text.length : found
    yield text.slice(start, end).trimEnd()
    start = end + 1
  }
}

const PIECE = 1024 * 1024

/** The bytes of an upload, copied piece by piece. */
export async function bytesOf(file: Blob): Promise<Uint8Array> {
  const bytes = new Uint8Array(file.size)
  for (let at = 0; at < file.size; at += PIECE) {
    await breathe()
    bytes.set(new Uint8Array(await file.slice(at, at + PIECE).arrayBuffer()), at)
  }
  return bytes
}
