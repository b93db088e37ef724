import { setImmediate } from 'node:timers/promises'

/** No record nests so far; one of thousands of levels can be parsed, but not serialised again. */
const deepest = 50

/** Measured and decoded in a few milliseconds. */
export const JSON_PIECE = 256 * 1024

const [QUOTE, BACKSLASH, COMMA, OPEN_LIST, CLOSE_LIST, OPEN_RECORD, CLOSE_RECORD] = Buffer.from('"\\,[]{}')

/**
 * Measures JSON without parsing it, piece by piece. Each call tells how all pieces so far stand to the limits. With
 * `ends`, the pieces are the inside of a list: the limits hold for each item, and the places where items end are added.
 */
export function shapeMeter(mostValues: number, ends?: number[]) {
  let depth = 0
  let values = 0
  let strings = 0
  let isInString = false
  let isEscaped = false
  // In UTF-8 the bytes looked for are never part of another character
  return (piece: Buffer) => {
    for (let at = 0; at < piece.length; at++) {
      const byte = piece[at]
      if (isInString) {
        isInString = isEscaped || byte !== QUOTE
        isEscaped = !isEscaped && byte === BACKSLASH
        continue
      }
      if (byte === QUOTE) {
        isInString = true
        strings++
      } else if (byte === CLOSE_LIST || byte === CLOSE_RECORD) depth--
      else if (byte === COMMA) values++
      else if (byte === OPEN_LIST || byte === OPEN_RECORD) {
        values++
        depth++
      }
      if (ends && (depth < 0 || (depth === 0 && byte === COMMA))) {
        ends.push(at)
        values = 0
        strings = 0
      }
      if (depth < 0 || depth > deepest) return 'malformed'
      if (values > mostValues || strings > 2 * mostValues) return 'too large'
    }
    return 'fine'
  }
}

/**
 * The items of the list whose inside begins at `start`, still as bytes, so that only one at a time is ever parsed. Ends
 * early before an item that is cut off or has more values than `mostValues`.
 */
export async function* itemsOf(json: Buffer, start: number, mostValues: number) {
  const ends: number[] = []
  const measure = shapeMeter(mostValues, ends)
  let from = start
  for (let at = start; at < json.length; at += JSON_PIECE) {
    const shape = measure(json.subarray(at, at + JSON_PIECE))
    for (const end of ends.splice(0)) {
      yield json.subarray(from, at + end)
      from = at + end + 1
    }
    if (shape !== 'fine') return
    await setImmediate()
  }
}
