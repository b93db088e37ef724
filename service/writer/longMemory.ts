/** The characters of a character's memory that a prompt holds. */
export const MEMORY_ROOM = 6000
/** Of these, how many are for the beginning, where the user has written how the two know each other. */
const BEGINNING = 2000
const LONG_LINE = 300

/** Lines, and of long ones the sentences, so that whole thoughts are left out or kept. */
export const piecesOf = (text: string) =>
  text
    .split('\n')
    .flatMap((line) => (line.length > LONG_LINE ? line.split(/(?<=[。！？!?；;])/) : line))
    .flatMap((piece) => (piece.length > LONG_LINE ? (piece.match(/.{1,300}/gsu) ?? []) : piece))

/** How many pieces from the first on have room. */
function countWithin(pieces: string[], room: number) {
  let left = room
  const tooMany = pieces.findIndex((piece) => {
    left -= piece.length + 1
    return left < 0
  })
  return tooMany < 0 ? pieces.length : tooMany
}

/** The pieces between the beginning and the newest ones, which stand last. */
export function middleOf(pieces: string[], newest: number): [from: number, to: number] {
  const from = countWithin(pieces, BEGINNING)
  const rest = pieces.slice(from).reverse()
  return [from, pieces.length - countWithin(rest, newest)]
}

/** A long memory without its middle. */
export function withinRoom(memory: string): string {
  if (memory.length <= MEMORY_ROOM) return memory
  const pieces = piecesOf(memory)
  const [from, to] = middleOf(pieces, MEMORY_ROOM - BEGINNING)
  return pieces.toSpliced(from, to - from).join('\n')
}
