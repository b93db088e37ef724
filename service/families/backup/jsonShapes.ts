// What the service relies on in the JSON that it keeps in columns. Members that it only passes on aren't listed: the
// client checks those itself.
import * as v from 'valibot'
import type { Life } from '../../simulation/lifeState.ts'
import type { MessageExtras } from '../../store/chats/messages.ts'
import type { Snapshot, StoryBook } from '../../store/stories/storyBook.ts'

const Text = v.string()
const Texts = v.array(Text)
/**
 * Whole numbers from 0 to 1,000,000: 2.5, -1 and 1e7 are refused.
 */
const Count = v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(1e6))
/**
 * `v.object({})` would take an array too, so the check before it turns arrays away. `null` gets
 * past that check and fails at the object. Whatever members there are pass unexamined.
 */
const AnyRecord = v.pipe(
  v.unknown(),
  v.check((value) => !Array.isArray(value)),
  v.object({}),
)
/**
 * Gives entries, not a schema, so that several sets can be spread into one `v.object`. The `const`
 * type parameter keeps the names as literals, which the comparison with the service's types in
 * `AcceptedRecords` needs.
 */
const texts = <const Name extends string>(...names: Name[]) => v.entriesFromList(names, Text)
const optionalTexts = <const Name extends string>(...names: Name[]) =>
  v.entriesFromList(names, v.optional(Text))
const list = <const Entries extends v.ObjectEntries>(entries: Entries) => v.array(v.object(entries))
/**
 * For lists that must have a first element: `[]` passes `list` and fails here.
 */
const filledList = <const Entries extends v.ObjectEntries>(entries: Entries) =>
  v.pipe(list(entries), v.minLength(1))

/**
 * `{}` passes, but a member that is present must have its type: `images: 'a.png'` is refused.
 */
const Extras = v.object({
  ...optionalTexts('audio', 'seen'),
  images: v.optional(Texts),
  stickers: v.optional(Texts),
})

const Schedule = v.optional(list(texts('time', 'activity')))
/**
 * Members that aren't named here don't make a state fail. Absence has three grades:
 * `seededUnlocks` may be missing, `turning` may be null but must be there, and `wallet` or `log`
 * must be an object with its parts. `friends` and `milestones` need at least one element, while
 * the other lists may be empty.
 */
const LifeState = v.object({
  ...texts('name', 'setting'),
  ...optionalTexts('about', '_today_narrative', '_offline_narrative'),
  startedOn: v.pipe(Text, v.isoDate()),
  environment: v.object(optionalTexts('name', 'city')),
  career: v.object(optionalTexts('company', 'position')),
  wallet: v.object({
    monthly_expenses: AnyRecord,
    fixed_expenses: AnyRecord,
    log: list(texts('date', 'note')),
  }),
  mood: v.object({ dimensions: AnyRecord, history: list(texts('date')) }),
  health: v.object({ log: list(texts('date', 'event')) }),
  schedule: v.optional(v.object({ weekday: Schedule, weekend: Schedule })),
  events: list(texts('id', 'date', 'title', 'description')),
  log: v.object({ today: list(texts('time', 'content')), history: list({ date: Text, events: Texts }) }),
  social_circle: v.object({ friends: filledList(texts('name')) }),
  dreams: list(texts('date', 'content')),
  memories: list({ ...texts('date', 'topic', 'content'), tags: Texts }),
  timeline: list(texts('id', 'date', 'title', 'description')),
  diary: list(texts('date', 'content')),
  letters: list(texts('id', 'date', 'title', 'content')),
  goal: v.object({ description: Text, milestones: filledList(texts('description')) }),
  turning: v.nullable(
    v.object({ ...texts('title', 'description'), theme: Count, choices: list(texts('label')) }),
  ),
  dreamStep: Count,
  unlocked: v.record(Text, Text),
  newUnlocks: Texts,
  seededUnlocks: v.optional(Texts),
})

/**
 * Stands in both `Book` and `Checkpoint`, so a stricter rule here also applies to the checkpoints
 * in an export. The `god` lists take any objects, as `list({})` names no members.
 */
const Play = v.object({
  state: v.object({
    ...texts('scene', 'goal'),
    ...v.entriesFromList(['stats', 'props', 'relations', 'mood'], AnyRecord),
    ...v.entriesFromList(['present', 'items', 'facts_known'], Texts),
    chapter: Count,
  }),
  ...v.entriesFromList(['flags', 'tally'], AnyRecord),
  ...v.entriesFromList(['choices', 'pitches', 'offered'], Texts),
  essentials: Text,
  chronicle: list(texts('title', 'text')),
  chapterTimes: v.array(v.number()),
  god: v.optional(
    v.object({ ...v.entriesFromList(['notes', 'whispers', 'plants'], list({})), directs: Texts }),
  ),
})
const Ending = v.object(texts('title', 'text'))
/**
 * An outline with an empty list of chapters passes, but all three endings must be there.
 */
const Book = v.object({
  ...texts('kind', 'title'),
  world: AnyRecord,
  cast: list(texts('name', 'persona', 'secret')),
  outline: v.object({
    chapters: list({
      ...texts('title', 'goal', 'crisis', 'flag'),
      ...v.entriesFromList(['locations', 'facts', 'objects'], Texts),
    }),
    endings: v.object({ good: Ending, neutral: Ending, bad: Ending }),
    layers: v.optional(list({ who: Count, hint: Text })),
  }),
  play: Play,
})
const Checkpoint = v.object({ play: Play, names: Texts, message: Text, spent: Texts })

/**
 * The check lies in the constraint: `Stored` has to be assignable to what the shape takes in, or
 * naming the pair is a compile error. If a service type made `title` optional, `texts('title')`
 * would no longer accept it. Limits that the types don't express, such as the range of `Count` or
 * a minimum length, aren't compared.
 */
type Accepted<Stored extends v.InferInput<Shape>, Shape extends v.GenericSchema> = Stored

/** Stops compiling when a shape would refuse something that the service itself may write. */
export type AcceptedRecords = [
  Accepted<MessageExtras, typeof Extras>,
  Accepted<Life, typeof LifeState>,
  Accepted<StoryBook, typeof Book>,
  Accepted<Snapshot, typeof Checkpoint>,
]

/** The JSON columns of the tables that an export holds. A new one needs an entry here. */
export const jsonShapes: Partial<Record<string, Record<string, v.GenericSchema>>> = {
  agent: { record: v.object(texts('id')) },
  chat_archive_page: { messages: list(texts('role', 'content')) },
  chat_message: { more: Extras },
  file: { details: AnyRecord },
  life: { state: LifeState },
  moment_post: { pictures: Texts },
  service_sweep: { record: v.object({ closed: list({}) }) },
  skill: { profile: v.object(optionalTexts('occupation')), voice: AnyRecord },
  story: { book: Book },
  story_checkpoint: { snapshot: Checkpoint },
  user_weather: { record: v.object(texts('date', 'city', 'condition')) },
  voice: { sound: v.object({ ...texts('variant', 'desc'), pitch: v.number(), rate: v.number() }) },
  weekly_task: { days: v.pipe(v.array(v.picklist([0, 1, 2, 3, 4, 5, 6])), v.minLength(1)) },
}
