// Schemas for the fields that many requests have. Unlike a model's answer, a request that runs long is refused.
import * as v from 'valibot'
import { LONGEST_MESSAGE } from '../../contract/chat/chat.ts'
import { cutTo } from '../text.ts'

export const textUpTo = (most: number) => v.pipe(v.string(), v.maxLength(most))

/** The limit counts what is left after trimming. */
export const trimmedUpTo = (most: number) => v.pipe(v.string(), v.trim(), v.maxLength(most))

/** A line of a history that the client holds. It is cut, since refusing it would block every later turn of that chat. */
export const HistoryText = v.pipe(
  v.string(),
  v.transform((text) => cutTo(text, LONGEST_MESSAGE)),
)

/** More than most models read at once, and few enough for the safety patterns to pass over without holding up others. */
const LONGEST_HISTORY = 300_000

/** A history without those of its oldest lines that take it over its limit in characters. */
export function newestLines<Line>(lines: Line[], textOf: (line: Line) => string) {
  let length = 0
  const lastDropped = lines.findLastIndex((line) => {
    length += textOf(line).length
    return length > LONGEST_HISTORY
  })
  return lines.slice(lastDropped + 1)
}

const TextOrNumber = v.union([v.string(), v.number()])

/** An id that clients send as a text or as a number, read as a text. */
export const TextId = v.pipe(TextOrNumber, v.transform(String))

/** A row's id that clients send as a text or as a number. */
export const RowId = v.pipe(TextOrNumber, v.transform(Number), v.safeInteger())

/** Sent beside a whole record: the fields that the user has changed. */
export const Changed = v.optional(v.array(v.string()))

/** What a save means. The rest of a record stays as another device may have set it; without `changed` all of it counts. */
export const changesOf = <Body extends { changed?: string[] | undefined }>({ changed, ...record }: Body) =>
  Object.fromEntries(
    Object.entries(record).filter(([field]) => !changed || changed.includes(field)),
  ) as Partial<Omit<Body, 'changed'>>
