import { type Fields, fieldsOf, textOf } from '../../contract/fields.ts'
import type { Service } from '../service.ts'
import type { Endpoint } from '../settings.ts'
import { diagnostics } from '../store/diagnostics.ts'
import { EndpointRefusal, ModelFailure } from './failure.ts'
import { type Habits, habitsOf } from './habits.ts'

/** What every request to an engine names. */
export interface EngineRequest {
  account: number
  /** The feature that asks, as the diagnostics show it: "chat", "diary", "persona" … */
  purpose: string
  /** Ends the call, which then fails with a `ModelFailure`. */
  signal?: AbortSignal
  /** For the whole call, to its last byte. */
  timeoutMs?: number
}

const TIMEOUT_MS = 110_000
const LONGEST_EXPLANATION = 1000
/** A proxy's own error page may take the place of the answer. */
const LONGEST_ERROR_PAGE = 10_000
const MAX_BYTES = 20 * 1024 * 1024

const refusals: Record<number, string> = {
  401: '模型密钥无效，请在设置里检查',
  402: '模型账户余额不足',
  403: '模型拒绝了这个密钥，请在设置里检查',
  404: '没有这个模型，请在设置里检查模型 ID 和地址',
  429: '模型太忙了，请稍后再试',
}

/** Providers give these reasons under various statuses. */
const reasons: [words: RegExp, status: number][] = [
  [/insufficient.?(quota|balance|funds)|余额不足|欠费/i, 402],
  [/(invalid|incorrect).{0,20}api.?key|api.?key.{0,20}(invalid|incorrect|not valid)/i, 401],
]

/** What a provider says about an error. Nothing else of its answer is taken, which may quote the whole request. */
function explanationIn(answer: string): string {
  let reply: Fields | undefined
  try {
    reply = fieldsOf(JSON.parse(answer))
  } catch {
    return answer
      .slice(0, LONGEST_ERROR_PAGE)
      .replace(/<[^>]*>|\s+/g, ' ')
      .trim()
  }
  const { error, message, msg, detail } = reply ?? {}
  const [first] = Array.isArray(detail) ? detail : []
  const told = [fieldsOf(error)?.message, error, message, msg, detail, fieldsOf(first)?.msg]
  return told.map((value) => textOf(value)).find(Boolean) ?? ''
}

function addressOf({ base_url, api_key }: Endpoint, path: string) {
  if (!/^https?:\/\//i.test(base_url) || !URL.canParse(base_url)) {
    throw new ModelFailure('API 地址需要以 http:// 或 https:// 开头')
  }
  const url = new URL(base_url)
  url.pathname = [...url.pathname.split('/').filter(Boolean), path].join('/')
  // fetch rejects credentials in an address, so they are sent as an Authorization header
  const login = url.username && Buffer.from(decodeURIComponent(`${url.username}:${url.password}`))
  url.username = ''
  url.password = ''
  const authorization = api_key ? `Bearer ${api_key}` : login && `Basic ${login.toString('base64')}`
  return { url: url.href, authorization }
}

/** One call to an OpenAI-style endpoint: its time limit, the words for its failure and its line in the diagnostics. */
export class ModelCall {
  readonly endpoint: Endpoint
  readonly signal: AbortSignal
  readonly habits: Habits
  tokens = { input_tokens: 0, cached_tokens: 0, output_tokens: 0 }
  readonly #service: Service
  readonly #request: EngineRequest
  readonly #begun: number
  readonly #timeout: AbortSignal
  #error = ''

  constructor(service: Service, endpoint: Endpoint, request: EngineRequest) {
    this.endpoint = endpoint
    this.habits = habitsOf(service.store, endpoint)
    this.#service = service
    this.#request = request
    this.#begun = service.now()
    this.#timeout = AbortSignal.timeout(request.timeoutMs ?? TIMEOUT_MS)
    this.signal = request.signal ? AbortSignal.any([request.signal, this.#timeout]) : this.#timeout
  }

  /** `plainerBody` is sent when the endpoint refuses the first body as malformed. */
  async post(path: string, body: object, plainerBody?: object): Promise<Response> {
    const { url, authorization } = addressOf(this.endpoint, path)
    const isForm = body instanceof FormData
    const response = await fetch(url, {
      method: 'POST',
      headers: {
        ...(!isForm && { 'content-type': 'application/json' }),
        ...(authorization && { authorization }),
      },
      body: isForm ? body : JSON.stringify(body),
      // The key must not follow a redirect to another host
      redirect: 'error',
      signal: this.signal,
    })
    if (response.ok) return response
    if (plainerBody && [400, 422].includes(response.status)) {
      await response.body?.cancel()
      return this.post(path, plainerBody)
    }
    throw await this.#refusalIn(response)
  }

  async #refusalIn(response: Response) {
    const { status } = response
    const answer = (await bytesOf(response)).toString()
    const { api_key } = this.endpoint
    const explained = explanationIn(answer).slice(0, LONGEST_EXPLANATION)
    const told = api_key ? explained.replaceAll(api_key, '…') : explained
    const reason = reasons.find(([words]) => words.test(told))?.[1] ?? status
    const message = refusals[reason] ?? `模型服务出错了（${status}）`
    return new EndpointRefusal(message, { status, answer, told })
  }

  /** Notes what went wrong and gives it in words for the user. */
  failed(cause: unknown): ModelFailure {
    const failure = cause instanceof ModelFailure ? cause : new ModelFailure(this.#wordsFor(cause), { cause })
    const detail = failure.cause instanceof Error ? ` (${failure.cause.message})` : ''
    this.#error = failure.message + detail
    return failure
  }

  end() {
    const { store, now } = this.#service
    const { account, purpose } = this.#request
    store.use(diagnostics).noteModelCall(account, {
      at: this.#begun,
      purpose,
      model: this.endpoint.model_id,
      milliseconds: now() - this.#begun,
      ...this.tokens,
      error: this.#error,
    })
  }

  async run<T>(work: (call: ModelCall) => Promise<T>): Promise<T> {
    try {
      return await work(this)
    } catch (cause) {
      throw this.failed(cause)
    } finally {
      this.end()
    }
  }

  #wordsFor(cause: unknown) {
    if (this.#request.signal?.aborted) return '已取消'
    if (this.#timeout.aborted) return '模型太久没有回答，请重试'
    return cause instanceof SyntaxError
      ? '看不懂模型服务的回答，请检查地址'
      : '连接不上模型服务，请检查网络和设置'
  }
}

/** The chunks of a body; fails when they come to more than any answer can need. */
export async function* chunksOf({ body }: Response): AsyncGenerator<Uint8Array> {
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > MAX_BYTES) throw new ModelFailure('模型的回答太大了')
    yield chunk
  }
}

export async function bytesOf(response: Response): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  for await (const chunk of chunksOf(response)) chunks.push(chunk)
  return Buffer.concat(chunks)
}

export const jsonOf = async (response: Response): Promise<unknown> =>
  JSON.parse((await bytesOf(response)).toString())
