/*
 * Answers an open chat's question whether its character should speak into the silence. Silence,
 * daily count, switches and balance are checked first, and only then is a model asked. Once it has
 * answered, the conversation is compared with its state before the call, and the fee, the plan
 * record and the chat line are stored in one transaction.
 */
import { Hono } from 'hono'
import * as v from 'valibot'
import { ignoreModelFailure } from '../../engines/engines.ts'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import { HistoryText, newestLines, TextId } from '../../guards/schemas.ts'
import { seededRandom } from '../../random.ts'
import type { Service } from '../../service.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { messages } from '../../store/chats/messages.ts'
import { plannedMessages } from '../../store/chats/plannedMessages.ts'
import { sharedMessages } from '../../store/chats/sharedMessages.ts'
import { spoken } from '../../writer/bubbles.ts'
import { followUp } from '../../writer/builtIn/builtIn.ts'
import type { Line } from '../../writer/scene.ts'
import { replyWriter } from '../../writer/writer.ts'
import { conversations } from '../chat/conversations.ts'
import { MessageId } from '../privateChat/replies.ts'
import { proactivePlans } from './plans.ts'
import { idleTime } from './times.ts'

/** The day's price covers these lines, so their number has a limit. */
const MOST_A_DAY = 12
const instruction =
  '聊天还开着，但安静了一会儿。你主动说一句：接着刚才的事，或者起一个新话题。不要催对方回复。'

/**
 * Exactly one agent is accepted. A talkativeness outside 0 to 1 doesn't refuse the request: it
 * falls back to undefined, and the stored character's value is used instead.
 */
const Check = v.object({
  agents: v.strictTuple([
    v.object({
      id: TextId,
      talkativeness: v.fallback(v.optional(v.pipe(v.number(), v.minValue(0), v.maxValue(1))), undefined),
    }),
  ]),
  history: v.optional(
    v.pipe(
      v.array(v.object({ type: v.string(), text: HistoryText, id: v.optional(MessageId) })),
      v.maxLength(50),
      v.transform((lines) => newestLines(lines, ({ text }) => text)),
    ),
    [],
  ),
  lastActivity: v.number(),
  knowsIds: v.optional(v.boolean(), false),
})

/** An open private chat that has gone quiet asks whether the agent wants to say something. */
export function idleTalk(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const history = store.use(messages)
  const shared = store.use(sharedMessages)
  const planned = store.use(plannedMessages)
  const plans = proactivePlans(service)
  const writer = replyWriter(service)
  const conversation = conversations(service)
  // Held in memory while a line is being written, so that a second request meanwhile gets
  // triggered false instead of a second model call.
  const writingNow = new Set<number>()

  const lastPlace = ({ id }: StoredCharacter) => history.latest(id, 1)[0]?.at

  async function speak(character: StoredCharacter, shown: Line[]) {
    const stored = conversation.linesOf(character)
    // The time of the newest stored line, undefined in an empty chat. Any line stored during the
    // model call changes it, and the answer is then dropped.
    const before = lastPlace(character)
    const text = await writer
      .say(character.account, conversation.sceneOf(character, shown.length ? shown : stored), {
        purpose: 'proactive',
        instruction,
        isUnasked: true,
        // The built-in writer needs the longer history to avoid repeating itself
        fallback: (scene) => followUp(stored.length ? { ...scene, lines: stored } : scene),
      })
      .catch(ignoreModelFailure)
    const content = spoken(text ?? '')
    // While a slow model wrote, the user may have taken the conversation up again
    if (!content || !records.byId(character.id) || lastPlace(character) !== before) return { content: '' }
    // mayWriteNow takes the day's fee, so it runs only once there is text to store: a failed or
    // discarded answer costs nothing. It also checks the switches again, which may have changed
    // during the call.
    return store.transaction(() => {
      if (!plans.mayWriteNow(character)) return { content: '' }
      // The record is added and marked sent in one step because nothing is left to deliver. Its
      // kind is what sentToday counts towards MOST_A_DAY.
      planned.markSent(planned.add(character.id, { kind: 'idle', due_at: now() }), 'idle', content, now())
      // Not pushed: the chat appends the line itself
      return {
        content,
        written: [history.add(character.id, 'assistant', content, {}, now(), { isDraft: true })],
      }
    })
  }

  const routes = new Hono<{ Variables: { account: number } }>()
  routes.post('/proactive', loggedIn, async (c) => {
    const { agents, history: shown, lastActivity, knowsIds } = await checkedBody(c, Check, { large: true })
    const character = records.findCharacter(c.get('account'), agents[0].id)
    if (!character) throw new Refusal(404, '没有这个角色')
    const talkativeness = agents[0].talkativeness ?? character.talkativeness
    // The seed holds the character and the last activity, so repeated requests during one silence
    // use the same seed instead of drawing a new waiting time.
    const wantsToSpeak =
      now() - lastActivity >= idleTime(talkativeness, seededRandom(`${character.id}/${lastActivity}`)) &&
      !writingNow.has(character.id) &&
      plans.sentToday(character, 'idle') < MOST_A_DAY &&
      plans.mayBeAsked(character)
    if (!wantsToSpeak) return c.json({ triggered: false, content: '' })

    // What another device has removed is still on this one's screen
    const isLeft = ({ id }: { id?: number }) => id === undefined || !shared.isRemoved(character.id, id)
    // The request has no time for the single lines, so each gets that of the last activity.
    const lines = shown.filter(isLeft).map(
      ({ type, text }): Line => ({
        role: type === 'user' ? 'user' : 'assistant',
        content: text,
        at: lastActivity,
      }),
    )
    // No await stands between the writingNow check and this add, so two requests can't both pass.
    // The finally below frees the character even when speak throws.
    writingNow.add(character.id)
    const said = await speak(character, lines).finally(() => writingNow.delete(character.id))
    // A client counts as knowing ids when it says so or when one of its shown lines carries one.
    // For the others the new line is handed to holdBack; when nothing was said, the list is empty.
    if (!knowsIds && !shown.some(({ id }) => id)) shared.holdBack(character.id, said.written ?? [])
    return c.json({ triggered: said.content !== '', ...said })
  })
  return routes
}
