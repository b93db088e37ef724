import { ModelFailure } from './engines/failure.ts'
import { Refusal, reportFailure } from './guards/refusal.ts'

/** The client ends a stream that sends nothing for 90 s. */
const KEEP_ALIVE_MS = 15_000

export interface StreamEvent {
  type: string
}

export interface StreamOptions<Event> {
  /** The event that tells of a failure, where it isn't `{ type: 'error', error: text }`. */
  failureEvent?: (text: string, failure: unknown) => Event
}

export const dataLineHeaders = {
  'content-type': 'text/event-stream; charset=utf-8',
  'cache-control': 'no-cache',
  'x-accel-buffering': 'no', // Some proxies would hold a reply back until it is complete
}
export const dataLine = (event: StreamEvent) => `data: ${JSON.stringify(event)}\n\n`
export const END_LINE = 'data: [DONE]\n\n'

/**
 * Responds with `data:` lines. `produce` starts at once and sends the events; `signal` aborts when the client
 * disconnects, and later events are discarded. A failure becomes an error event. The end mark is added automatically.
 */
export function sendDataLines<Event extends StreamEvent = StreamEvent & Record<string, unknown>>(
  c: { req: { raw: Request } },
  produce: (send: (event: Event) => void, signal: AbortSignal) => Promise<unknown>,
  { failureEvent }: StreamOptions<Event> = {},
): Response {
  const encoder = new TextEncoder()
  const reading = new AbortController()
  const { signal } = reading
  let isCancelled = false
  const leave = () => reading.abort()
  const request = c.req.raw.signal
  if (request.aborted) leave()
  else request.addEventListener('abort', leave, { once: true })

  function eventOf(failure: unknown): StreamEvent & { error?: string } {
    const isExpected = failure instanceof ModelFailure || failure instanceof Refusal
    const text = isExpected ? failure.message : reportFailure(failure)
    return failureEvent?.(text, failure) ?? { type: 'error', error: text }
  }

  async function run(controller: ReadableStreamDefaultController<Uint8Array>) {
    let isOpen = true
    const write = (text: string) => {
      if (isOpen && !signal.aborted) controller.enqueue(encoder.encode(text))
    }
    // A comment line: readers skip it, and their time limit starts anew
    const keepAlive = setInterval(() => write(': waiting\n\n'), KEEP_ALIVE_MS)
    signal.addEventListener('abort', () => clearInterval(keepAlive))
    try {
      await produce((event) => write(dataLine(event)), signal)
    } catch (failure) {
      if (!signal.aborted) write(dataLine(eventOf(failure)))
    } finally {
      clearInterval(keepAlive)
      write(END_LINE)
      isOpen = false
      if (!isCancelled) controller.close()
    }
  }

  const body = new ReadableStream<Uint8Array>({
    start: (controller) => void run(controller),
    cancel() {
      isCancelled = true
      leave()
    },
  })
  return new Response(body, { headers: dataLineHeaders })
}
