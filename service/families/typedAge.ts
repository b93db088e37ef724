import * as v from 'valibot'

/** An age from a form, which sends an empty field as text or null. */
export const typedAge = (most: number) =>
  v.pipe(
    v.nullable(v.union([v.number(), v.string()])),
    v.transform((age) => (age === null || age === '' ? null : Number(age))),
    v.nullable(v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(most))),
  )
