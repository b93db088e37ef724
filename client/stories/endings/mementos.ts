/*
 * Builds mementos from a story and one of its chronicle entries, and tells whether that chapter
 * already has one. A memento is known by story title and chapter number together, not by its name
 * or the story's id.
 */
import type { ChronicleEntry, Memento, StoryRecord } from '../../../contract/play/story.ts'
import { firstCharacters } from '../../kit/firstCharacter.ts'

export const LONGEST_NAME = 12
const FINAL_EXCERPT = 80

/** A chapter of a book gives one memento at most. */
export const isShelved = (mementos: Memento[], { title }: StoryRecord, entry: ChronicleEntry) =>
  mementos.some(({ story, ch }) => story === title && ch === entry.ch)

/**
 * Takes the entry's whole text as the excerpt; finalMemento overrides that with a cut one.
 */
export const mementoFrom = ({ title, world }: StoryRecord, entry: ChronicleEntry, name: string): Memento => ({
  name,
  story: title,
  ch: entry.ch,
  excerpt: entry.text,
  era: world.era ?? '',
  place: world.place ?? '',
})

export function finalMemento(story: StoryRecord, entry: ChronicleEntry): Memento {
  // A title of blanks falls through to the finale's title, then to the fixed words, so the name is
  // never empty.
  const name = entry.title.trim() || story.finale?.title.trim() || '最后一页'
  return {
    ...mementoFrom(story, entry, firstCharacters(name, LONGEST_NAME)),
    excerpt: firstCharacters(entry.text, FINAL_EXCERPT),
  }
}
