// Schemas for what models write. A second request costs the user time and tokens, so what runs long is cut, not refused.
import * as v from 'valibot'
import { firstCharacters } from '../text.ts'

/** A text that must not be empty. */
export const words = (most: number) =>
  v.pipe(
    v.string(),
    v.trim(),
    v.nonEmpty(),
    v.transform((text) => firstCharacters(text, most)),
  )

export const optionalWords = (most: number) => v.fallback(words(most), '')

/** A list that must not be empty. */
export const listUpTo = <Item>(most: number, item: v.GenericSchema<unknown, Item>) =>
  v.pipe(
    v.array(item),
    v.minLength(1),
    v.transform((items) => items.slice(0, most)),
  )

/** One of the ids, for which the model may also write the Chinese word: `{ yes: '是' }`. */
export function idOrLabel<Id extends string>(labels: Record<Id, string>) {
  const ids = Object.keys(labels) as Id[]
  return v.pipe(
    v.string(),
    v.trim(),
    v.transform((word) => ids.find((id) => labels[id] === word) ?? word.toLowerCase()),
    v.picklist(ids),
  )
}
