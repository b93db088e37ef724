import type * as v from 'valibot'
import type { Service } from '../service.ts'
import type { Endpoint, EngineKind } from '../settings.ts'
import { type EngineRequest, ModelCall } from './call.ts'
import { type Completion, complete, type ModelMessage, wholeText } from './chat.ts'
import { checkedJson } from './checkedJson.ts'
import { isDeclined } from './declined.ts'
import { endpointFor } from './endpoints.ts'
import { ModelFailure } from './failure.ts'
import {
  type Drawing,
  dataAddressOf,
  drawPicture,
  recognize,
  type Sound,
  type Speech,
  synthesize,
} from './media.ts'
import { unlessPaused } from './pauses.ts'
import { contextLengthOf } from './window.ts'

export type { ModelMessage } from './chat.ts'
export { ignoreModelFailure, ModelFailure } from './failure.ts'
export type { Sound, Speech } from './media.ts'

interface WithFallback<T> extends EngineRequest {
  /**
   * Used when no model of this kind is configured: the feature's own text, or a local engine. Never used when a
   * configured model fails, since the user should see that failure.
   */
  fallback?: () => T | Promise<T>
}

type TextRequest<T = string> = WithFallback<T> & Completion & { messages: ModelMessage[] }

interface WholeRequest extends TextRequest {
  /** Nobody waits for the answer. After a failure the next such requests of this purpose fail without a call. */
  isUnasked?: boolean
}

const notConfigured: Record<EngineKind, string> = {
  text: '还没有配置对话模型',
  vision: '还没有配置识图模型',
  picture: '还没有配置生图模型',
  speech: '还没有配置语音合成模型',
  recognition: '还没有配置语音识别模型',
}

/** The single entry point to all models. Every failure is thrown as a `ModelFailure`. */
export function engines(service: Service) {
  async function withoutModel<T>(kind: EngineKind, { fallback }: WithFallback<T>): Promise<T> {
    if (!fallback) throw new ModelFailure(notConfigured[kind])
    return fallback()
  }

  function use<T>(
    kind: EngineKind,
    request: WithFallback<T>,
    work: (call: () => ModelCall, endpoint: Endpoint) => Promise<T>,
  ) {
    const endpoint = endpointFor(service, request.account, kind)
    return endpoint
      ? work(() => new ModelCall(service, endpoint, request), endpoint)
      : withoutModel(kind, request)
  }

  return {
    isConfigured: (account: number, kind: EngineKind = 'text') =>
      Boolean(endpointFor(service, account, kind)),

    /** The window of the account's chat model, in tokens. */
    contextLength: (account: number) => contextLengthOf(endpointFor(service, account, 'text')),

    text: (request: WholeRequest) =>
      use('text', request, (call, { base_url, model_id }) => {
        const { account, purpose, isUnasked, signal } = request
        const write = async () => {
          const text = await wholeText(complete(call(), request))
          if (isDeclined(text)) throw new ModelFailure('模型拒绝了这次请求')
          return text
        }
        const work = JSON.stringify([account, purpose, base_url, model_id])
        return isUnasked ? unlessPaused(service, work, write, signal) : write()
      }),

    /** The answer piece by piece; a fallback's comes as one. Leaving the loop ends the call. */
    async *stream(request: TextRequest): AsyncGenerator<string> {
      const endpoint = endpointFor(service, request.account, 'text')
      if (endpoint) yield* complete(new ModelCall(service, endpoint, request), request)
      else yield await withoutModel('text', request)
    },

    /** An answer that fits the schema, whose shape the messages describe. A model that misses it is asked once more. */
    json: <T>(schema: v.GenericSchema<unknown, T>, request: TextRequest<NoInfer<T>>): Promise<T> =>
      use<T>('text', request, async (call) => {
        const answer = await wholeText(complete(call(), request))
        const first = checkedJson(schema, answer)
        if ('value' in first) return first.value
        const messages: Completion['messages'] = [
          ...request.messages,
          { role: 'assistant', content: answer },
          { role: 'user', content: `上面的回答不能用（${first.problem}）。请按要求重新回答，只输出 JSON。` },
        ]
        const second = checkedJson(schema, await wholeText(complete(call(), { ...request, messages })))
        if ('value' in second) return second.value
        throw new ModelFailure('模型的回答格式不对，请重试')
      }),

    /** What the vision model answers about pictures. A local reader of screenshots is passed as the fallback. */
    look: (request: WithFallback<string> & { prompt: string; pictures: Uint8Array[] }) =>
      use('vision', request, (call) => {
        const content = [
          { type: 'text' as const, text: request.prompt },
          ...request.pictures.map((bytes) => ({
            type: 'image_url' as const,
            image_url: { url: dataAddressOf(bytes) },
          })),
        ]
        return wholeText(complete(call(), { messages: [{ role: 'user', content }] }))
      }),

    /** The bytes of a PNG, JPEG, GIF or WebP. */
    draw: (request: WithFallback<Uint8Array> & Drawing) =>
      use('picture', request, (call) => call().run((running) => drawPicture(running, request))),

    /** A local voice is passed as the fallback. */
    speak: (request: WithFallback<Sound> & Speech) =>
      use('speech', request, (call) =>
        call().run((running) => synthesize(running, request, service.settings.speechVoice)),
      ),

    transcribe: (request: WithFallback<string> & { audio: Sound }) =>
      use('recognition', request, (call) => call().run((running) => recognize(running, request.audio))),

    /** Asks a model that isn't stored yet for a greeting; its first words are enough. */
    async probe(endpoint: Endpoint, request: EngineRequest) {
      const call = new ModelCall(service, endpoint, request)
      for await (const _piece of complete(call, { messages: [{ role: 'user', content: '你好' }] })) return
    },
  }
}
