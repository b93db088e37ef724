import { type Endpoint, SMALLEST_CONTEXT } from '../settings.ts'

const DEFAULT_CONTEXT_LENGTH = 32_000
/** The rest of the window stays free for the answer. */
const PROMPT_SHARE = 0.8
/** What the marks around each message take. */
const MESSAGE_TOKENS = 4
const GAP = '\n……\n'

/** Whoever enters less has most likely left out the thousands. */
export const contextLengthOf = (endpoint?: Endpoint) =>
  Math.max(SMALLEST_CONTEXT, Number(endpoint?.context_length) || DEFAULT_CONTEXT_LENGTH)

/** How many tokens a prompt may have. */
export const promptRoomOf = (contextLength: number) => Math.floor(contextLength * PROMPT_SHARE)

/** At most so many: a Chinese character is up to two tokens, and two Latin letters are about one. */
export function tokensIn(text: string): number {
  const narrow = text.replace(/[^\0-\x7f]+/g, '').length
  return Math.ceil((text.length - narrow) * 2 + narrow / 2)
}

/** Whole lines or sentences, and never half of a surrogate pair. */
const toLastStop = (text: string) =>
  text.replace(/(?<=[\n。！？])[^\n。！？]*$|[\ud800-\udbff]$/, '').trimEnd()
const fromFirstStop = (text: string) =>
  text.replace(/^[^\n。！？]*[\n。！？](?=.)|^[\udc00-\udfff]/s, '').trimStart()

/** The beginning and the end of a text that has more tokens than there is room for. */
export function withoutMiddle(text: string, room: number): string {
  let short = text
  let length = text.length
  while (length > 0 && tokensIn(short) > room) {
    length = Math.max(0, Math.min(length - 1, Math.floor((length * room) / tokensIn(short)) - GAP.length))
    // In a history what came last matters most, and rules stand first or last
    const end = Math.ceil((length * 2) / 3)
    short = [toLastStop(text.slice(0, length - end)), fromFirstStop(text.slice(text.length - end))].join(GAP)
  }
  return short
}

interface Sized {
  content: unknown
}

/** Pictures aren't counted. */
export const sizeOf = ({ content }: Sized) =>
  (typeof content === 'string' ? tokensIn(content) : 0) + MESSAGE_TOKENS
export const sizeOfAll = (messages: Sized[]) => messages.reduce((sum, message) => sum + sizeOf(message), 0)

/** As many of the last items as have room; at least one. */
export function lastFitting<Item>(items: Item[], room: number, sizeOf: (item: Item) => number): Item[] {
  let tokens = 0
  const tooFar = items.findLastIndex((item, index) => {
    tokens += sizeOf(item)
    return tokens > room && index < items.length - 1
  })
  return items.slice(tooFar + 1)
}

/** What a prompt leaves of the window. */
export const answerRoom = (messages: Sized[], endpoint: Endpoint) =>
  Math.max(1, contextLengthOf(endpoint) - sizeOfAll(messages))

/** The messages with as much taken out of the longest ones as the window asks for. */
export function fittingWindow<Message extends Sized>(messages: Message[], contextLength: number): Message[] {
  const most = levelFor(messages.map(sizeOf), promptRoomOf(contextLength))
  return messages.map((message) =>
    typeof message.content === 'string' && sizeOf(message) > most
      ? { ...message, content: withoutMiddle(message.content, most - MESSAGE_TOKENS) }
      : message,
  )
}

/** The size to which the largest must be cut, so that all together have room and small ones stay whole. */
export function levelFor(sizes: number[], room: number): number {
  let left = room
  const ascending = sizes.toSorted((one, other) => one - other)
  for (const [index, size] of ascending.entries()) {
    const share = left / (ascending.length - index)
    if (size > share) return Math.floor(share)
    left -= size
  }
  return Number.POSITIVE_INFINITY
}
