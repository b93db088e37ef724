export type Fields = Record<string, unknown>

/** The fields of an untrusted record; undefined when the value isn't a record. */
export const fieldsOf = (value: unknown): Fields | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined

/** Like `fieldsOf`, with no fields for what isn't a record: made for destructuring. */
export const recordOf = (value: unknown): Fields => fieldsOf(value) ?? {}

export const textOf = (value: unknown, fallback = '') => (typeof value === 'string' ? value : fallback)

/** Undefined for an empty text too. */
export const optionalText = (value: unknown) => textOf(value) || undefined

/** A finite number, also one that was written as text. */
export function optionalNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

export const numberOf = (value: unknown, fallback = 0) => optionalNumber(value) ?? fallback

/** Ids come as text or as numbers; empty for anything else. */
export const idOf = (value: unknown) => (typeof value === 'number' ? String(value) : textOf(value))

/** The value when it is one of the choices. */
export const oneOf = <const Choice>(value: unknown, choices: readonly Choice[]) =>
  choices.find((choice) => choice === value)

/** The items of a list, or an empty list for anything else. Items for which `read` returns nothing are dropped. */
export function listOf(value: unknown): unknown[]
export function listOf<Item>(value: unknown, read: (item: unknown) => Item | undefined): Item[]
export function listOf(value: unknown, read = (item: unknown) => item): unknown[] {
  return Array.isArray(value) ? value.map((item) => read(item)).filter((item) => item !== undefined) : []
}

/** The non-empty texts of a list. */
export const textsOf = (value: unknown) => listOf(value, optionalText)
