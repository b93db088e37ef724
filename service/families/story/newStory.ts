/*
 * Turns a blueprint into a stored story with its first turns. A preset script becomes a blueprint
 * through `blueprintOf` and brings its own outline; for any other world `withOutline` gets one
 * from the model or the plain outline. `addStory` then fills in the defaults, builds the first
 * state and writes book, turns and usage. A room, the kind `god`, takes a different shape from
 * `withOutline`: three layers and no chapters, which is why the later steps allow for a missing
 * chapter.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { StoryRecord, StoryState } from '../../../contract/play/story.ts'
import { engines } from '../../engines/engines.ts'
import { plainOutline } from '../../seeds/stories/phrases.ts'
import type { Script } from '../../seeds/stories/script.ts'
import type { Service } from '../../service.ts'
import { usage } from '../../store/accounts/usage.ts'
import { stories } from '../../store/stories/stories.ts'
import type { Outline, StoryBook } from '../../store/stories/storyBook.ts'
import { chapterOf, entry, namesOf, openingChoices, recordOf, withCast } from './book.ts'
import { filled, texts } from './modelFields.ts'
import { outlinePrompt } from './prompts.ts'
import { newGod } from './roomRules.ts'

/** All that a story is made from. Only title, world and cast are needed. */
export interface StoryBlueprint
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

/**
 * What `addStory` and `firstState` require: both look up chapter 1 in the outline.
 */
interface OutlinedBlueprint extends StoryBlueprint {
  outline: Outline
}

const Ending = v.object({ title: filled(24), text: filled(400) })
/**
 * Locations and facts are checked after blanks are dropped, so a list of blanks alone fails.
 * Objects may be empty.
 */
const Chapter = v.object({
  title: filled(24),
  goal: filled(80),
  locations: v.pipe(texts(4, 24), v.nonEmpty()),
  facts: v.pipe(texts(4, 120), v.nonEmpty()),
  crisis: filled(80),
  flag: filled(24),
  objects: texts(4, 24),
})
/**
 * `who` is a place in the cast, from 0. The size of the cast isn't known here, so `withOutline`
 * brings a number that is too high back into range.
 */
const Layer = v.object({ who: v.pipe(v.number(), v.integer(), v.minValue(0)), hint: filled(120) })
/**
 * Texts that run too long are cut, but the number of chapters is strict: one or seven fail the
 * answer.
 */
const Planned = v.object({
  opening: filled(1500),
  chapters: v.pipe(v.array(Chapter), v.minLength(2), v.maxLength(6)),
  endings: v.object({ good: Ending, neutral: Ending, bad: Ending }),
  // Only a room needs them, and it can fall back on the chapters' facts
  layers: v.fallback(v.optional(v.pipe(v.array(Layer), v.minLength(3))), undefined),
})

/**
 * Takes over a script that already has its outline, so no model is asked. Layers in the outline
 * are what mark it as a room.
 */
export const blueprintOf = ({
  id,
  tagline,
  title,
  world,
  cast,
  opening,
  firstLine,
  outline,
}: Script): OutlinedBlueprint => ({
  title,
  cast,
  opening,
  firstLine,
  outline,
  kind: outline.layers ? 'god' : id === 'block' ? 'ensemble' : 'original',
  preset_id: id,
  // The plaza uses the same seed to name a book's music before it is taken
  ambient_seed: id,
  cover_line: tagline,
  world: { ...world, preset_id: id },
})

/** Plans chapters and endings for any world: by the model, else from the outline that fits all. */
export async function withOutline(
  service: Service,
  account: number,
  blueprint: StoryBlueprint,
): Promise<OutlinedBlueprint> {
  const { world, cast, title } = blueprint
  const { opening, layers, ...outline } = await engines(service).json(Planned, {
    account,
    purpose: 'story-outline',
    messages: outlinePrompt(blueprint),
    // The opening is the first of these texts that isn't empty, with the title as the last resort.
    fallback: () => ({
      ...plainOutline(world.place || '故事开始的地方'),
      opening: world.user_world || world.premise || world.detail || title,
    }),
  })
  // An opening that came with the blueprint wins and is used as it stands. In a planned one, marks
  // such as `{1}` become names, here that of the second cast member.
  const planned = { ...blueprint, opening: blueprint.opening || withCast(blueprint, opening) }
  if (blueprint.kind !== 'god') return { ...planned, outline }
  // Without usable layers, the last fact of each chapter serves as a truth, and the chapter's
  // place picks who holds it.
  const truths =
    layers ?? outline.chapters.flatMap(({ facts }) => facts.slice(-1)).map((hint, who) => ({ who, hint }))
  // Makes exactly three layers. With two chapters to draw on, the third takes the good ending's
  // text; in a cast of two its holder is 2 % 2, the first member. The cast must not be empty,
  // since the remainder would be NaN.
  const threeLayers = [0, 1, 2].map((place) => ({
    who: (truths[place]?.who ?? place) % cast.length,
    hint: truths[place]?.hint ?? outline.endings.good.text,
  }))
  // With `chapters` empty, `chapterOf` finds nothing, so a room starts without a goal or choices.
  return { ...planned, outline: { ...outline, chapters: [], layers: threeLayers } }
}

/**
 * In a room there is no first chapter: the scene falls back to the world's place, and goal and
 * title stay empty. Everyone in the cast starts out present, with a relation of 0.
 */
function firstState(blueprint: OutlinedBlueprint): StoryState {
  const { world, memento, difficulty } = blueprint
  const chapter = chapterOf(blueprint, 1)
  const names = namesOf(blueprint)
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
export function addStory(
  { store, now }: Service,
  account: number,
  blueprint: OutlinedBlueprint,
): StoryRecord {
  // `opening` and `firstLine` are taken out here because they are stored as turns, not as fields
  // of the book.
  const { opening = '', firstLine, ...fields } = blueprint
  const chapter = chapterOf(blueprint, 1)
  // The spread comes first, so that the defaults below also replace fields that are present but
  // undefined. `ambient_scene` uses `||`, so an empty one gives way to the world's as well.
  const book: StoryBook = {
    ...fields,
    id: randomUUID(),
    kind: blueprint.kind ?? (blueprint.cast.length >= 5 ? 'ensemble' : 'original'),
    cover_line: blueprint.cover_line ?? '',
    difficulty: blueprint.difficulty ?? 'normal',
    fall_rule: blueprint.fall_rule ?? 'book',
    ambient_scene: blueprint.ambient_scene || blueprint.world.ambient_scene,
    narration_len: 'normal',
    rewarded: 0,
    play: {
      state: firstState(blueprint),
      flags: {},
      chronicle: [],
      pitches: [],
      essentials: '',
      rounds: 0,
      offered: [],
      chapterTimes: [],
      choices: chapter ? openingChoices(chapter) : [],
      tally: { turns: 0, passed: 0, failed: 0 },
      god: blueprint.outline.layers && newGod(),
    },
  }
  const turns = [
    entry('narration', opening),
    ...(firstLine ? [entry('char', firstLine, book.cast[0]?.name)] : []),
  ]
  // Book, turns and usage are separate writes, hence the transaction asked for above.
  const shelf = store.use(stories)
  shelf.add(account, book, now())
  shelf.append(book.id, turns)
  store.use(usage).count(account, 'story', now())
  return recordOf(book, turns)
}
