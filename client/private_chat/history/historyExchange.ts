import { ref, type ShallowRef } from 'vue'
import { idFromTime } from '../../../contract/chat/privateChat.ts'
import { listOf, numberOf, optionalNumber } from '../../../contract/fields.ts'
import { Refusal } from '../../shell/requests/replies.ts'
import { privateChatClient } from '../privateChatClient.ts'
import { askedRange, missingFrom, type ServiceCopy, settled, withKnownIds } from './difference.ts'
import type { historyStorage } from './historyStorage.ts'
import { messagesOf, newMessageId, type PrivateMessage, storedFormOf } from './privateMessage.ts'

declare global {
  interface Window {
    /** The agents whose history was handed to the service in this page load. */
    __agentHistoryImported?: Record<string, 1>
  }
}

/** Changes that follow each other closely go together. */
const TOGETHER_MS = 300
/** Until the next try while the character is writing, and when the service can't be reached. */
const WRITING_MS = 3000
const OFFLINE_MS = 30_000
const MOST_SENT = 2000
/** From the id of a reply's line in the service to that of the device's version, within the same millisecond. */
const OWN_VERSION = 500

interface Shared {
  agentId: string
  storage: ReturnType<typeof historyStorage>
  messages: ShallowRef<PrivateMessage[]>
  change: (list: PrivateMessage[]) => void
  /** Puts received messages in their places. */
  add: (list: PrivateMessage[], received: PrivateMessage[]) => PrivateMessage[]
}

/**
 * Keeps one agent's history the same on all devices, which meet in the service: it gets what is new and what was removed
 * here, and gives what is new and what was removed elsewhere. Whatever fails is made up for at the next exchange.
 */
export function historyExchange({ agentId, storage, messages, change, add }: Shared) {
  /** Messages that the service may not have in their present form. */
  const unsent = new Set<number>()
  /** The bubbles of a reply that is arriving. */
  const arriving = new Set<number>()
  /** Told to the service while its messages were on the way, which may still hold them. */
  let justRemoved = { removed: [] as number[], cleared: 0 }
  /** Another version of the service knows messages by role and time only. It gets the whole list, as it expects. */
  let knowsIds = true
  /** What such a service still gives, though it was removed here. It is told once. */
  const revived = { untold: [] as number[], told: new Set<number>() }
  /** A reply may still come: the service writes one, or hasn't been asked yet. */
  const isReplyDue = ref(true)
  let mustCompare = false
  let last: Promise<unknown> = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined

  function removedHere() {
    const waiting = storage.removals()
    const ids = new Set([...waiting.removed, ...justRemoved.removed])
    const cleared = Math.max(waiting.cleared, justRemoved.cleared)
    return ({ id }: PrivateMessage) => ids.has(id) || (id > 0 && id <= cleared)
  }

  const messagesFrom = (list: unknown) =>
    withKnownIds(messagesOf(list), messages.value, storage.removals().removed)

  /** Of a reply that holds removed words, the device keeps a version of its own without them. */
  function withoutRemovedWords(received: PrivateMessage[]): PrivateMessage[] {
    const { words, removed, cleared } = storage.removals()
    const texts = new Map(received.map((line) => [line, line.content]))
    const left = words.filter(({ after, words }) => {
      // Once: the same words in a later reply are another's
      const place = received.find(
        (line) => line.role === 'assistant' && line.id > after && texts.get(line)?.includes(words),
      )
      if (place) texts.set(place, texts.get(place)?.replace(words, () => '') ?? '')
      return !place
    })
    if (left.length === words.length) return received
    // The lines of a reply have one time, and keep their order
    const cut = new Set(received.filter((line) => texts.get(line) !== line.content).map(({ ts }) => ts))
    const replaced = received.filter(({ role, ts }) => role === 'assistant' && cut.has(ts))
    storage.setRemovals({ removed: [...removed, ...replaced.map(({ id }) => id)], cleared, words: left })
    const own = replaced.map((line) => ({
      ...line,
      id: line.id + OWN_VERSION,
      content: texts.get(line)?.trim() ?? '',
    }))
    for (const { id } of own) unsent.add(id)
    return [...received.filter((line) => !replaced.includes(line)), ...own].filter(
      ({ content, images }) => content || images?.length,
    )
  }

  function receive(received: PrivateMessage[], list = messages.value) {
    const isRemoved = removedHere()
    const missing = withoutRemovedWords(missingFrom(list, received).filter((message) => !isRemoved(message)))
    if (missing.length || list !== messages.value) change(add(list, missing))
  }

  /** Hands over what is new here. False when another device has the service's version of a reply already. */
  async function tell(): Promise<boolean> {
    const { removed, cleared } = storage.removals()
    const ready = messages.value.filter(({ instead, isUnsent }) => instead?.length !== 0 && !isUnsent)
    const open = ready.filter(({ id }) => unsent.has(id))
    if (!open.length && !(knowsIds ? removed.length || cleared : revived.untold.length)) return true
    // The bubbles of a reply go together
    const news = [...open.filter(({ instead }) => instead), ...open.filter(({ instead }) => !instead)]
    const sent = knowsIds ? news.slice(0, MOST_SENT) : ready
    const told = sent.map((message) => ({ ...storedFormOf(message), id: message.id }))
    const gone = [...new Set([...removed, ...revived.untold])]
    const reply = await privateChatClient.importHistory(agentId, told, gone, cleared)
    for (const id of revived.untold.splice(0)) revived.told.add(id)

    const refused = new Set(listOf(reply.refused, optionalNumber))
    const taken = new Set(sent.filter(({ id }) => !refused.has(id)))
    const replaced = [...taken].flatMap(({ instead = [] }) => instead)
    const waiting = storage.removals()
    const known = new Set(removed)
    // Another version may go on giving them, and then only these notes keep them away
    if (reply.refused)
      storage.setRemovals({
        ...waiting,
        removed: waiting.removed.filter((id) => !known.has(id)),
        cleared: waiting.cleared === cleared ? 0 : waiting.cleared,
      })
    justRemoved = {
      removed: [...justRemoved.removed, ...removed, ...replaced],
      cleared: Math.max(justRemoved.cleared, cleared),
    }
    for (const message of messages.value)
      if (taken.has(message) || refused.has(message.id)) unsent.delete(message.id)
    if (refused.size || replaced.length)
      change(
        messages.value
          .filter(({ id, instead }) => !refused.has(id) || instead)
          .map((message) => {
            // Until the service's version of the reply has come, the bubbles stand like one that was cut off
            if (refused.has(message.id)) return { ...message, instead: [] }
            return taken.has(message) ? { ...message, instead: undefined } : message
          }),
      )
    const isWhole = !sent.some(({ id, instead }) => instead && refused.has(id))
    return open.length > sent.length ? (await tell()) && isWhole : isWhole
  }

  async function compare() {
    mustCompare = true
    // First, since the service keeps its own version of a reply once it has given it away
    const replies = messages.value.filter(({ instead }) => instead?.length)
    for (const { id } of replies) unsent.add(id)
    if (replies.length) await tell()

    justRemoved = { removed: [], cleared: 0 }
    const reply = await privateChatClient.history(agentId, askedRange(messages.value))
    const copy: ServiceCopy = {
      messages: messagesFrom(reply.messages),
      from: numberOf(reply.from),
      isWriting: typeof reply.isWriting === 'boolean' ? reply.isWriting : undefined,
    }
    knowsIds = copy.isWriting !== undefined
    revived.untold = knowsIds
      ? []
      : copy.messages.filter(removedHere()).flatMap(({ id }) => (revived.told.has(id) ? [] : id))
    const { list, fresh } = settled(messages.value, copy, (id) => arriving.has(id))
    receive(copy.messages, list)
    isReplyDue.value = copy.isWriting === true
    if (!copy.isWriting) storage.setRemovals({ ...storage.removals(), words: [] })
    // A service that doesn't keep this chat would be sent all of it at every look
    const isNews = knowsIds || !window.__agentHistoryImported?.[agentId]
    if (isNews) for (const { id } of fresh) unsent.add(id)
    const isWhole = await tell()
    window.__agentHistoryImported = { ...window.__agentHistoryImported, [agentId]: 1 }
    mustCompare = copy.isWriting === true || !isWhole
    if (mustCompare) soon(isWhole ? WRITING_MS : undefined)
  }

  async function tellOrCompare() {
    if (mustCompare || !(await tell())) await compare()
  }

  /** One exchange at a time, and another one later when the service couldn't be reached. */
  function inTurn(work: () => Promise<void>) {
    const done = last.then(work).catch((failure: unknown) => {
      if (!(failure instanceof Refusal)) soon(OFFLINE_MS)
    })
    last = done
    return done
  }

  function soon(ms = TOGETHER_MS) {
    clearTimeout(timer)
    timer = setTimeout(() => void inTurn(tellOrCompare), ms)
  }

  return {
    arriving,
    isReplyDue,
    messagesFrom,
    /** Made from the time alone where the service knows no ids: after its update it makes the same one. */
    newId: (ts: number) => (knowsIds ? newMessageId(ts) : idFromTime(ts)),
    receive,
    compare: () => inTurn(compare),
    /** Hands over changed messages, and whatever was removed. */
    tellSoon(changed: PrivateMessage[] = []) {
      for (const { id } of changed) unsent.add(id)
      mustCompare ||= !knowsIds && !changed.length // To see which removed messages the service has
      soon()
    },
    /** For a reply that broke off: the service may have all of it. */
    compareSoon() {
      mustCompare = true
      soon()
    },
  }
}
