import type { Service } from '../service.ts'
import { appSettings } from '../store/appSettings.ts'
import { followUp, greeting, reply, suggestions } from './builtIn/builtIn.ts'
import { consolation } from './consolation.ts'
import { askModel } from './model.ts'
import { followUpInstruction, greetingInstruction, promptFor } from './prompt.ts'
import { interventionFor } from './safety.ts'
import type { Scene } from './scene.ts'

const REPLY_MS = 90_000
const GREETING_MS = 20_000

/** About as long as someone takes to read, think and type a first short message. */
const pauseFor = (text: string) => Math.min(600 + 45 * (text.split('\n')[0] ?? '').length, 2600)

/** Writes what characters say: by the model that the account has configured, else by the built-in writer. */
export function replyWriter(service: Service) {
  const settings = service.store.use(appSettings)
  const model = (account: number) => settings.activeModel(account)

  async function* written(text: string) {
    const pause = pauseFor(text) * service.settings.replyPace
    if (pause > 0) await new Promise((resolve) => setTimeout(resolve, pause))
    yield text
  }

  /** Something that the character says unasked. Nothing is lost when a model fails here. */
  async function unasked(
    account: number,
    scene: Scene,
    instruction: string,
    ownWords: (scene: Scene) => string,
  ) {
    const configured = model(account)
    if (!configured) return ownWords(scene)
    let text = ''
    const messages = [...promptFor(scene, configured), { role: 'system' as const, content: instruction }]
    const { temperature } = scene.character
    for await (const piece of askModel(service, configured, { messages, temperature, within: GREETING_MS })) {
      text += piece
    }
    return text
  }

  return {
    /** The reply to the last line, piece by piece; fails with words for the user. */
    async *reply(account: number, scene: Scene): AsyncGenerator<string> {
      const text = scene.lines.at(-1)?.content ?? ''
      const configured = model(account)
      if (interventionFor(text)) yield* written(consolation(scene))
      else if (!configured) yield* written(reply(scene))
      else {
        const messages = promptFor(scene, configured)
        const { temperature } = scene.character
        yield* askModel(service, configured, { messages, temperature, within: REPLY_MS })
      }
    },
    greeting: (account: number, scene: Scene) => unasked(account, scene, greetingInstruction, greeting),
    followUp: (account: number, scene: Scene) => unasked(account, scene, followUpInstruction, followUp),
    suggestions,
    /** The user wants whole replies of this character in one message. */
    isUnsplit: (account: number, key: string) => settings.read(account).chat_nosplit_agents?.[key] === true,
  }
}
