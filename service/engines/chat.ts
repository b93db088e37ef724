import { chunksOf, jsonOf, type ModelCall } from './call.ts'
import { ModelFailure } from './failure.ts'

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

interface PictureMessage {
  role: 'user'
  content: ({ type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } })[]
}

export interface Completion {
  messages: (ModelMessage | PictureMessage)[]
  /** The model's own when missing. */
  temperature?: number
  /** Never more than the model's `max_output`. */
  maxTokens?: number
}

interface Chunk {
  choices?: {
    delta?: { content?: unknown }
    message?: { content?: unknown }
    finish_reason?: string | null
  }[]
  usage?: {
    prompt_tokens?: unknown
    completion_tokens?: unknown
    prompt_tokens_details?: { cached_tokens?: unknown } | null
  } | null
  error?: unknown
}

/** Far more than any feature asks for: a model that gets here is stuck in a loop. */
const LONGEST_ANSWER = 40_000
const CUT_OFF = '模型的回答中断了，请重试'
const count = (value: unknown) => (Number.isSafeInteger(value) ? (value as number) : 0)

/** The payloads of an event stream's `data:` lines; empty ones only keep the connection alive. */
async function* dataLinesOf(response: Response): AsyncGenerator<string> {
  const payloads = (lines: string[]) =>
    lines.flatMap((line) => (line.startsWith('data:') && line.slice(5).trim()) || [])
  const decoder = new TextDecoder()
  let unfinished = ''
  for await (const bytes of chunksOf(response)) {
    const lines = decoder.decode(bytes, { stream: true }).split('\n')
    lines[0] = unfinished + lines[0]
    unfinished = lines.pop() ?? ''
    yield* payloads(lines)
  }
  yield* payloads([unfinished])
}

async function* piecesOf(call: ModelCall, response: Response): AsyncGenerator<string> {
  const textOf = ({ choices, usage, error }: Chunk) => {
    if (error) throw new ModelFailure('模型中途出错了，请重试')
    if (usage) {
      call.tokens = {
        input_tokens: count(usage.prompt_tokens),
        cached_tokens: count(usage.prompt_tokens_details?.cached_tokens),
        output_tokens: count(usage.completion_tokens),
      }
    }
    const text = choices?.[0]?.delta?.content ?? choices?.[0]?.message?.content
    return typeof text === 'string' ? text : ''
  }
  // Some endpoints answer in one piece whatever was asked
  if (response.headers.get('content-type')?.includes('application/json')) {
    yield textOf((await jsonOf(response)) as Chunk)
    return
  }
  // Endpoints mark the end with [DONE], with a finish reason, or with both
  let isFinished = false
  try {
    for await (const line of dataLinesOf(response)) {
      if (line === '[DONE]') return
      const chunk = JSON.parse(line) as Chunk
      isFinished ||= Boolean(chunk.choices?.[0]?.finish_reason)
      yield textOf(chunk)
    }
  } catch (cause) {
    if (cause instanceof ModelFailure || call.signal.aborted) throw cause
    if (!isFinished) throw new ModelFailure(CUT_OFF, { cause })
  }
  if (!isFinished) throw new ModelFailure(CUT_OFF)
}

const THINK = '<think>'
const THINK_END = '</think>'

/** Drops leading white space and the reasoning that some models put before their answer. */
async function* withoutReasoning(pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let held = ''
  let hasBegun = false
  for await (const piece of pieces) {
    if (hasBegun) {
      if (piece) yield piece
      continue
    }
    held = (held + piece).trimStart()
    if (held.startsWith(THINK)) {
      const end = held.indexOf(THINK_END)
      // Of the reasoning only so much is kept that an end tag split over two pieces is found
      held =
        end < 0
          ? THINK + held.slice(THINK.length).slice(-THINK_END.length)
          : held.slice(end + THINK_END.length).trimStart()
      if (end < 0) continue
    }
    hasBegun = !THINK.startsWith(held)
    if (hasBegun) yield held
  }
  if (!hasBegun) throw new ModelFailure('模型没有给出回答，请重试')
}

/** A chat completion, piece by piece. It ends without a failure only when the answer is whole and not empty. */
export async function* complete(call: ModelCall, request: Completion): AsyncGenerator<string> {
  const { model_id, max_output, temperature } = call.endpoint
  const limits = [request.maxTokens, max_output].filter((limit): limit is number => Number(limit) > 0)
  const body = {
    model: model_id,
    messages: request.messages,
    stream: true,
    temperature: request.temperature ?? temperature,
    max_tokens: limits.length ? Math.min(...limits) : undefined,
  }
  try {
    // A stream reports token usage only on request, and older endpoints reject that option
    const response = await call.post(
      'chat/completions',
      { ...body, stream_options: { include_usage: true } },
      body,
    )
    let length = 0
    for await (const piece of withoutReasoning(piecesOf(call, response))) {
      length += piece.length
      if (length > LONGEST_ANSWER) throw new ModelFailure('模型的回答太大了')
      yield piece
    }
  } catch (cause) {
    throw call.failed(cause)
  } finally {
    call.end()
  }
}

export async function wholeText(pieces: AsyncIterable<string>): Promise<string> {
  let text = ''
  for await (const piece of pieces) text += piece
  return text.trim()
}
