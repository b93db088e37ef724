/*
 * Sends a conversation to a chat endpoint and yields the answer as pieces of text, whether the
 * server streams events or returns one JSON body. eventsOf cuts the byte stream into events, which
 * askModel parses one by one. Errors in the request or the parsing reach the caller as a
 * ModelFailure, while the original message goes into the record of the call. Nothing is sent until
 * the caller starts to iterate.
 */
import type { ModelEntry } from '../../contract/settings.ts'
import type { Service } from '../service.ts'
import { diagnostics } from '../store/diagnostics.ts'

export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string
}

/**
 * Fits both forms of answer: streamed pieces carry their text in delta, a whole answer in message.
 */
interface Chunk {
  choices?: { delta?: { content?: string | null }; message?: { content?: string | null } }[]
  usage?: {
    prompt_tokens?: number
    completion_tokens?: number
    prompt_tokens_details?: { cached_tokens?: number } | null
  } | null
  error?: { message?: string } | string
}

/** A failure whose words are meant for the user. */
export class ModelFailure extends Error {
  override name = 'ModelFailure'
}

const refusals: Record<number, string> = {
  401: '模型密钥无效，请在设置里检查',
  403: '模型拒绝了这个密钥，请在设置里检查',
  404: '没有这个模型，请在设置里检查模型 ID 和地址',
  429: '模型太忙了，请稍后再试',
}

/**
 * Network chunks can end anywhere, so the unfinished last line waits in rest for the next bytes,
 * and the decoder's stream option does the same for a character cut in two. The final check
 * catches a last line without a newline.
 */
async function* eventsOf(body: ReadableStream<Uint8Array>): AsyncGenerator<string> {
  let rest = ''
  const decoder = new TextDecoder()
  for await (const bytes of body) {
    const lines = (rest + decoder.decode(bytes, { stream: true })).split(/\r?\n/)
    rest = lines.pop() ?? ''
    for (const line of lines) if (line.startsWith('data:')) yield line.slice(5).trim()
  }
  if (rest.startsWith('data:')) yield rest.slice(5).trim()
}

/** The answer of an OpenAI-style endpoint, piece by piece. Fails when none has come to its end within the time. */
export async function* askModel(
  { store, now }: Service,
  model: ModelEntry,
  { messages, temperature, within }: { messages: ModelMessage[]; temperature: number; within: number },
): AsyncGenerator<string> {
  const begun = now()
  let usage: Chunk['usage']
  let error = ''
  let isEmpty = true
  try {
    // The time limit covers reading the body too, and goes on while the caller handles a piece.
    const response = await fetch(`${model.base_url.replace(/\/+$/, '')}/chat/completions`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        ...(model.api_key && { authorization: `Bearer ${model.api_key}` }),
      },
      body: JSON.stringify({
        model: model.model_id,
        messages,
        stream: true,
        temperature,
        ...(model.max_output && { max_tokens: model.max_output }),
      }),
      redirect: 'error',
      signal: AbortSignal.timeout(within),
    })
    if (!response.ok || !response.body) {
      throw new ModelFailure(refusals[response.status] ?? `模型服务出错了（${response.status}）`)
    }
    if (response.headers.get('content-type')?.includes('application/json')) {
      // Some endpoints know no streams
      const whole = (await response.json()) as Chunk
      const text = whole.choices?.[0]?.message?.content ?? ''
      usage = whole.usage
      isEmpty = !text.trim()
      yield text
    } else {
      for await (const event of eventsOf(response.body)) {
        if (event === '[DONE]') break
        const chunk = JSON.parse(event) as Chunk
        if (chunk.error) throw new ModelFailure('模型中途出错了，请重试')
        // Keeps the last usage seen, since chunks may come without one.
        usage = chunk.usage ?? usage
        const text = chunk.choices?.[0]?.delta?.content
        if (!text) continue
        // Blank pieces are still yielded, so the caller may already hold whitespace when the check
        // for an empty answer fails.
        isEmpty &&= !text.trim()
        yield text
      }
    }
    if (isEmpty) throw new ModelFailure('模型没有给出回答，请重试')
  } catch (failure) {
    error = failure instanceof Error ? failure.message : String(failure)
    if (failure instanceof ModelFailure) throw failure
    // AbortSignal.timeout fails with an error of this name, which tells a slow model from an
    // unreachable one.
    const isLate = failure instanceof Error && failure.name === 'TimeoutError'
    throw new ModelFailure(isLate ? '模型太久没有回答，请重试' : '连接不上模型服务，请检查网络和设置', {
      cause: failure,
    })
  } finally {
    // Runs after success and failure, and also when the caller stops iterating early; error is
    // then empty and the token counts may be 0.
    store.use(diagnostics).noteModelCall({
      at: begun,
      purpose: 'chat',
      model: model.model_id,
      milliseconds: now() - begun,
      input_tokens: usage?.prompt_tokens ?? 0,
      cached_tokens: usage?.prompt_tokens_details?.cached_tokens ?? 0,
      output_tokens: usage?.completion_tokens ?? 0,
      error,
    })
  }
}
