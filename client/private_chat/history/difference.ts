import { ID_DIGEST, timeOfId } from '../../../contract/chat/privateChat.ts'
import { liftImages, type PrivateMessage } from './privateMessage.ts'

/** The service's side of a private chat. */
export interface ServiceCopy {
  messages: PrivateMessage[]
  /** Before this id both sides are equal, and the service has left the messages out. */
  from: number
  /** The character is writing a reply; undefined when the service doesn't keep this chat. */
  isWriting?: boolean
}

/** How many of the last messages are always compared one by one. */
const COMPARED_END = 200
/** How far apart the service's time of a reply and the device's may lie. */
const NEAR_MS = 10 * 60_000

/** What to ask of the service: the end of a long chat, and the beginning only if the sums of its ids differ. */
export function askedRange(local: PrivateMessage[]) {
  const open = local.findIndex(({ instead, isOld }) => instead || isOld)
  const start = Math.min(open < 0 ? Infinity : open, local.length - COMPARED_END)
  const from = timeOfId(local[start]?.id ?? 0)
  if (!from) return local.length ? {} : { whole: 1 as const }
  // The service has no others
  const sent = local.slice(0, start).filter(({ id, isUnsent }) => timeOfId(id) < from && !isUnsent)
  return { from, sum: sent.reduce((sum, { id }) => sum + (id % ID_DIGEST), 0) }
}

/** Messages that come without an id are known by role and time, and those that were removed here by their time. */
export function withKnownIds(received: PrivateMessage[], local: PrivateMessage[], removed: number[]) {
  if (!received.some(({ isOld }) => isOld)) return received
  const gone = new Map(removed.map((id) => [timeOfId(id), id]))
  const known = new Map(local.map(({ id, role, ts }) => [`${role}|${ts}`, id]))
  return received.map((message) => {
    const { id, role, ts, isOld } = message
    return isOld ? { ...message, id: known.get(`${role}|${ts}`) ?? gone.get(ts) ?? id } : message
  })
}

/** The received messages that the list lacks. One without a time is known by its text. */
export function missingFrom(local: PrivateMessage[], received: PrivateMessage[]): PrivateMessage[] {
  // The list may be far longer than what was received, so its ids aren't gathered
  const ids = new Set(received.map(({ id }) => id))
  for (const { id, instead } of local) {
    ids.delete(id)
    if (instead) for (const other of instead) ids.delete(other)
  }
  const unknown = liftImages(received.filter(({ id }) => ids.has(id)))
  if (unknown.every(({ id }) => id)) return unknown
  const wordsOf = ({ content, images = [] }: PrivateMessage) => content.trim() || images.join()
  const texts = new Set(local.map(wordsOf))
  return unknown.filter((message) => {
    const isNew = message.id > 0 || !texts.has(wordsOf(message))
    texts.add(wordsOf(message))
    return isNew
  })
}

const spokenWords = ({ content }: PrivateMessage) =>
  content.replace(/!\[[^[\]]*\]\([^()]*\)|\[[^[\]]*\]|\s/g, '')

/**
 * Whether the service has a reply in its own words that the device holds as bubbles, which an older version of the client
 * stored or a lost connection cut off: these have no id in common with it, so they are known by their text and their time.
 */
function saidBy(messages: PrivateMessage[]) {
  const texts = new Map<number, string>()
  const spanOf = ({ ts }: PrivateMessage) => Math.floor(ts / NEAR_MS)
  for (const message of messages)
    if (message.role === 'assistant')
      for (const span of [-1, 0, 1].map((step) => spanOf(message) + step))
        texts.set(span, (texts.get(span) ?? '') + spokenWords(message))
  return (message: PrivateMessage) =>
    message.role === 'assistant' && (texts.get(spanOf(message))?.includes(spokenWords(message)) ?? false)
}

/** The id of the last reply, 0 before the first. */
export const lastReplyIn = (messages: PrivateMessage[]) =>
  messages.findLast(({ role }) => role === 'assistant')?.id ?? 0

/**
 * The device's list after a look at the service's: without the messages for which the service has better ones. `fresh` are
 * those that it lacks. A reply that is `arriving` is left alone.
 */
export function settled(local: PrivateMessage[], copy: ServiceCopy, isArriving: (id: number) => boolean) {
  const ids = new Set(copy.messages.map(({ id }) => id))
  const isSaid = saidBy(missingFrom(local, copy.messages))
  const lastReply = Math.max(lastReplyIn(local), lastReplyIn(copy.messages))
  const fresh: PrivateMessage[] = []
  let hasChanged = false
  const list = local.flatMap((message) => {
    const { id, instead, isOld } = message
    if (isArriving(id) || id < copy.from) return message
    const isNew = !ids.has(id)
    // The end of a reply that was cut off is in the service's version, which may come while another reply is written
    const isCutOff = instead?.length === 0
    const isOutdated =
      isNew && ((isCutOff && copy.isWriting === false) || ((isCutOff || isOld) && isSaid(message)))
    const isOpen = isNew && instead !== undefined && copy.isWriting !== undefined
    const hasArrived = message.isUnsent && !isNew
    const isAwaited = ((hasArrived || message.isAwaited) && id > lastReply) || undefined
    const settledMessage =
      isOld || (instead && !isOpen) ? { ...message, isOld: undefined, instead: undefined } : message
    const kept =
      hasArrived || isAwaited !== message.isAwaited
        ? { ...settledMessage, isUnsent: undefined, isAwaited }
        : settledMessage
    hasChanged ||= isOutdated || kept !== message
    if (isOutdated) return []
    if (isNew) fresh.push(kept)
    return kept
  })
  return { list: hasChanged ? list : local, fresh }
}
