export type Fields = Record<string, unknown>

/** The fields of a record that came from outside; undefined when it is none. */
export const fieldsOf = (value: unknown): Fields | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : undefined
