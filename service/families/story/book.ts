// A stored book as the client sees it, and the small rules that every kind of turn shares.
import type {
  StoryProp,
  StoryRecord,
  StoryState,
  StorySummary,
  StoryTurn,
} from '../../../contract/play/story.ts'
import type { ChapterOutline, Play, StoryBook } from '../../store/stories/storyBook.ts'

export const entry = (role: StoryTurn['role'], text: string, name = '', inner = ''): StoryTurn => ({
  role,
  name,
  text,
  inner,
})

export const namesOf = ({ cast }: Pick<StoryBook, 'cast'>) => cast.map(({ name }) => name)

/** Puts the cast's present names into a text of the outline. */
export const withCast = (book: Pick<StoryBook, 'cast'>, text: string) =>
  text.replace(/\{(\d)\}/g, (_mark, place: string) => book.cast[Number(place)]?.name ?? '那个人')

/** The outline of a chapter (from 1), with names filled in; undefined past the last one and in a room. */
export function chapterOf(
  book: Pick<StoryBook, 'cast' | 'outline'>,
  number: number,
): ChapterOutline | undefined {
  const outline = book.outline.chapters[number - 1]
  if (!outline) return
  const fill = (text: string) => withCast(book, text)
  const { title, goal, crisis, flag, facts, locations, objects } = outline
  return {
    title: fill(title),
    goal: fill(goal),
    crisis: fill(crisis),
    flag,
    facts: facts.map(fill),
    locations: locations.map(fill),
    objects: objects.map(fill),
  }
}

const factId = (chapter: number, place: number) => `${chapter}-${place + 1}`

export const factsOf = (book: StoryBook, chapter: number) =>
  (chapterOf(book, chapter)?.facts ?? []).map((text, place) => ({ id: factId(chapter, place), text }))

export const openingChoices = ({ locations, goal }: ChapterOutline) => [
  ...locations.slice(0, 2).map((place) => `去「${place}」看看`),
  `找人聊聊，${goal}`,
]

export const countOf = (state: StoryState, prop: StoryProp) => state.props[prop] ?? 0

export function addProp(state: StoryState, prop: StoryProp, count: number) {
  state.props[prop] = countOf(state, prop) + count
}

/** Replaces all names in one pass, so that two can be swapped. A name of one character would also hit ordinary words. */
function withNewNames(text: string, newNames: Map<string, string>) {
  const names = [...newNames.keys()].filter((name) => name.length > 1).sort((a, b) => b.length - a.length)
  if (names.length === 0) return text
  const anyName = new RegExp(names.map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|'), 'g')
  return text.replace(anyName, (name) => newNames.get(name) ?? name)
}

/** Carries renamed cast members over into the state, and into the texts that the next turn starts from. */
export function renameIn(play: Play, newNames: Map<string, string>) {
  const { state } = play
  const reworded = (text: string) => withNewNames(text, newNames)
  const renamed = (name: string) => newNames.get(name) ?? name
  const rekeyed = <Value>(map: Record<string, Value>) =>
    Object.fromEntries(Object.entries(map).map(([name, value]) => [renamed(name), value]))
  state.attach = renamed(state.attach)
  state.present = state.present.map(renamed)
  state.relations = rekeyed(state.relations)
  state.mood = rekeyed(state.mood)
  state.goal = reworded(state.goal)
  play.essentials = reworded(play.essentials)
  play.choices = play.choices.map(reworded)
  play.pitches = play.pitches.map(reworded)
}

export function recordOf(book: StoryBook, turns: StoryTurn[]): StoryRecord {
  const { outline, play, world, rewarded: _rewarded, earlierFinales: _earlierFinales, ...fields } = book
  const { state, flags, chronicle, choices, pitches, essentials, finale, god } = play
  const allFlags = outline.chapters.map(({ flag }) => flag)
  return {
    ...fields,
    // The client picks the music by `detail`, where the wizard had the player's own text
    world: { ...world, description: world.premise, detail: world.detail || world.user_world },
    turns,
    state,
    chronicle,
    chapter_end: play.offered.length > 0 && play.tally.turns === 0 ? play.chapterEnd : undefined,
    choices,
    pitches,
    essentials,
    finale,
    god,
    chapter: state.chapter,
    progress: { chapter: state.chapter, flags },
    status: state.finished ? 'finished' : 'playing',
    turn_count: play.rounds,
    turn_id: play.turnId ?? '',
    chapter_plan: outline.chapters.map((_chapter, place) => ({
      title: chapterOf(book, place + 1)?.title ?? '',
      locations: chapterOf(book, place + 1)?.locations ?? [],
      facts: factsOf(book, place + 1),
    })),
    ending_plan: [
      { key: 'good', title: outline.endings.good.title, hint: '', requires: allFlags },
      { key: 'neutral', title: outline.endings.neutral.title, hint: '', requires: [] },
      { key: 'bad', title: outline.endings.bad.title, hint: '', requires: [] },
    ],
  }
}

export function summaryOf(book: StoryBook, updatedAt: number): StorySummary {
  const { id, title, kind, cover_line, cover, cover_url, preset_id, play } = book
  return {
    id,
    title,
    kind,
    cover_line,
    cover,
    cover_url,
    preset_id,
    chapter: play.state.chapter,
    cast: namesOf(book),
    turn_count: play.rounds,
    updated_at: Math.floor(updatedAt / 1000),
  }
}
