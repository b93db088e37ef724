// The book of endings: what the user has reached in all stories.
import { Hono } from 'hono'
import * as v from 'valibot'
import { type StoryCollection, type Verdict, verdicts } from '../../../contract/play/story.ts'
import { type AuthEnv, loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { textUpTo } from '../../guards/schemas.ts'
import type { Service } from '../../service.ts'
import { mementos, stories } from '../../store/stories/stories.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'

const words = (most: number) => v.optional(textUpTo(most), '')
const place = { story: words(100), ch: v.pipe(v.number(), v.safeInteger(), v.minValue(0)) }
/**
 * `...place` brings in the story and chapter that identify a memento; the field `place` further
 * down is a text of its own. The name is trimmed before it is measured, so one made of blanks is
 * refused.
 */
const NewMemento = v.object({
  ...place,
  name: v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(24)),
  excerpt: words(2000),
  era: words(100),
  place: words(100),
  /** Adds nothing where a memento was removed. */
  unless_removed: v.optional(v.boolean()),
})

function collectionOf(books: StoryBook[]): Omit<StoryCollection, 'mementos'> {
  // Newest first. A chapter without a stored time counts as 0 and sinks to the end; at equal times
  // the later chapter leads.
  const items = books
    .flatMap(({ title: story, play }) =>
      play.chronicle.map(({ ch, title, ending }) => ({
        ch,
        title,
        story,
        ending,
        at: play.chapterTimes[ch - 1] ?? 0,
      })),
    )
    .sort((one, other) => other.at - one.at || other.ch - one.ch)
  // `flatMap` drops the unfinished books and also lets the types know that `finale` is present in
  // the rest.
  const finished = books.flatMap((book) => (book.play.finale ? [{ ...book, finale: book.play.finale }] : []))
  // Earlier finales come before the present one, and a finale without a key counts as neutral.
  const pages = books.flatMap(({ title: story, earlierFinales = [], play: { finale } }) =>
    [...earlierFinales, ...(finale ? [finale] : [])].map(({ title, ending_key: ending = 'neutral' }) => ({
      title,
      ending,
      story,
      total: verdicts.length,
      index: verdicts.indexOf(ending) + 1,
    })),
  )
  // One page per ending and story title. A later finale replaces the page but keeps its position,
  // so two good finales under one title make a single page, even when they come from two books.
  const endings = [...new Map(pages.map((page) => [`${page.index} ${page.story}`, page])).values()]
  // Counts the verdicts of chapters, not the endings of books; `endings_total` covers those.
  const count = (verdict: Verdict) => items.filter(({ ending }) => ending === verdict).length
  return {
    stats: {
      good: count('good'),
      neutral: count('neutral'),
      bad: count('bad'),
      total: items.length,
      endings_total: endings.length,
    },
    items,
    endings,
    books: finished.map(({ id, title, finale, cover, cover_url, preset_id }) => ({
      id,
      title,
      cover,
      cover_url,
      preset_id,
      finale: finale.title,
    })),
  }
}

export function storyCollection({ store }: Service) {
  const kept = store.use(mementos)
  const routes = new Hono<AuthEnv>()

  routes.get('/', loggedIn, (c) => {
    const books = store
      .use(stories)
      .list(c.get('account'))
      .map(({ book }) => book)
    return c.json({ ...collectionOf(books), mementos: kept.list(c.get('account')) })
  })

  routes.post('/memento', loggedIn, async (c) => {
    // `unless_removed` only steers the adding, so it is split off before the memento is handed
    // over.
    const { unless_removed, ...memento } = await checkedBody(c, NewMemento)
    kept.add(c.get('account'), memento, unless_removed)
    return c.json({ mementos: kept.list(c.get('account')) })
  })

  routes.delete('/memento', loggedIn, async (c) => {
    // A memento is found by story and chapter; its name plays no part.
    const { story, ch } = await checkedBody(c, v.object(place))
    kept.remove(c.get('account'), story, ch)
    return c.json({ mementos: kept.list(c.get('account')) })
  })

  return routes
}
