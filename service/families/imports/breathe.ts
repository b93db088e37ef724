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
