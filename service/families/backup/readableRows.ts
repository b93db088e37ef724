import * as v from 'valibot'
import type { ArchivedTable, Row, Value } from '../../store/archive/archivedTables.ts'
import { factKinds } from '../../store/chats/facts.ts'
import { jsonShapes } from './jsonShapes.ts'

/** The latest time that a `Date` holds. SQLite takes larger integers, and then fails on every read of their row. */
const LARGEST_NUMBER = 8.64e15

/** Text columns that the service looks up in a table of its own, and that the schema doesn't check. */
const choices: Partial<Record<string, Record<string, readonly Value[]>>> = {
  chat_fact: { kind: [...factKinds, 'note'] },
}

export class UnreadableValue extends Error {}

function hasShape(shape: v.GenericSchema, value: Value) {
  try {
    return typeof value === 'string' && v.is(shape, JSON.parse(value))
  } catch {
    return false
  }
}

/** Refuses a row of an edited file that SQLite would store, but on which every later request would fail. */
export function assertReadable({ name, numeric }: ArchivedTable, row: Row) {
  for (const [column, value] of Object.entries(row)) {
    if (value === null) continue
    const shape = jsonShapes[name]?.[column]
    const fits = shape
      ? hasShape(shape, value)
      : !numeric.includes(column) || Math.abs(Number(value)) <= LARGEST_NUMBER
    if (!fits || choices[name]?.[column]?.includes(value) === false)
      throw new UnreadableValue(`${name}.${column}`)
  }
}
