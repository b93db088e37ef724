// `JSON.parse` would hold the thread for the whole of a large export. Here it gets small values only, and the large
// lists and records around them are walked step by step.

import { closingQuoteOf } from '../../../text.ts'
import { breathe } from '../breathe.ts'
import { cutShort, tooMuch, unreadable } from './conversation.ts'

const SMALL = 128 * 1024
const DEEPEST = 30
const MOST_STEPS = 2_000_000
/** Of the large exports some have thirty values for each message. Every one takes memory, however short it is. */
const MOST_VALUES = 3_000_000

/** The place after the string that opens at `start`. */
function endOfString(text: string, start: number) {
  const end = closingQuoteOf(text, start)
  if (end === undefined) throw cutShort()
  return end + 1
}

/** The place after the value that begins at `start`; undefined for a list or record that is not small. */
function endOfSmall(text: string, start: number, count: (values: number) => void): number | undefined {
  let depth = 0
  let values = 1
  for (let at = start; at < text.length; at++) {
    const char = text[at]
    if (char === '"') {
      at = endOfString(text, at) - 1
      if (depth === 0) return at + 1
    } else if (char === '[' || char === '{') {
      depth++
      values++
    } else if (depth === 0 && (char === ',' || char === ']' || char === '}')) return at
    else if (char === ',') values++
    else if ((char === ']' || char === '}') && --depth === 0) {
      count(values)
      return at + 1
    }
    if (at - start > SMALL) return undefined
  }
  throw cutShort()
}

/** Reads the JSON values of a text one after another. Only the stretch being read is joined from its pieces. */
export function jsonReader(pieces: Iterable<string>) {
  const filled = /\S/g
  const rest = pieces[Symbol.iterator]()
  let isOver = false
  let text = ''
  let at = 0
  let steps = 0
  let values = 0
  const count = (more: number) => {
    values += more
    if (values > MOST_VALUES) throw tooMuch()
  }

  function readAhead(length: number) {
    while (text.length - at < length && !isOver) {
      const { value, done } = rest.next()
      isOver = done === true
      text = text.slice(at) + (value ?? '')
      at = 0
    }
  }

  function peek() {
    do {
      readAhead(1)
      filled.lastIndex = at
      at = filled.test(text) ? filled.lastIndex - 1 : text.length
    } while (at === text.length && !isOver)
    return text[at]
  }

  function endOfNext(ahead = SMALL + 2): number | undefined {
    readAhead(ahead)
    try {
      return endOfSmall(text, at, count)
    } catch (failure) {
      if (isOver || values > MOST_VALUES) throw failure
      return endOfNext(2 * (text.length - at)) // A string goes on beyond the stretch
    }
  }

  function take(...chars: string[]) {
    const char = peek() ?? ''
    if (!chars.includes(char)) throw cutShort()
    at++
    return char
  }

  function parseUpTo(end: number): unknown {
    const piece = text.slice(at, end)
    at = end
    try {
      return JSON.parse(piece)
    } catch {
      throw cutShort()
    }
  }

  async function next(depth = 0): Promise<unknown> {
    if (depth > DEEPEST || steps++ > MOST_STEPS) throw unreadable('文件的结构太复杂，读不了')
    await breathe()
    peek()
    const end = endOfNext()
    if (end !== undefined) return parseUpTo(end)
    if (take('[', '{') === '[') {
      const items = []
      do items.push(await next(depth + 1))
      while (take(',', ']') === ',')
      return items
    }
    const record: Record<string, unknown> = Object.create(null)
    do {
      const key = String(await next(depth + 1))
      take(':')
      record[key] = await next(depth + 1)
    } while (take(',', '}') === ',')
    return record
  }

  /** The items of a list, or the one other value. */
  async function* items() {
    if (peek() !== '[' || endOfNext() !== undefined) {
      const value = await next()
      yield* Array.isArray(value) ? value : [value]
      return
    }
    take('[')
    do yield await next(1)
    while (take(',', ']') === ',')
  }

  return {
    next,
    items,
    hasMore: () => peek() !== undefined,
    /** The values read so far are no longer in memory. */
    forget() {
      values = 0
    },
  }
}

/** The one value that the pieces hold. */
export async function parseSliced(pieces: string[]) {
  const reader = jsonReader(pieces)
  const value = await reader.next()
  if (reader.hasMore()) throw cutShort()
  return value
}
