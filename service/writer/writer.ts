import { setTimeout as sleep } from 'node:timers/promises'
import { engines } from '../engines/engines.ts'
import type { Service } from '../service.ts'
import { appSettings } from '../store/accounts/appSettings.ts'
import { followUp, greeting, reply, suggestions } from './builtIn/builtIn.ts'
import { consolation } from './consolation.ts'
import { followUpInstruction, greetingInstruction, promptFor } from './prompt.ts'
import { interventionFor } from './safety.ts'
import type { Scene } from './scene.ts'
import { unsigned, unsignedPieces } from './signature.ts'

/** Long enough for a model that thinks first, and shorter than the 120 s that the client waits. */
const REPLY_MS = 90_000

export interface WritingOptions {
  /** As the diagnostics show it. */
  purpose?: string
  signal?: AbortSignal
  timeoutMs?: number
  /** The character speaks of its own accord: after a failure such words pause for a while. */
  isUnasked?: boolean
  /** What the character is to do now, when that is more than answering the last line. */
  instruction?: string
  /** The words when no model is configured; the built-in writer's when missing. */
  fallback?: (scene: Scene) => string
}

/** About as long as someone takes to read, think and type a first short message. */
const pauseFor = (text: string) => Math.min(600 + 45 * (text.split('\n')[0] ?? '').length, 2600)

/** The built-in writer knows one character and one user, so it doesn't hear the others in a group. */
const withoutOthers = (scene: Scene): Scene => ({
  ...scene,
  lines: scene.lines.filter(({ speaker }) => !speaker || speaker === scene.character.name),
})

const builtInReply = (scene: Scene) => (scene.lines.at(-1)?.role === 'user' ? reply(scene) : followUp(scene))

/** Writes what characters say: by the configured model, else by the built-in writer. */
export function replyWriter(service: Service) {
  const settings = service.store.use(appSettings)
  const models = engines(service)

  async function afterTyping(text: string) {
    const pause = pauseFor(text) * service.settings.replyPace
    if (pause > 0) await sleep(pause)
    return text
  }

  const requestFor = (account: number, scene: Scene, options: WritingOptions) => ({
    account,
    purpose: options.purpose ?? 'chat',
    signal: options.signal,
    timeoutMs: options.timeoutMs ?? REPLY_MS,
    temperature: scene.character.temperature,
    messages: promptFor(scene, {
      contextLength: models.contextLength(account),
      instruction: options.instruction,
    }),
  })

  const ownWords = (scene: Scene, { fallback }: WritingOptions) =>
    fallback ? fallback(scene) : builtInReply(withoutOthers(scene))

  /** Something in the character's voice, in one piece and without a typing pause: a greeting, a comment, a letter. */
  async function say(account: number, scene: Scene, options: WritingOptions) {
    const { isUnasked } = options
    const request = { ...requestFor(account, scene, options), isUnasked }
    const text = await models.text({ ...request, fallback: () => ownWords(scene, options) })
    return unsigned(text, scene.character.name)
  }

  const unprompted =
    (purpose: string, instructionFor: (scene: Scene) => string, builtIn: (scene: Scene) => string) =>
    (account: number, scene: Scene) =>
      say(account, scene, {
        purpose,
        instruction: instructionFor(scene),
        isUnasked: true,
        fallback: () => builtIn(withoutOthers(scene)),
      })

  return {
    /** The reply to the last line, piece by piece; fails with words for the user. */
    async *reply(account: number, scene: Scene, options: WritingOptions = {}): AsyncGenerator<string> {
      const last = scene.lines.at(-1)
      if (last?.role === 'user' && interventionFor(last.content)) {
        yield await afterTyping(consolation(scene))
        return
      }
      const pieces = models.stream({
        ...requestFor(account, scene, options),
        fallback: () => afterTyping(ownWords(scene, options)),
      })
      yield* unsignedPieces(pieces, scene.character.name)
    },
    say,
    greeting: unprompted('greeting', greetingInstruction, greeting),
    followUp: unprompted('follow-up', followUpInstruction, followUp),
    suggestions,
    /** The user wants whole replies of this character in one message. */
    isUnsplit: (account: number, key: string) => Boolean(settings.read(account).chat_nosplit_agents?.[key]),
  }
}
