/*
 * Applies the events of a running turn to the story record, and builds the card shown at the end
 * of a chapter. `foldEvent` never changes the record it is given: it returns a new one, or the
 * same object when the event brings nothing for it. The order of events matters, since later
 * values replace earlier ones and system entries are appended to the transcript.
 */
import type {
  ChapterBill,
  ChapterEnd,
  StoryRecord,
  StoryStreamEvent,
  StoryTurn,
} from '../../../contract/play/story.ts'

export interface ChapterEndCard {
  /** The chapter just ended. */
  ch: number
  title: string
  reward: { name?: string }
  ending?: { label: string; text: string }
  bill?: ChapterBill & { picking: boolean; picked: string }
}

export const turnOf = (role: StoryTurn['role'], text: string, name = '', inner = ''): StoryTurn => ({
  role,
  name,
  text,
  inner,
})

/**
 * The chapter stands both on the story and in its progress, so the two are changed together.
 * Missing progress stays missing.
 */
const inChapter = (story: StoryRecord, chapter?: number): StoryRecord =>
  chapter === undefined
    ? story
    : { ...story, chapter, progress: story.progress && { ...story.progress, chapter } }

/** The story after an event. Narration, lines and choices go through the reveal instead. */
export function foldEvent(before: StoryRecord, event: StoryStreamEvent): StoryRecord {
  // A state can come with different kinds of event, so it is taken first. The cases below must
  // build on `story`, not on `before`, or they would lose it.
  const story = 'state' in event && event.state ? { ...before, state: event.state } : before
  switch (event.type) {
    case 'essentials':
      return { ...story, essentials: event.text }
    case 'prop_use':
    case 'items':
    case 'rels':
    case 'vitals':
      return { ...story, turns: [...story.turns, turnOf('sys', event.text)] }
    case 'flags': {
      // New flags are added to those already set: `met` joining `{ lost: true }` gives both as
      // true.
      const flags = {
        ...story.progress?.flags,
        ...Object.fromEntries(event.items.map((name) => [name, true])),
      }
      return {
        ...story,
        progress: { ...story.progress, flags },
        turns: [...story.turns, turnOf('sys', event.text)],
      }
    }
    case 'pitches':
      return { ...story, pitches: event.items }
    case 'book_end':
      // A part that the event leaves out keeps its earlier value.
      return { ...story, finale: event.finale ?? story.finale, chronicle: event.chronicle ?? story.chronicle }
    case 'chapter':
      return inChapter(story, event.chapter)
    case 'chapter_end':
      return { ...inChapter(story, event.chapter), chronicle: event.chronicle ?? story.chronicle }
    case 'state':
      return {
        ...story,
        turn_count: event.turn_count ?? story.turn_count,
        turn_id: event.turn_id ?? story.turn_id,
      }
    case 'god':
      return { ...story, god: event.god ?? story.god }
    case 'god_end':
      return { ...story, god: story.god && { ...story.god, ending: event.ending } }
    default:
      return story
  }
}

export function chapterEndCardOf({
  chapter,
  title,
  chronicle,
  reward,
  ending,
  bill,
}: ChapterEnd): ChapterEndCard {
  // The event names the chapter that begins, so 5 gives a card for chapter 4. A missing or zero
  // chapter counts as 2, which gives 1.
  const ch = (chapter || 2) - 1
  return {
    ch,
    reward,
    ending,
    title: title || chronicle?.find((entry) => entry.ch === ch)?.title || '',
    bill: bill && { picking: false, picked: '', ...bill },
  }
}
