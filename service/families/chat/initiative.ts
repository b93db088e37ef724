import { ModelFailure } from '../../engines/engines.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { proactiveSwitches } from '../../store/chats/proactiveSwitches.ts'
import { stampOf } from '../../store/chats/stamps.ts'
import { turns } from '../../store/chats/turns.ts'
import { HOUR_MS, MINUTE_MS } from '../../time.ts'
import { bubblesOf } from '../../writer/bubbles.ts'
import type { Scene } from '../../writer/scene.ts'
import { replyWriter } from '../../writer/writer.ts'
import { conversations } from './conversations.ts'

/** The earliest time for an unprompted follow-up. After `quietTime` a greeting is sent instead. */
const followUpAfter = 12 * MINUTE_MS
const followUpSpread = 40 * MINUTE_MS
const quietTime = 6 * HOUR_MS

/** The characters of whom a model is writing unasked words: an open chat asks again before a slow one has answered. */
const writingNow = (_store: Service['store']) => new Set<number>()

interface FollowUp {
  fired: boolean
  ts?: string
  text?: string
  /** The places of the messages. */
  written?: number[]
}

/** What characters say of their own accord. */
export function initiative(service: Service) {
  const { store, now } = service
  const history = store.use(messages)
  const records = store.use(characters)
  const sent = store.use(turns)
  const switches = store.use(proactiveSwitches)
  const writer = replyWriter(service)
  const conversation = conversations(service)
  const writing = store.use(writingNow)

  type Write = (account: number, scene: Scene) => Promise<string>

  async function say(character: StoredCharacter, write: Write, isPushed = false) {
    if (writing.has(character.id) || switches.of(character.id).is_blocked) return
    writing.add(character.id)
    return sayNow(character, write, isPushed).finally(() => writing.delete(character.id))
  }

  async function sayNow(character: StoredCharacter, write: Write, isPushed: boolean) {
    const before = history.latest(character.id, 1)[0]?.at
    const scene = conversation.sceneOf(character, conversation.linesOf(character))
    const text = await write(character.account, scene).catch((failure) => {
      // Nobody waits for it: a model that fails stays silent
      if (failure instanceof ModelFailure) return ''
      throw failure
    })
    // Dropped if a message arrived meanwhile
    if (!records.byId(character.id) || history.latest(character.id, 1)[0]?.at !== before) return
    const bubbles = bubblesOf(text, writer.isUnsplit(character.account, character.key))
    if (bubbles.length === 0) return
    return store.transaction(() => {
      const written = bubbles.map((bubble) =>
        isPushed
          ? history.push(character.id, bubble, {}, now())
          : history.add(character.id, 'assistant', bubble, {}, now(), {
              isDraft: character.kind === 'agent',
            }),
      )
      return { text: bubbles.join('\n'), ts: stampOf(written.at(-1) ?? 0), written }
    })
  }

  return {
    /** A greeting after a quiet time; undefined when there was none. */
    async greet(character: StoredCharacter) {
      const last = history.latest(character.id, 1)[0]
      if (last && now() - last.at / 1000 < quietTime) return
      return say(character, writer.greeting)
    },

    /**
     * Once after each exchange that ended a while ago, by day. An open chat also learns here of other messages that it has
     * yet to fetch, such as one that the user set for this minute.
     */
    async followUp(character: StoredCharacter): Promise<FollowUp> {
      if (sent.open(character.id).length) return { fired: false } // The chat is busy with its reply
      if (history.countPushedAfter(character.id, character.readUntil)) return { fired: true }
      const asked = history.lastOf(character.id, 'user')
      const since = asked ? history.after(character.id, asked.at, 50) : []
      const last = since.at(-1)
      const time = new Date(now()).getHours()
      if (!last || time < 8 || time >= 23) return { fired: false }
      const quiet = now() - last.at / 1000
      const wait = followUpAfter + seededRandom(`${character.id}/${last.at}`)() * followUpSpread
      const hasAdded = since.some(({ at }, place) => at - (since[place - 1]?.at ?? at) > followUpAfter * 1000)
      if (quiet < wait || quiet > quietTime || hasAdded) return { fired: false }
      const said = await say(character, writer.followUp, true)
      return said ? { fired: true, ...said } : { fired: false }
    },
  }
}
