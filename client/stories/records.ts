// Readers that turn the story service's replies into validated records.
import {
  fieldsOf,
  idOf,
  listOf,
  numberOf,
  oneOf,
  optionalNumber,
  optionalText,
  recordOf,
  textOf,
  textsOf,
} from '../../contract/fields.ts'
import {
  type CastProposal,
  type ChapterBill,
  type CheckResult,
  type ChronicleEntry,
  type CoverFields,
  difficulties,
  fallRules,
  type GodState,
  type Memento,
  propKeys,
  type StoryCheckpoint,
  type StoryCollection,
  type StoryFinale,
  type StoryPreset,
  type StoryRecord,
  type StoryShopItem,
  type StoryState,
  type StoryStreamEvent,
  type StorySummary,
  type StoryTurn,
  type StoryWorld,
  verdicts,
  worldTexts,
} from '../../contract/play/story.ts'

/**
 * Takes the reader for a single value first, then the record and the wanted keys. The keys become
 * the type of the result, so a misspelt one shows up where a typed record is built from it.
 */
const fieldReader =
  <Value>(read: (value: unknown) => Value) =>
  <const Key extends string>(value: unknown, ...keys: Key[]) => {
    const fields = recordOf(value)
    // Goes by the wanted keys and not by those of the record: a missing field still gets its
    // entry, and an unknown one is dropped.
    return Object.fromEntries(keys.map((key) => [key, read(fields[key])])) as Record<Key, Value>
  }

/** The named fields of a record, each empty, 0 or false when it is missing. */
export const texts = fieldReader((value) => textOf(value))
const numbers = fieldReader((value) => numberOf(value))
/**
 * Just a literal true counts; 1 or 'true' gives false.
 */
const switches = fieldReader((value) => value === true)
const lists = fieldReader(textsOf)
const optionalTexts = fieldReader(optionalText)

/**
 * Unlike the field readers, this keeps whatever keys the record has, for maps whose names come
 * from the story, such as relations between characters.
 */
const mapOf = <Value>(value: unknown, read: (item: unknown) => Value) =>
  Object.fromEntries(Object.entries(recordOf(value)).map(([key, item]) => [key, read(item)]))
const records = (value: unknown) => listOf(value, fieldsOf)
const verdictOf = (value: unknown) => oneOf(value, verdicts)
/**
 * The record's own preset wins over the one in its world.
 */
const coverOf = (value: unknown): CoverFields => ({
  ...optionalTexts(value, 'cover_url', 'cover'),
  preset_id:
    optionalText(recordOf(value).preset_id) ?? optionalText(recordOf(recordOf(value).world).preset_id),
})
/** A cast entry may be just a name. */
const castOf = (value: unknown) =>
  listOf(value, (member) =>
    texts(typeof member === 'string' ? { name: member } : member, 'name', 'avatar', 'persona', 'secret'),
  )

/**
 * Undefined means that no state was sent, which differs from a state full of empty fields. storyOf
 * turns it into null, while eventOf passes it on as it is.
 */
export function stateOf(value: unknown): StoryState | undefined {
  const state = fieldsOf(value)
  if (!state) return
  const { hp, mind } = recordOf(state.stats)
  return {
    ...texts(state, 'scene', 'goal', 'chapter_title', 'attach'),
    ...numbers(state, 'chapter', 'insight', 'tension'),
    ...switches(state, 'dice_armed', 'hint', 'ward', 'dead', 'finished'),
    ...lists(state, 'present', 'items'),
    stats: { hp: numberOf(hp, 100), mind: numberOf(mind, 100) },
    props: mapOf(state.props, (count) => numberOf(count)),
    relations: mapOf(state.relations, (level) => numberOf(level)),
    mood: mapOf(state.mood, (mood) => textOf(mood)),
    facts_known: listOf(state.facts_known, idOf),
  }
}

/**
 * The lists are there even when the service leaves them out, so actCount and notTaken can read
 * them without a check. An ending that isn't among the verdicts stays undefined, and isOver then
 * goes by the rounds alone.
 */
export function godOf(value: unknown): GodState | undefined {
  const god = fieldsOf(value)
  if (!god) return
  const cards = (list: unknown) => records(list).map((card) => texts(card, 'who', 'text'))
  return {
    ...numbers(god, 'layer', 'budget', 'used', 'rounds', 'direct_left'),
    notes: records(god.notes).map((note) => ({
      ...numbers(note, 'layer'),
      ...texts(note, 'who', 'hint', 'said'),
    })),
    directs: textsOf(god.directs),
    whispers: cards(god.whispers),
    plants: cards(god.plants),
    attach: textOf(god.attach),
    ending: verdictOf(god.ending),
  }
}

/**
 * Undefined when no list was sent, as opposed to an empty one. An event keeps that difference;
 * storyOf turns both into an empty list.
 */
const chronicleOf = (value: unknown): ChronicleEntry[] | undefined =>
  Array.isArray(value)
    ? records(value).map((entry) => ({
        ...numbers(entry, 'ch'),
        ...texts(entry, 'title', 'text'),
        ending: verdictOf(entry.ending),
      }))
    : undefined

/**
 * The verdicts are read as one number for each known verdict, 0 where none was sent.
 */
function finaleOf(value: unknown): StoryFinale | undefined {
  const finale = fieldsOf(value)
  return (
    finale && {
      ...texts(finale, 'title', 'text', 'echo'),
      verdicts: numbers(finale.verdicts, ...verdicts),
      ending_key: verdictOf(finale.ending_key),
      hp: numberOf(finale.hp, 100),
    }
  )
}

function worldOf(value: unknown): StoryWorld {
  const { textures, player } = recordOf(value)
  return {
    ...optionalTexts(value, ...worldTexts),
    textures: textsOf(textures),
    player: texts(player, 'name', 'role', 'avatar'),
  }
}

/**
 * A role outside the three listed ones counts as a character's line, so a turn with a new or
 * missing role is still kept.
 */
const turnOf = ({ role, name, text, inner }: Record<string, unknown>): StoryTurn => ({
  role: oneOf(role, ['narration', 'user', 'sys']) ?? 'char',
  name: textOf(name),
  text: textOf(text),
  inner: textOf(inner),
})

/** A fact that is a plain text is its own id. */
const factOf = (fact: unknown) =>
  typeof fact === 'string'
    ? { id: fact, text: fact }
    : { id: idOf(recordOf(fact).id), text: textOf(recordOf(fact).text) }

/**
 * A story without an id is none, as later calls to the service need it. Other gaps are filled:
 * 'normal' for length and difficulty, 'book' for the fall rule, null for the state.
 */
export function storyOf(value: unknown): StoryRecord | undefined {
  const story = recordOf(value)
  const id = idOf(story.id)
  if (!id) return
  const progress = recordOf(story.progress)
  // The stored end of a chapter has the shape of the stream event and goes through the same
  // reader. The check of the type below drops any other event that might stand there.
  const end = eventOf(story.chapter_end)
  return {
    id,
    ...texts(story, 'title', 'essentials', 'cover_line', 'status'),
    ...lists(story, 'choices', 'pitches'),
    ...optionalTexts(story, 'ambient_scene', 'ambient_seed'),
    ...coverOf(story),
    turns: records(story.turns).map(turnOf),
    state: stateOf(story.state) ?? null,
    progress: { chapter: optionalNumber(progress.chapter), flags: recordOf(progress.flags) },
    chapter: optionalNumber(story.chapter),
    chapter_plan: records(story.chapter_plan).map((plan) => ({
      title: textOf(plan.title),
      facts: listOf(plan.facts, factOf),
      locations: textsOf(plan.locations),
    })),
    ending_plan: records(story.ending_plan).map((plan) => ({
      key: verdictOf(plan.key),
      ...texts(plan, 'title', 'hint'),
      requires: textsOf(plan.requires),
    })),
    chronicle: chronicleOf(story.chronicle) ?? [],
    chapter_end: end?.type === 'chapter_end' ? end : undefined,
    finale: finaleOf(story.finale),
    turn_count: optionalNumber(story.turn_count),
    // Empty before the first turn, and compared by the service like any other
    turn_id: textOf(story.turn_id),
    cast: castOf(story.cast),
    world: worldOf(story.world),
    god: godOf(story.god),
    narration_len: optionalText(story.narration_len) ?? 'normal',
    feedback: oneOf(story.feedback, ['up', 'down']),
    difficulty: oneOf(story.difficulty, difficulties) ?? 'normal',
    fall_rule: oneOf(story.fall_rule, fallRules) ?? 'book',
    memento: fieldsOf(story.memento) && texts(story.memento, 'name', 'from', 'era', 'place', 'excerpt'),
  }
}

/**
 * The cast is read in full, so that plain names and records both work, and then cut down to the
 * names.
 */
export const summaryOf = (item: unknown): StorySummary => ({
  id: idOf(recordOf(item).id),
  ...texts(item, 'title', 'kind', 'cover_line'),
  ...numbers(item, 'chapter', 'turn_count', 'updated_at'),
  ...coverOf(item),
  cast: castOf(recordOf(item).cast).map(({ name }) => name),
})

export const presetOf = (item: unknown): StoryPreset => ({
  ...texts(item, 'id', 'title', 'tagline'),
  ...numbers(item, 'people'),
  ...coverOf(item),
})

/** A proposal without people is none. */
export function proposalOf(value: unknown): CastProposal | undefined {
  // Works on raw fields, so readingOf can pass its cast_count and cast_reason under the names
  // expected here.
  const { count, reason, cast, player } = recordOf(value)
  const members = records(cast).map((member) =>
    texts(member, 'name', 'avatar', 'role', 'relation', 'want', 'secret'),
  )
  if (members.length === 0) return
  // Without a count of its own, the proposal takes the number of its members: three people give 3.
  return {
    count: numberOf(count, members.length),
    reason: textOf(reason),
    cast: members,
    player: texts(player, 'name', 'role', 'avatar'),
  }
}

/** What the service has made of the player's description of a world. */
export function readingOf(value: unknown) {
  // The description's fields lie flat in the reply and are sorted here into tags and a proposal.
  // At most two textures are kept, and the proposal is undefined when no people came with it.
  const { textures, cast_count, cast_reason, cast, player } = recordOf(value)
  return {
    ...texts(value, 'polished', 'title', 'hook'),
    tags: {
      ...texts(value, 'place', 'era', 'tone', 'ambient_scene', 'weather', 'rule'),
      textures: textsOf(textures).slice(0, 2),
    },
    proposal: proposalOf({ count: cast_count, reason: cast_reason, cast, player }),
  }
}

export const checkpointOf = (item: unknown): StoryCheckpoint => ({
  id: idOf(recordOf(item).id),
  ...texts(item, 'label', 'scene', 'goal'),
  ...switches(item, 'free'),
})

/**
 * An item whose key isn't among propKeys gives undefined. buyProp uses the key to look up the
 * player's count and to order, so an unknown one must not get through.
 */
export function shopItemOf(item: unknown): StoryShopItem | undefined {
  const key = oneOf(recordOf(item).key, propKeys)
  return key && { key, ...texts(item, 'mark', 'name', 'desc'), ...numbers(item, 'price') }
}

export const mementoOf = (item: unknown): Memento => ({
  ...texts(item, 'name', 'story', 'excerpt', 'era', 'place'),
  ...numbers(item, 'ch'),
})

/**
 * A missing part becomes an empty list or zeros, so a reply without any content still gives a
 * complete collection.
 */
export function collectionOf(value: unknown): StoryCollection {
  const { stats, items, mementos, books, endings } = recordOf(value)
  return {
    stats: numbers(stats, ...verdicts, 'total', 'endings_total'),
    items: records(items).map((item) => ({
      ...numbers(item, 'ch'),
      ...texts(item, 'title', 'story'),
      ending: verdictOf(item.ending),
    })),
    mementos: listOf(mementos, mementoOf),
    books: records(books).map((book) => ({
      id: idOf(book.id),
      ...texts(book, 'title', 'finale'),
      ...coverOf(book),
    })),
    endings: records(endings).map((page) => ({
      ...texts(page, 'title', 'story'),
      ...numbers(page, 'total', 'index'),
      ending: verdictOf(page.ending),
    })),
  }
}

/**
 * Undefined without a record, so that a missing check isn't taken for a failed roll of 0.
 */
const checkOf = (value: unknown): CheckResult | undefined =>
  fieldsOf(value) && {
    ...texts(value, 'what', 'stat'),
    ...numbers(value, 'dc', 'mod', 'roll'),
    ...switches(value, 'lucky', 'ok'),
  }

/**
 * Sets neither picking nor picked, so a bill fresh from the service passes the guard in
 * pickBillObject.
 */
const billOf = (value: unknown): ChapterBill | undefined =>
  fieldsOf(value) && {
    ...texts(value, 'summary', 'key_choice', 'plant', 'payoff', 'next_goal', 'next_pressure'),
    ...lists(value, 'flags', 'facts', 'object_choices', 'locations'),
  }

/** Undefined for a type that this client doesn't know. */
export function eventOf(value: unknown): StoryStreamEvent | undefined {
  // The shared fields are read before the type is known. That does no harm, since the readers
  // accept missing values, and each case then passes on just what belongs to its type.
  const event = recordOf(value)
  const { type } = event
  const { text, name, inner, title, message } = texts(event, 'text', 'name', 'inner', 'title', 'message')
  const state = stateOf(event.state)
  const items = textsOf(event.items)
  const chapter = optionalNumber(event.chapter)
  const chronicle = chronicleOf(event.chronicle)
  // There is no default on purpose of the return type: a type without a case runs past the switch
  // and gives undefined.
  switch (type) {
    case 'narration':
    case 'essentials':
    case 'revive':
      return { type, text }
    case 'line':
      return { type, name, text, inner }
    case 'choices':
    case 'pitches':
      return { type, items }
    // The state may be undefined here, which says that the event brought none.
    case 'prop_use':
    case 'items':
    case 'rels':
    case 'vitals':
      return { type, state, text }
    case 'flags':
      return { type, state, items, text }
    case 'book_end':
      return { type, state, chronicle, finale: finaleOf(event.finale) }
    case 'chapter':
      return { type, chapter }
    case 'state':
    // An absent turn_id stays undefined here, whereas storyOf reads it as an empty text. An event
    // can thus leave the id open.
    case 'died':
      return {
        type,
        state,
        turn_count: optionalNumber(event.turn_count),
        turn_id: optionalText(event.turn_id),
      }
    case 'check':
      return { type, check: checkOf(event.check) }
    case 'chapter_end':
      // The reward is an object even when none was sent, with its name undefined. Ending and bill
      // are undefined as a whole, so they can be tested directly.
      return {
        type,
        chapter,
        title,
        chronicle,
        reward: optionalTexts(event.reward, 'name'),
        ending: fieldsOf(event.ending) && texts(event.ending, 'label', 'text'),
        bill: billOf(event.bill),
      }
    case 'god':
      // Just a literal true reports that the player has left the body.
      return { type, god: godOf(event.god), detached: event.detached === true }
    case 'god_end':
      return { type, ending: verdictOf(event.ending) }
    case 'error':
      return { type, message }
  }
}
