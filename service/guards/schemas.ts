// Schemas for the fields that many requests have. Unlike a model's answer, a request that runs long is refused.
import * as v from 'valibot'

export const textUpTo = (most: number) => v.pipe(v.string(), v.maxLength(most))

/** The limit counts what is left after trimming. */
export const trimmedUpTo = (most: number) => v.pipe(v.string(), v.trim(), v.maxLength(most))

const TextOrNumber = v.union([v.string(), v.number()])

/** An id that clients send as a text or as a number, read as a text. */
export const TextId = v.pipe(TextOrNumber, v.transform(String))

/** A row's id that clients send as a text or as a number. */
export const RowId = v.pipe(TextOrNumber, v.transform(Number), v.safeInteger())
