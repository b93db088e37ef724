import { numberOf } from '../../../../contract/fields.ts'

/** A stored score or counter; anything that isn't one counts as 0. */
export const countOf = (stored: unknown) => Math.max(0, Math.floor(numberOf(stored, 0)))
