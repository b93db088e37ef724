import { type ChatTimestamp, chatTsToMillis, type SkillMessage } from '../../../contract/chat/chat.ts'
import { type ChatEntry, entryOf, isServiceStamp } from '../entries.ts'
import { splitImageMessages } from './replyText.ts'

const wordsOf = ({ role, content, images = [] }: SkillMessage) => [role, content.trim(), ...images].join('\n')

const knownStamps = (entries: ChatEntry[]) =>
  new Set(entries.flatMap(({ ts, _isLocal }) => (_isLocal || ts === undefined ? [] : String(ts))))

/** Messages in the service's history that the screen lacks, not counting older pages that were never loaded. */
function unknownOf(history: SkillMessage[], entries: ChatEntry[]): SkillMessage[] {
  const known = knownStamps(entries)
  const isKnown = ({ ts }: SkillMessage) => known.has(String(ts))
  return history.slice(Math.max(0, history.findIndex(isKnown))).filter((message) => !isKnown(message))
}

/** For messages without an id: the same text further away in time is another message. */
const ARRIVES_WITHIN_MS = 10 * 60_000

/**
 * Matches locally added entries to the service's history and copies its timestamps, which recall and delete need.
 * `first` was just answered, so it is certainly in the history and is matched first.
 */
export function adoptStamps(entries: ChatEntry[], history: SkillMessage[], first?: ChatEntry) {
  const local = entries.filter(({ _isLocal }) => _isLocal).reverse()
  const order = first && local.includes(first) ? new Set([first, ...local]) : local
  const open = new Set(unknownOf(history, entries))
  for (const entry of order) {
    const words = wordsOf(entry)
    const delay = ({ ts }: SkillMessage) => chatTsToMillis(ts) - chatTsToMillis(entry.ts)
    const isSoonAfter = (time: number) => time >= 0 && time < ARRIVES_WITHIN_MS
    const isLike = (message: SkillMessage) =>
      wordsOf(message) === words && (entry === first || isSoonAfter(delay(message)))
    const [match] = [...open]
      .filter(({ ts }) => ts !== undefined)
      .filter((message) =>
        message.client_msg_id ? message.client_msg_id === entry.client_msg_id : isLike(message),
      )
      .sort((one, other) => Math.abs(delay(one)) - Math.abs(delay(other)))
    if (!match) continue
    open.delete(match)
    entry._drawnAs ??= entry.ts
    entry.ts = match.ts
    entry._isLocal = false
    entry._failed = false // It did arrive, only the answer got lost
    entry._retryable = false
  }
}

/** The replies after `own` that aren't shown yet. */
export function newReplies(history: SkillMessage[], entries: ChatEntry[], own?: ChatEntry): SkillMessage[] {
  const start = own?._isLocal === false ? history.findIndex(({ ts }) => ts === own.ts) : -1
  const behind = new Set(history.slice(start + 1))
  return unknownOf(history, entries).filter((message) => message.role === 'assistant' && behind.has(message))
}

/** The messages in which the service keeps a greeting. In a new chat they stand before everything that is shown. */
export function greetingIn(history: SkillMessage[], entries: ChatEntry[], greeting: string): SkillMessage[] {
  const known = knownStamps(entries)
  return history.filter(
    ({ role, content, ts }) => role === 'assistant' && greeting.includes(content) && !known.has(String(ts)),
  )
}

const keyOf = (message: SkillMessage) => `${message.ts}\n${wordsOf(message)}`

/** The list with the entry put in by its time, behind others of the same moment. */
export function withInPlace(list: ChatEntry[], entry: ChatEntry): ChatEntry[] {
  const moment = chatTsToMillis(entry.ts)
  return list.toSpliced(list.findLastIndex(({ ts }) => chatTsToMillis(ts) <= moment) + 1, 0, entry)
}

/**
 * The list after a reload. Existing entries keep their identity, so that what the user expanded stays open. Entries
 * that the response can't contain keep their place: failed or pending sends, and messages added while it was loading.
 */
export function mergeHistory(entries: ChatEntry[], history: SkillMessage[]): ChatEntry[] {
  adoptStamps(entries, history)
  // Some services don't tell the id of a message, which all bubbles of its pictures need
  const ids = new Map(entries.map(({ ts, client_msg_id }) => [ts, client_msg_id]))
  for (const message of history) message.client_msg_id ??= ids.get(message.ts)
  const shown = new Map(entries.map((entry) => [keyOf(entry), entry]))
  let merged = splitImageMessages(history).map((message) => {
    const entry = shown.get(keyOf(message))
    return entry ? Object.assign(entry, message) : entryOf(message)
  })
  const newest = String(history.at(-1)?.ts ?? '')
  for (const entry of entries) {
    const isMissing = entry._isLocal
      ? entry._failed || entry._isSending
      : isServiceStamp(entry.ts) && String(entry.ts) > newest
    if (isMissing && !merged.includes(entry)) merged = withInPlace(merged, entry)
  }
  return merged
}

/** The timestamp that identifies a reply's voice when the reply has no timestamp of its own. */
export const lastReplyStamp = (history: SkillMessage[]): ChatTimestamp | undefined =>
  history.findLast(({ role, ts }) => role === 'assistant' && ts !== undefined)?.ts
