import type { SkillSendReply } from '../../../contract/chat/chat.ts'
import { CALL_TURN_PREFIX } from '../../../contract/chat/speech.ts'
import { engines, ModelFailure } from '../../engines/engines.ts'
import { cardBag } from '../../money/cardBag.ts'
import { chatPlaceOf, chatTurnBill } from '../../money/chatTurn.ts'
import { paidWork } from '../../money/paidWork.ts'
import { scheduler } from '../../scheduler.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { characters, type StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { forgottenMemories } from '../../store/chats/forgottenMemories.ts'
import { memoryBooks } from '../../store/chats/memoryBooks.ts'
import { extrasOf, type MessageExtras, messages } from '../../store/chats/messages.ts'
import { stampOf } from '../../store/chats/stamps.ts'
import { type Turn, turns } from '../../store/chats/turns.ts'
import { MEMORY_JOB, TURNS_PER_CALL, unreadTurns } from '../../store/chats/unreadTurns.ts'
import type { Store } from '../../store/store.ts'
import { DAY_MS, MINUTE_MS } from '../../time.ts'
import { bubblesOf, spoken } from '../../writer/bubbles.ts'
import { factsIn } from '../../writer/facts.ts'
import { countPictures } from '../../writer/markup.ts'
import { interventionFor } from '../../writer/safety.ts'
import type { Line, PromptSection } from '../../writer/scene.ts'
import { callSection, voiceMessageSection, withVoiceFlags } from '../../writer/voiceReplies.ts'
import { replyWriter, type WritingOptions } from '../../writer/writer.ts'
import { lifeKeeper } from '../life/keeper.ts'
import { characterView, isAside } from './characterView.ts'

const KEPT_TURNS_MS = DAY_MS
/** Longer than any reply takes. */
const LOST_AFTER_MS = 10 * MINUTE_MS

interface UserTurn {
  id: string
  text: string
  search: boolean
  extras: MessageExtras
  /** The message's place, where the device has given it one. */
  at?: number
  /** Credits on top of the price of a turn. */
  surcharge?: number
}

interface AnswerOptions extends Pick<WritingOptions, 'purpose' | 'instruction' | 'fallback'> {
  /** The user's message stays in the conversation when the reply fails. */
  keepsMessage?: boolean
  /** Receives the reply piece by piece, unless another request has already started it. */
  onPiece?: (piece: string) => void
  /** What the character sees in place of the stored lines. */
  lines?: (stored: Line[]) => Line[]
  /** As in the scene; a call always is. */
  isTextOnly?: boolean
  /** In place of the rules for voice messages and calls. */
  sections?: PromptSection[]
}

type Accepted = { done: true } | { done: false; need: number; credits: number }

/** What a request for an answer gets. */
interface Answer extends SkillSendReply {
  /** The places of an agent's reply. */
  written?: number[]
}

interface Writing {
  /** What the character has written so far. */
  text: string
  /** The turn that it answers. */
  turn?: string
  /** The turn whose reply the user has begun to read. */
  read?: string
  replies: Map<string, Promise<Answer>>
  last: Promise<unknown>
}

/** Replies being written, by character: they outlive the requests that asked for them. */
const writingNow = (_store: Store) => new Map<number, Writing>()

const isCallTurn = ({ client_msg_id }: Turn) => client_msg_id.startsWith(CALL_TURN_PREFIX)

export function conversations(service: Service) {
  const { store, now } = service
  const records = store.use(characters)
  const history = store.use(messages)
  const sent = store.use(turns)
  const known = store.use(facts)
  const money = paidWork(service)
  const billOf = (character: StoredCharacter) =>
    chatTurnBill(service, character.account, chatPlaceOf(character))
  const open = store.use(writingNow)
  const writer = replyWriter(service)
  const life = lifeKeeper(service)
  const { isAutomatic } = store.use(memoryBooks)
  const { sceneOf, linesOf, linesFor, lookUp, seenIn } = characterView(service)

  function remember(character: number, at: number, text: string) {
    for (const fact of factsIn(text, now())) known.add(character, { ...fact, at })
  }

  /** Remembers what the patterns find in a stored message, and leaves it to be read by a model. */
  function listen({ id, account }: StoredCharacter, at: number, text: string) {
    remember(id, at, text)
    if (!engines(service).isConfigured(account) || !isAutomatic(account)) return
    // The first of them is about to leave the prompt
    if (store.use(unreadTurns).note(id, at, now()) >= TURNS_PER_CALL)
      store.afterwards(() => scheduler(service).hurry(MEMORY_JOB))
  }

  /** Keeps the reply, if the turn still stands: the user may have cleared the conversation meanwhile. */
  function settle(character: StoredCharacter, turn: Turn, text: string, written: string[]): Answer {
    return store.transaction(() => {
      if (!sent.find(character.id, turn.client_msg_id)) return { reply: '' }
      const said = history.find(character.id, turn.at)
      const flagged = withVoiceFlags(written, { text, isSpoken: !!said && extrasOf(said).type === 'voice' })
      const bubbles = flagged.map((bubble) => bubble.text)
      const shared = { isAside: isAside(character, turn.client_msg_id), isDraft: character.kind === 'agent' }
      const places = flagged.map((bubble) => {
        const voice = (bubble.voice && !isCallTurn(turn)) || undefined // A call has spoken it already
        return history.add(character.id, 'assistant', bubble.text, { voice }, now(), shared)
      })
      const at = places.at(-1)
      if (said && !store.use(forgottenMemories).isTakenBack(character.account, said.content, turn.at / 1000))
        listen(character, turn.at, said.content)
      records.touch(character.id, now())
      store.use(usage).count(character.account, character.kind === 'agent' ? 'agent_chat' : 'chat', now())
      store.use(usage).count(character.account, 'picture', now(), countPictures(written.join('\n')))
      life.chatted(character.account, character.key)
      const intervention = interventionFor(text)
      // Only the send of a skill chat can show that a card has run out
      const showsCardEnd = character.kind !== 'agent' && !isCallTurn(turn) && !intervention
      const reply: Answer = {
        reply: bubbles.join('\n'),
        written: character.kind === 'agent' ? places : undefined,
        assistant_ts: at === undefined ? undefined : stampOf(at),
        big_event: life.pendingEvent(character.account, character.key) ?? undefined,
        chatcard_just_expired: showsCardEnd ? cardBag(service).justExpired(character.account) : undefined,
        ...(intervention && {
          type: 'safety_intervention',
          safety: { ...intervention, ai_reply: bubbles.join('').slice(0, 120) },
        }),
      }
      sent.answer(character.id, turn.client_msg_id, JSON.stringify(reply))
      sent.forgetBefore(character.id, (now() - KEPT_TURNS_MS) * 1000)
      return reply
    })
  }

  /** Refunds the turn. With `isAwaited` a request is waiting, so the message is removed too and can be sent again. */
  function takeBack(character: StoredCharacter, turn: Turn, isAwaited = true) {
    store.transaction(() => {
      if (!sent.find(character.id, turn.client_msg_id)) return
      sent.remove(character.id, turn.client_msg_id)
      if (isAwaited) history.remove(character.id, turn.at)
      money.refund(character.account, { ...billOf(character), price: turn.price })
    })
  }

  async function write(
    characterId: number,
    id: string,
    writing: Writing,
    options: AnswerOptions,
  ): Promise<Answer> {
    const character = records.byId(characterId)
    const turn = sent.find(characterId, id)
    if (!character || !turn) return { reply: '' }
    if (turn.answer !== null) return JSON.parse(turn.answer) as Answer
    const stored = linesFor(character, turn)
    const lines = options.lines?.(stored) ?? stored
    const said = lines.at(-1)
    const text = said?.content ?? ''
    writing.turn = id
    try {
      if (said) said.seen = await seenIn(character, turn, said)
      const found = turn.search ? await lookUp(character, turn, text) : undefined
      const scene = sceneOf(character, lines, found)
      const sections = options.sections ?? [isCallTurn(turn) ? callSection : voiceMessageSection]
      scene.sections = [...(scene.sections ?? []), ...sections]
      scene.isTextOnly = options.isTextOnly || isCallTurn(turn)
      let reply = ''
      for await (const piece of writer.reply(character.account, scene, options)) {
        if (options.onPiece) writing.read = id
        options.onPiece?.(piece)
        reply += piece
        writing.text = reply
      }
      const bubbles = bubblesOf(reply, writer.isUnsplit(character.account, character.key))
      if (bubbles.length === 0) throw new ModelFailure('模型没有给出回答，请重试')
      return settle(character, turn, text, bubbles)
    } catch (failure) {
      takeBack(character, turn, !options.keepsMessage)
      throw failure
    } finally {
      writing.text = ''
    }
  }

  /** Writes one reply at a time for each character, and each only once however many requests ask for it. */
  function answer(character: number, id: string, options: AnswerOptions = {}): Promise<Answer> {
    const writing = open.get(character) ?? { text: '', replies: new Map(), last: Promise.resolve() }
    open.set(character, writing)
    const begun = writing.replies.get(id)
    if (begun) return begun
    const reply = writing.last.then(() => write(character, id, writing, options))
    writing.replies.set(id, reply)
    writing.last = reply
      // The requester gets the failure; the queue goes on
      .catch(() => {})
      .then(() => {
        writing.replies.delete(id)
        if (writing.replies.size === 0) open.delete(character)
      })
    return reply
  }

  return {
    sceneOf,
    linesOf,
    remember,
    listen,
    suggestions: (character: StoredCharacter) => writer.suggestions(sceneOf(character, linesOf(character))),
    /** Writes the user's message and takes its price, both or neither; a turn that is known already is left as it is. */
    accept: (
      character: StoredCharacter,
      { id, text, search, extras, at: place, surcharge = 0 }: UserTurn,
    ): Accepted =>
      store.transaction(() => {
        if (sent.find(character.id, id)) return { done: true }
        const bill = billOf(character)
        // A user in distress is answered even without credits
        const price = interventionFor(text) ? 0 : bill.price + surcharge
        if (!money.charge(character.account, { ...bill, price })) {
          return { done: false, need: price, credits: money.balance(character.account) }
        }
        const at = place
          ? history.addAt(character.id, text, extras, place)
          : history.add(character.id, 'user', text, { ...extras, client_msg_id: id }, now(), {
              isAside: isAside(character, id),
            })
        sent.add(character.id, { client_msg_id: id, at, price, search: search ? 1 : 0 })
        return { done: true }
      }),
    answer,
    isWriting: (character: number) => open.has(character),
    /**
     * Cancels the open turns of messages that the caller is about to remove, and refunds them. A reply that the user has
     * begun to read stays paid.
     */
    withdraw(character: StoredCharacter, isRemoved = (_at: number) => true) {
      const read = open.get(character.id)?.read
      for (const turn of sent.open(character.id).filter(({ at }) => isRemoved(at))) {
        if (turn.client_msg_id === read) sent.remove(character.id, read)
        else takeBack(character, turn, false)
      }
    },
    /**
     * The text written so far for the character's open turns; undefined when there are none. If a reply fails, its message
     * stays here, unless the device keeps it to send it again.
     */
    pending(character: number, kept: string[] = []): string | undefined {
      const owed = sent.open(character)
      // Resumes replies that a restart interrupted
      for (const { client_msg_id } of owed)
        answer(character, client_msg_id, { keepsMessage: !kept.includes(client_msg_id) }).catch(() => {})
      if (owed.length === 0) return undefined
      const writing = open.get(character)
      const words = spoken(writing?.text ?? '').replaceAll('[VOICE]', '')
      if (writing && words) writing.read = writing.turn
      return words || '…'
    },
    /** A private chat never asks for pending replies, so an agent's turn that a crash interrupted is given back. */
    refundLost(id: number) {
      const character = records.byId(id)
      if (character?.kind !== 'agent' || open.has(id)) return
      // The time may be the client's, whose clock can be ahead
      for (const turn of sent.open(id))
        if (Math.abs(now() - turn.at / 1000) > LOST_AFTER_MS) takeBack(character, turn, false)
    },
  }
}

export function refundLostTurns(service: Service) {
  const jobs = scheduler(service)
  jobs.every('lost turns', MINUTE_MS, () =>
    jobs.forEach('lost turns', service.store.use(turns).owing(), (id) =>
      conversations(service).refundLost(id),
    ),
  )
}
