import { lastFitting } from '../../engines/window.ts'
import type { Service } from '../../service.ts'
import type { StoredCharacter } from '../../store/characters/characters.ts'
import { facts } from '../../store/chats/facts.ts'
import { digestOf, entryOfLine, memoryBooks, type UserNote } from '../../store/chats/memoryBooks.ts'
import { type MemoryGist, memoryGists } from '../../store/chats/memoryGists.ts'
import { MEMORY_ROOM, middleOf, piecesOf } from '../../writer/longMemory.ts'

/** What stays word for word beside a gist: enough below the room that it isn't full again at once. */
const NEWEST = 2500

/** The same as the entry's on the memory page. */
const digestOfPiece = (piece: string) => digestOf(entryOfLine(piece))

/** With its line break. */
const lengthOf = (piece: string) => piece.length + 1

type Reader = Pick<StoredCharacter, 'id' | 'account' | 'memory'>

/** The notes that a prompt holds in the user's own words, latest first, and the older ones. */
export function notesByRoom(notes: UserNote[]): { shown: UserNote[]; older: UserNote[] } {
  let left = MEMORY_ROOM
  const end = notes.findIndex(({ content }) => {
    left -= content.length + 3
    return left < 0
  })
  return end < 0 ? { shown: notes, older: [] } : { shown: notes.slice(0, end), older: notes.slice(end) }
}

/** A character's memory as prompts get it: its own text, what models have noted, and the user's oldest notes. */
export function memoryText({ store }: Service) {
  const known = store.use(facts)
  const kept = store.use(memoryBooks)
  const gists = store.use(memoryGists)

  function wholeText({ id, account, memory }: Reader): string {
    // A character that the account doesn't hold has no row, and no leave to read
    const mayRead = id > 0 && kept.levelOf(id) !== 'none'
    const older = mayRead ? notesByRoom(kept.notes(account)).older : []
    const noted = [...known.unshared(id), ...(mayRead ? known.shared(account) : [])]
      .filter(({ kind }) => kind === 'note')
      .sort((one, other) => one.at - other.at)
    const lines = [
      ...older.map(({ content }) => `- 你写过：“${content.replace(/[“”\n]/g, ' ')}”`).reverse(),
      ...noted.map(({ value }) => `- ${value}`),
    ]
    return [memory.trimEnd(), ...new Set(lines)].filter(Boolean).join('\n')
  }

  /** The gist, unless something that it covers has been deleted, changed or hidden from the character. */
  function gistOf({ id }: Reader, pieces: string[]): MemoryGist | undefined {
    const gist = gists.of(id)
    const present = new Set(gist && pieces.map(digestOfPiece))
    if (!gist || [...gist.covered].every((digest) => present.has(digest))) return gist
    gists.drop(id)
  }

  /** What a prompt must hold, and the rest, of which the newest comes last. */
  function partsFor(character: Reader): { kept: string; rest: string[] } {
    const whole = wholeText(character)
    const pieces = whole.length > MEMORY_ROOM ? piecesOf(whole) : []
    const gist = pieces.length ? gistOf(character, pieces) : undefined
    if (!gist) return { kept: whole, rest: [] }
    const isCovered = (piece: string) => gist.covered.has(digestOfPiece(piece))
    const place = pieces.findIndex(isCovered)
    return {
      kept: [...pieces.slice(0, place), gist.content].join('\n'),
      rest: pieces.slice(place).filter((piece) => !isCovered(piece)),
    }
  }

  return {
    wholeText,
    textFor(character: Reader): string {
      const { kept, rest } = partsFor(character)
      // More than one call may be needed for a long text: until then the gist stays, and the newest
      return [kept, ...lastFitting(rest, MEMORY_ROOM - kept.length, lengthOf)].join('\n')
    },
    isTooLong(character: Reader): boolean {
      const { kept, rest } = partsFor(character)
      return rest.reduce((sum, piece) => sum + lengthOf(piece), kept.length) > MEMORY_ROOM
    },
    /** What a gist should take in next, in so many characters, and how to keep it. */
    toMerge(character: Reader, room: number) {
      const pieces = piecesOf(wholeText(character))
      const gist = gistOf(character, pieces)
      const [from, to] = middleOf(pieces, NEWEST)
      let length = gist?.content.length ?? 0
      const added = pieces.slice(from, to).filter((piece) => {
        if (!piece.trim() || gist?.covered.has(digestOfPiece(piece))) return false
        length += piece.length + 1
        return length <= room
      })
      return {
        text: [gist?.content ?? [], added].flat().join('\n'),
        keep: (content: string) =>
          gists.write(character.id, {
            content,
            covered: new Set([...(gist?.covered ?? []), ...added.map(digestOfPiece)]),
          }),
      }
    },
  }
}
