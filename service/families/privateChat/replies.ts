/*
 * Checks a chat request and answers it as a stream of events, by one of two paths. A character
 * stored for the account goes through `conversation`, which accepts the turn under an id before
 * the stream opens and then answers it by that id. A trial, or a character known only from the
 * request, goes straight to the writer inside `pay.stream`, and no turn is kept. Both paths first
 * let `turnOf` decide which text is being answered and which lines count as history. Emptiness and
 * bans are checked before either path, so neither a turn nor a trial line is used up by a request
 * that fails them.
 */
import type { Context } from 'hono'
import * as v from 'valibot'
import { type Agent, agentOf } from '../../../contract/characters/agent.ts'
import { LONGEST_MESSAGE } from '../../../contract/chat/chat.ts'
import { MUSIC_TURN_PREFIX, type PrivateChatStreamEvent } from '../../../contract/chat/privateChat.ts'
import { type Shortfall, TOO_FEW_CREDITS } from '../../../contract/money/moneyReplies.ts'
import { PICTURE_SURCHARGE } from '../../../contract/money/prices.ts'
import { sendDataLines } from '../../dataLines.ts'
import { refuseDeleted } from '../../guards/deletedCharacter.ts'
import { Refusal } from '../../guards/refusal.ts'
import { requestId } from '../../guards/repeats.ts'
import { HistoryText, newestLines, textUpTo } from '../../guards/schemas.ts'
import { chatPlaceOf, chatTurnBill } from '../../money/chatTurn.ts'
import { paidWork } from '../../money/paidWork.ts'
import type { Service } from '../../service.ts'
import { appSettings } from '../../store/accounts/appSettings.ts'
import { describeAgent } from '../../store/characters/characterRecord.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { sharedMessages } from '../../store/chats/sharedMessages.ts'
import { turns } from '../../store/chats/turns.ts'
import { interventionFor } from '../../writer/safety.ts'
import type { Line, PromptSection } from '../../writer/scene.ts'
import { replyWriter } from '../../writer/writer.ts'
import { conversations } from '../chat/conversations.ts'
import { songTalk } from '../music/songTalk.ts'
import { type TrialLine, takeTrialLine } from '../plaza/trials.ts'
import { chatBans } from '../safety/chatBans.ts'
import { isOwnSticker, ownStickers } from '../stickers/ownStickers.ts'
import { earlierLines } from './lines.ts'

/** The store counts microseconds, which have to stay safe integers. */
export const LATEST_TIME = 9e12
/**
 * The upper bound is 9e15, just under the largest safe integer of about 9.007e15, so a valid id
 * can be compared and stored exactly.
 */
export const MessageId = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(LATEST_TIME * 1000))

const Text = textUpTo(LONGEST_MESSAGE)
const Name = textUpTo(200)
/**
 * Any string other than `user` counts as the assistant, so an unfamiliar role is accepted and not
 * refused.
 */
export const Role = v.pipe(
  v.string(),
  v.transform((role): Line['role'] => (role === 'user' ? 'user' : 'assistant')),
)

export const Quote = v.object({ role: Name, content: textUpTo(400) })

/**
 * `agent` is loose because a character that isn't stored is built from its other fields; a strict
 * object would lose them. The id may be a number, which is why it goes through `String` before
 * each lookup. More than 200 history lines or 30 images fail the check, while missing texts and
 * lists become empty ones.
 */
export const ChatRequest = v.object({
  agent: v.looseObject({ id: v.union([v.pipe(Name, v.minLength(1)), v.number()]) }),
  message: v.optional(Text, ''),
  history: v.optional(
    v.pipe(
      v.array(v.object({ role: Role, content: HistoryText, id: v.optional(MessageId) })),
      v.maxLength(200),
      v.transform((lines) => newestLines(lines, ({ content }) => content)),
    ),
    [],
  ),
  userName: v.optional(Name, ''),
  client_msg_id: v.optional(Name),
  images: v.optional(v.pipe(v.array(v.string()), v.maxLength(30)), []),
  sticker_id: v.optional(Name),
  reply_to: v.optional(Quote),
  music_context: v.optional(Text, ''),
  free_trial: v.optional(v.boolean(), false),
  message_id: v.optional(MessageId),
})
type ChatRequest = v.InferOutput<typeof ChatRequest>

/** A client that gives its message no id tells its time at the beginning of that of the send. */
const placeIn = (id: string) => Number(/^pc-([1-8]\d{12})-/.exec(id)?.[1]) * 1000 || undefined

/** A card reply has no id, and its `message` tells how to answer the card that ends the history. */
function turnOf({ client_msg_id, free_trial, history, message }: ChatRequest) {
  // Undefined for an empty history, which then takes the same way as one that ends with the
  // assistant: `message` is the text and the history stays whole.
  const last = history.at(-1)
  if (last?.role !== 'user') return { text: message, history, writing: {} }
  // For a history of A, B and a card from the user, with no id, no trial and the message "answer
  // briefly", the text is the card, the history is A and B, and "answer briefly" becomes the
  // instruction.
  const earlier = history.slice(0, -1)
  if (!client_msg_id && !free_trial)
    return { text: last.content, history: earlier, writing: { instruction: message } }
  // The history of the music chat ends with the message itself, which the character would hear twice
  const isRepeated = client_msg_id?.startsWith(MUSIC_TURN_PREFIX) && last.content === message
  // Outside the music chat a last line from the user stays in the history, even if it has the same
  // words as the message.
  return { text: message, history: isRepeated ? earlier : history, writing: {} }
}

/** Answers `PrivateChatRequest`s as streams. */
export function privateReplies(service: Service) {
  const { store, now } = service
  const shared = store.use(sharedMessages)
  const conversation = conversations(service)
  const writer = replyWriter(service)
  const pay = paidWork(service)

  // Either the character's own setting or the account's is enough to allow actions, so a character
  // can't switch off what the account has on. A section that doesn't apply keeps its title with an
  // empty text.
  function sectionsOf({ account, agent }: StoredCharacter, { music_context }: ChatRequest): PromptSection[] {
    const acts = agent?.splitAction || store.use(appSettings).read(account).split_action_messages
    return [
      { title: '动作', text: acts ? '可以写简短的动作和神态，放在全角括号（）里，括号里不加句号。' : '' },
      { title: '音乐', text: music_context },
    ]
  }

  /** The reply goes on when the reader leaves: a repeat with the same id then gets it whole, without a second charge. */
  function fromStored(c: Context, character: StoredCharacter, body: ChatRequest) {
    const { text, history, writing } = turnOf(body)
    const id = body.client_msg_id || requestId(c)
    const { images, sticker_id, message_id, reply_to } = body
    // Another device took the message back while this one repeated it
    if (message_id && shared.isRemoved(character.id, message_id))
      return sendDataLines<PrivateChatStreamEvent>(c, async (send) => send({ type: 'done' }))
    // Accepting comes before the stream, while a shortfall can still be answered with a status.
    // The place is the client's `message_id`, or else comes from the id: `pc-1700000000000-x`
    // gives 1700000000000000, and an id of another form gives undefined. The surcharge is added
    // once however many pictures there are, and not at all when every image is one of the
    // account's own stickers.
    const accepted = conversation.accept(character, {
      id,
      text,
      search: false,
      extras: {
        images: images.length ? images : undefined,
        stickers: ownStickers(service).labelsFor(character.account, sticker_id, images),
        replyTo: reply_to,
      },
      at: message_id ?? placeIn(id),
      surcharge: images.some((image) => !isOwnSticker(image)) ? PICTURE_SURCHARGE : 0,
    })
    if (!accepted.done) {
      const { need, credits } = accepted
      const shortfall: Shortfall = { error: TOO_FEW_CREDITS, need, credits }
      return c.json({ success: false, ...shortfall }, 403)
    }
    // Does nothing for a client that sent a `message_id`. For others it is called twice: with the
    // place of the message before the stream, and with those of the reply once it is written.
    const holdBack = (places: number[] = []) => {
      if (!message_id) shared.holdBack(character.id, places)
    }
    holdBack([store.use(turns).find(character.id, id)?.at ?? 0])
    return sendDataLines<PrivateChatStreamEvent>(c, async (send) => {
      let isStreamed = false
      const { reply, written, big_event, safety } = await conversation.answer(character.id, id, {
        ...writing,
        purpose: 'private-chat',
        keepsMessage: true,
        fallback: songTalk(text, body.music_context),
        sections: sectionsOf(character, body),
        // The last stored line is the message being answered, so it is kept out of the earlier
        // lines and added at the end; otherwise it would be told twice. With nothing stored both
        // slices are empty.
        lines: (stored) => [
          ...earlierLines(history, stored.slice(0, -1), now(), (line) =>
            shared.isRemoved(character.id, line),
          ),
          // A card is stored as the device shows it, and told as a sentence
          ...stored.slice(-1).map((line) => ({ ...line, content: text })),
        ],
        onPiece(content) {
          isStreamed = true
          send({ type: 'content', content })
        },
      })
      holdBack(written)
      // When no piece came through `onPiece`, the reply is sent here in one go. Without the flag a
      // streamed reply would be shown twice.
      if (!isStreamed && reply) send({ type: 'content', content: reply })
      if (big_event) send({ type: 'big_event', event: big_event })
      send({ type: 'done', written })
      // After `done`, since a notice makes the client drop text that isn't a bubble yet
      if (safety) send({ type: 'safety_intervention', ...safety })
    })
  }

  /** A character that this account doesn't hold speaks from the record in the request, and nothing is stored. */
  function visitorOf(account: number, agent: ChatRequest['agent'] | Agent): StoredCharacter {
    // The id 0 stands for a character without a row. A record that `agentOf` can't read becomes an
    // empty object, so the description is still built.
    return describeAgent({
      id: 0,
      account_id: account,
      key: String(agent.id),
      record: JSON.stringify(agentOf(agent) ?? {}),
      memory: '',
      auto_read: null,
      read_until: 0,
      extracted_until: 0,
      created_at: now(),
      updated_at: now(),
    })
  }

  function fromVisitor(c: Context, character: StoredCharacter, body: ChatRequest, trial?: TrialLine) {
    const { text, history, writing } = turnOf(body)
    const intervention = interventionFor(text)
    const bill = chatTurnBill(service, character.account, chatPlaceOf(character))
    // A trial line and a message that calls for an intervention are free. The price has to follow
    // `...bill` in the call below, or the bill's own price would replace the 0.
    const price = trial || intervention ? 0 : bill.price
    return pay.stream<PrivateChatStreamEvent>(c, { ...bill, price }, async (send, signal) => {
      const said: Line = { role: 'user', content: text, at: now(), images: body.images }
      // Nothing is stored for a visitor, so the earlier lines come from the request alone, and the
      // new message has to be last.
      const scene = conversation.sceneOf(character, [...earlierLines(history, [], now()), said])
      scene.sections?.push(...sectionsOf(character, body))
      scene.isTextOnly = trial !== undefined
      const options = { ...writing, purpose: 'private-chat', signal }
      try {
        for await (const content of writer.reply(character.account, scene, options))
          send({ type: 'content', content })
      } catch (failure) {
        if (!signal.aborted) trial?.giveBack() // The trial line still counts when the client disconnects early
        // Thrown on so that `pay.stream` learns of the failure; swallowed here, a broken reply
        // would go on to `done` like a finished one.
        throw failure
      }
      send({ type: 'done' })
      if (intervention) send({ type: 'safety_intervention', ...intervention })
    })
  }

  return (c: Context, account: number, body: ChatRequest) => {
    // A message of blanks counts as empty, but pictures alone are enough.
    if (!body.message.trim() && body.images.length === 0) throw new Refusal(400, '还没有写内容')
    const ban = chatBans(service).banFor(account, body.message)
    if (ban)
      return sendDataLines<PrivateChatStreamEvent>(c, async (send) =>
        send({ type: 'safety_intervention', ...ban }),
      )
    // Comes before the lookup, so a trial stays a trial even if the account holds a character with
    // this id. The character is built from the trial's own record, not from the one in the
    // request.
    if (body.free_trial) {
      const trial = takeTrialLine(service, account, String(body.agent.id))
      return fromVisitor(c, visitorOf(account, trial.agent), body, trial)
    }
    const stored = store.use(characters).findCharacter(account, String(body.agent.id))
    if (stored) return fromStored(c, stored, body)
    // Reached only when no stored character was found, and has to precede the next line, which
    // would otherwise let the request's record speak for a deleted character.
    refuseDeleted(service, account, String(body.agent.id))
    return fromVisitor(c, visitorOf(account, body.agent), body)
  }
}
