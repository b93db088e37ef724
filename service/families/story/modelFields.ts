// Schemas for a model's answers. What runs too long is cut and null counts as missing: neither is worth a second request.
import * as v from 'valibot'
import { firstCharacters } from '../../text.ts'

export const cut = (most: number) =>
  v.pipe(
    v.nullish(v.string(), ''),
    v.transform((text) => firstCharacters(text.trim(), most)),
  )

export const filled = (most: number) => v.pipe(cut(most), v.nonEmpty())

/** The first `most` texts of a list that aren't blank, each cut to `length`. */
export const texts = (most: number, length: number) =>
  v.pipe(
    v.nullish(v.array(cut(length)), []),
    v.transform((items) => items.filter(Boolean).slice(0, most)),
  )
