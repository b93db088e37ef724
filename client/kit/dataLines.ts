/**
 * Reads a streamed reply: lines of "data: " and one JSON object each, "data: [DONE]" at the end. Calls `take` for each
 * object in order. Resolves to true when the end mark came: a broken connection ends the stream without one, and the
 * reader of a reply has to know which it was.
 */
export async function readDataLines<T = unknown>(
  body: ReadableStream<Uint8Array> | null,
  take: (event: T) => void,
  /** Called for every chunk of bytes, also one that holds no event. */
  onChunk?: () => void,
  /** For a reader that waits for the end of the body, and has no use for the result. */
  { readsPastEndMark = false } = {},
): Promise<boolean> {
  if (!body) return false
  const reader = body.getReader()
  const decoder = new TextDecoder()
  let rest = ''

  /** True when the line is the end mark. */
  const takeLine = (line: string) => {
    if (!line.startsWith('data:')) return false
    const content = line.slice(5).trim()
    if (content === '[DONE]') return !readsPastEndMark
    let event: T
    try {
      event = JSON.parse(content)
    } catch {
      return false // A damaged line loses one event, not the whole reply
    }
    take(event)
    return false
  }

  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (!done) onChunk?.()
      rest += done ? decoder.decode() : decoder.decode(value, { stream: true })
      const lines = rest.split(/\r?\n/)
      rest = done ? '' : (lines.pop() ?? '')
      if (lines.some(takeLine)) return true
      if (done) return false
    }
  } finally {
    void reader.cancel().catch(() => {}) // Ended or broken already; nobody waits for it
  }
}
