import * as v from 'valibot'
import type { ArchivedTable, Row, Value } from '../../store/archive/archivedTables.ts'
import { jsonShapes } from './jsonShapes.ts'

/** The latest time that a `Date` holds. SQLite takes larger integers, and then fails on every read of their row. */
const LARGEST_NUMBER = 8.64e15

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
    if (!fits) throw new UnreadableValue(`${name}.${column}`)
  }
}
