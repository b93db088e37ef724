import type { Context } from 'hono'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import type { Store } from '../../store/store.ts'
import { type Checkpoint, stories } from '../../store/stories/stories.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { namesOf, recordOf, renameIn } from './book.ts'
import { carryProps } from './turnRules.ts'

/** The ids of the stories for which a turn is being written. */
export const beingWritten = (_store: Store) => new Set<string>()

/** Puts the book back to a checkpoint, in memory. */
export function rewind(book: StoryBook, { play, names }: Checkpoint) {
  const earlier = structuredClone(play)
  const current = namesOf(book)
  renameIn(earlier, new Map(names.map((name, place) => [name, current[place] ?? name])))
  carryProps(book.play.state, earlier.state)
  if (book.play.finale) book.earlierFinales = [...(book.earlierFinales ?? []), book.play.finale]
  book.play = earlier
}

/** The story that a request names by its `:id`. */
export function storyShelf({ store, now }: Service) {
  const stored = store.use(stories)

  function read(c: Context) {
    const book = stored.find(c.get('account'), c.req.param('id') ?? '')
    if (!book) throw new Refusal(404, '没有这个故事')
    return book
  }

  /** A turn stores the whole book when it ends, and would overwrite a change made meanwhile. */
  function readToChange(c: Context) {
    const book = read(c)
    if (store.use(beingWritten).has(book.id)) throw new Refusal(409, '这一轮还在写，稍等一下')
    return book
  }

  return {
    read,
    readToChange,
    /** Reads, changes and saves. Call it within a transaction, and with no await since the body was read. */
    change<Answer>(c: Context, apply: (book: StoryBook) => Answer) {
      const book = readToChange(c)
      const answer = apply(book)
      stored.save(c.get('account'), book, now())
      return answer
    },
    whole: (book: StoryBook) => ({
      ...recordOf(book, stored.turns(book.id)),
      ...(store.use(beingWritten).has(book.id) && { status: 'writing' }),
    }),
  }
}
