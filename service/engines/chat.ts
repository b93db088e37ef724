import { chunksOf, jsonOf, type ModelCall } from './call.ts'
import { EndpointRefusal, ModelFailure } from './failure.ts'
import { ownPicturesOnly } from './ownPictures.ts'
import { withoutReasoning, withoutThoughts } from './reasoning.ts'
import { answerRoom, contextLengthOf, fittingWindow } from './window.ts'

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

/** The optional members of a request, without those that its endpoint refuses. */
function optionsFor({ endpoint }: ModelCall, request: Completion, refused: Set<string>) {
  const { max_output, temperature } = endpoint
  const limits = [request.maxTokens, max_output].filter((limit): limit is number => Number(limit) > 0)
  // Prompt and answer share the window, and some endpoints refuse a limit that goes beyond it
  const longest = limits.length ? Math.min(...limits, answerRoom(request.messages, endpoint)) : undefined
  const options = {
    // A stream reports token usage only on request, and older endpoints reject that option
    stream_options: { include_usage: true },
    temperature: request.temperature ?? temperature,
    max_tokens: longest,
    // Reasoning models know the limit by this name only
    max_completion_tokens: refused.has('max_tokens') ? longest : undefined,
  }
  return Object.fromEntries(
    Object.entries(options).filter(([name, value]) => value !== undefined && !refused.has(name)),
  )
}

const SYSTEM_ROLE = 'system role'
/** How chat templates and providers refuse it; some templates do so with a status of 500. */
const refusedSystem =
  /(system|developer) (role|message|prompt|instruction)|role\W.{0,60}\bsystem\b|\brole\b.{0,20}system|roles must alternate|'user' (or|and) 'assistant'/i

const isSystemRefused = (failure: unknown, [first]: Completion['messages']) =>
  first?.role === 'system' && failure instanceof EndpointRefusal && refusedSystem.test(failure.answer)

/** For models that know only two sides, the instructions stand before the first words of the user. */
function withoutSystemRole(messages: Completion['messages']): Completion['messages'] {
  const [first, next, ...rest] = messages
  if (first?.role !== 'system') return messages
  if (next?.role !== 'user' || typeof next.content !== 'string')
    return [{ ...first, role: 'user' }, ...messages.slice(1)]
  const content = `${first.content}\n\n（以上是系统提示。）\n\n${next.content}`
  return [{ role: 'user', content }, ...rest]
}

/** What to leave out next: the member that the refusal names, else the usage option, else all that are left. */
function refusedIn(failure: unknown, offered: string[]): string[] {
  if (!(failure instanceof EndpointRefusal && [400, 422].includes(failure.status))) return []
  const named = offered.filter((name) => failure.answer.includes(name))
  return named.length ? named : offered.slice(0, offered[0] === 'stream_options' ? 1 : undefined)
}

/** Asks again without what the endpoint refuses, and remembers that for the next calls. */
async function ask(call: ModelCall, request: Completion): Promise<Response> {
  const refused = new Set(call.habits.refused)
  for (;;) {
    const options = optionsFor(call, request, refused)
    const messages = refused.has(SYSTEM_ROLE) ? withoutSystemRole(request.messages) : request.messages
    const body = { model: call.endpoint.model_id, messages, stream: true, ...options }
    try {
      const response = await call.post('chat/completions', body)
      for (const name of refused) call.habits.refused.add(name)
      return response
    } catch (failure) {
      const more = isSystemRefused(failure, messages)
        ? [SYSTEM_ROLE]
        : refusedIn(failure, Object.keys(options))
      if (more.length === 0) throw failure
      for (const name of more) refused.add(name)
    }
  }
}

/** A chat completion, piece by piece. It ends without a failure only when the answer is whole and not empty. */
export async function* complete(call: ModelCall, request: Completion): AsyncGenerator<string> {
  const messages = fittingWindow(request.messages, contextLengthOf(call.endpoint))
  try {
    const response = await ask(call, { ...request, messages })
    let length = 0
    for await (const piece of ownPicturesOnly(withoutReasoning(piecesOf(call, response), call.habits))) {
      call.signal.throwIfAborted()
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
  return withoutThoughts(text)
}
