import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { StoryRecord, StoryState } from '../../../contract/story.ts'
import { engines } from '../../engines/engines.ts'
import { plainOutline } from '../../seeds/stories/phrases.ts'
import type { Script } from '../../seeds/stories/script.ts'
import type { Service } from '../../service.ts'
import { stories } from '../../store/stories.ts'
import type { Outline, StoryBook } from '../../store/storyBook.ts'
import { usage } from '../../store/usage.ts'
import { chapterOf, entry, namesOf, openingChoices, recordOf } from './book.ts'
import { outlinePrompt } from './prompts.ts'
import { newGod } from './roomRules.ts'

/** All that a story is made from. Only title, world and cast are needed. */
export interface StoryMakings
  extends Pick<StoryBook, 'title' | 'world' | 'cast'>,
    Partial<
      Pick<
        StoryBook,
        | 'kind'
        | 'cover_line'
        | 'difficulty'
        | 'fall_rule'
        | 'memento'
        | 'ambient_scene'
        | 'ambient_seed'
        | 'cover'
        | 'cover_url'
        | 'preset_id'
      >
    > {
  /** The first narration. */
  opening?: string
  /** Said by the first of the cast. */
  firstLine?: string
}

export interface OutlinedMakings extends StoryMakings {
  outline: Outline
}

const words = (most: number) => v.pipe(v.string(), v.trim(), v.nonEmpty(), v.maxLength(most))
const few = <Item extends v.GenericSchema>(item: Item, least: number, most: number) =>
  v.pipe(v.array(item), v.minLength(least), v.maxLength(most))
const Ending = v.object({ title: words(24), text: words(400) })
const Planned = v.object({
  opening: words(1200),
  chapters: few(
    v.object({
      title: words(24),
      goal: words(80),
      locations: few(words(24), 1, 4),
      facts: few(words(120), 1, 4),
      crisis: words(80),
      flag: words(24),
      objects: few(words(24), 0, 4),
    }),
    2,
    6,
  ),
  endings: v.object({ good: Ending, neutral: Ending, bad: Ending }),
  layers: v.optional(
    few(v.object({ who: v.pipe(v.number(), v.integer(), v.minValue(0)), hint: words(120) }), 3, 3),
  ),
})

export const makingsOf = ({
  id,
  tagline,
  title,
  world,
  cast,
  opening,
  firstLine,
  outline,
}: Script): OutlinedMakings => ({
  title,
  cast,
  opening,
  firstLine,
  outline,
  kind: outline.layers ? 'god' : id === 'block' ? 'ensemble' : 'original',
  preset_id: id,
  cover_line: tagline,
  world: { ...world, preset_id: id },
})

/** Plans chapters and endings for any world: by the model, else from the outline that fits all. */
export async function withOutline(
  service: Service,
  account: number,
  makings: StoryMakings,
): Promise<OutlinedMakings> {
  const { world, cast, title } = makings
  const { opening, layers, ...outline } = await engines(service).json(Planned, {
    account,
    purpose: 'story-outline',
    messages: outlinePrompt(makings),
    fallback: () => ({
      ...plainOutline(world.place || '故事开始的地方'),
      opening: world.user_world || world.premise || world.detail || title,
    }),
  })
  const planned = { ...makings, opening: makings.opening || opening }
  if (makings.kind !== 'god') return { ...planned, outline }
  const truths =
    layers ?? outline.chapters.flatMap(({ facts }) => facts.slice(-1)).map((hint, who) => ({ who, hint }))
  const threeLayers = [0, 1, 2].map((place) => ({
    who: (truths[place]?.who ?? place) % cast.length,
    hint: truths[place]?.hint ?? outline.endings.good.text,
  }))
  return { ...planned, outline: { ...outline, chapters: [], layers: threeLayers } }
}

function firstState(makings: OutlinedMakings): StoryState {
  const { world, memento, difficulty } = makings
  const chapter = chapterOf(makings, 1)
  const names = namesOf(makings)
  return {
    scene: chapter?.locations[0] ?? world.place ?? '',
    goal: chapter?.goal ?? '',
    chapter: 1,
    chapter_title: chapter?.title ?? '',
    stats: { hp: difficulty === 'hard' ? 80 : 100, mind: 100 },
    insight: 0,
    tension: 0,
    props: {},
    dice_armed: false,
    hint: false,
    ward: false,
    dead: false,
    finished: false,
    attach: '',
    relations: Object.fromEntries(names.map((name) => [name, 0])),
    mood: {},
    present: names,
    items: [world.carry, memento?.name].filter((item): item is string => Boolean(item)),
    facts_known: [],
  }
}

/** Stores a new story with its opening. Call it within a transaction. */
export function addStory({ store, now }: Service, account: number, makings: OutlinedMakings): StoryRecord {
  const { opening = '', firstLine, ...fields } = makings
  const chapter = chapterOf(makings, 1)
  const book: StoryBook = {
    ...fields,
    id: randomUUID(),
    kind: makings.kind ?? (makings.cast.length >= 5 ? 'ensemble' : 'original'),
    cover_line: makings.cover_line ?? '',
    difficulty: makings.difficulty ?? 'normal',
    fall_rule: makings.fall_rule ?? 'book',
    ambient_scene: makings.ambient_scene || makings.world.ambient_scene,
    narration_len: 'normal',
    rewarded: 0,
    play: {
      state: firstState(makings),
      flags: {},
      chronicle: [],
      pitches: [],
      essentials: '',
      rounds: 0,
      offered: [],
      chapterTimes: [],
      choices: chapter ? openingChoices(chapter) : [],
      tally: { turns: 0, passed: 0, failed: 0 },
      god: makings.outline.layers && newGod(),
    },
  }
  const turns = [
    entry('narration', opening),
    ...(firstLine ? [entry('char', firstLine, book.cast[0]?.name)] : []),
  ]
  const shelf = store.use(stories)
  shelf.add(account, book, now())
  shelf.append(book.id, turns)
  store.use(usage).count(account, 'story', now())
  return recordOf(book, turns)
}
