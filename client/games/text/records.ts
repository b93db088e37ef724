// The replies of the text games, read into records whose fields are all there.
import {
  fieldsOf,
  idOf,
  listOf,
  numberOf,
  optionalNumber,
  recordOf,
  textOf,
  textsOf,
} from '../../../contract/fields.ts'
import {
  type AiGameChoice,
  type AiGameInfo,
  type AiGameStats,
  type PendingAiGame,
  textGames,
} from '../../../contract/play/textGames.ts'

/** Reads the fields that `defaults` names, each as the type of its default. Lists are lists of texts. */
function shaped<Shape extends object>(defaults: Shape, value: unknown): Shape {
  // The result is built from the keys of the defaults, so a missing field is still present and an
  // unknown one is dropped. A default number also stands in for an unusable value, whereas a
  // default text only marks the type: idOf isn't given it.
  const fields = recordOf(value)
  const read = (given: unknown, fallback: unknown) => {
    if (typeof fallback === 'string') return idOf(given)
    if (typeof fallback === 'number') return numberOf(given, fallback)
    if (typeof fallback === 'boolean') return Boolean(given)
    // A default that is itself an object is the shape for the nested record, so `dex` is read
    // field by field even when the reply leaves it out.
    return Array.isArray(fallback) ? textsOf(given) : shaped(recordOf(fallback), given)
  }
  return Object.fromEntries(
    Object.entries(defaults).map(([key, fallback]) => [key, read(fields[key], fallback)]),
  ) as Shape
}

const shapedList = <Shape extends object>(defaults: Shape, value: unknown) =>
  listOf(value, (item) => shaped(defaults, item))

/**
 * Marks a field as a list of texts. Its content is never used, since the list is read from the
 * reply alone.
 */
const texts: string[] = []
const attributes = { constitution: 0, intelligence: 0, charisma: 0, wealth: 0, luck: 0 }

export const gamesOf = (value: unknown): AiGameInfo[] =>
  shapedList({ id: '', name: '', emoji: '', desc: '' }, value)

/**
 * Loaded games come first, so their names win over the built-in ones. An id found in neither still
 * gets a usable descriptor, with the id as its name.
 */
export const descriptorOf = (id: string, loaded: AiGameInfo[]): AiGameInfo =>
  [...loaded, ...textGames].find((game) => game.id === id) ?? { id, name: id, emoji: '🎮', desc: '' }

export const pendingOf = (value: unknown): PendingAiGame[] =>
  shapedList(
    { session_id: '', game: '', game_label: '', agent_name: '', progress: '', spent: 0, emoji: '' },
    value,
  )

export const partnersOf = (value: unknown) =>
  shapedList({ id: '', name: '', avatar: '', avatarImage: '' }, value).map(
    ({ id, name, avatar, avatarImage }) => {
      // `avatar` wins over `avatarImage`. Only something that can be loaded as an image passes: a
      // data, blob or http(s) address, or a path starting with a slash. Anything else, such as an
      // emoji used as an avatar, gives an empty picture.
      const address = avatar || avatarImage
      return { id, name, picture: /^(data:|blob:|https?:\/\/|\/)/i.test(address) ? address : '' }
    },
  )
export type Partner = ReturnType<typeof partnersOf>[number]

function entryOf(value: unknown) {
  // An entry is either a pair like ['cat', '猫'] or a record with `id` and `name`. One without a
  // name is shown by its id.
  const [id, name] = Array.isArray(value) ? value : [recordOf(value).id, recordOf(value).name]
  return { id: idOf(id), name: textOf(name) || idOf(id) }
}

export function optionsOf(reply: unknown) {
  const { options, cost, hell_unlocked, hell_need } = recordOf(reply)
  // `call` and `win` fall back to 1 and 8 when they are missing or 0. `open` may stay 0, which
  // costLines takes to mean that starting is free.
  const { open, call, win } = shaped({ open: 0, call: 0, win: 0 }, cost)
  return {
    groups: Object.entries(recordOf(options)).map(([key, entries]) => ({
      key,
      entries: listOf(entries, entryOf),
    })),
    cost: { open, call: call || 1, win: win || 8 },
    isHellOpen: Boolean(hell_unlocked),
    hellNeed: numberOf(hell_need) || 5,
  }
}
export type AiGameOptions = ReturnType<typeof optionsOf>

/** The options that a resumed game was started with. */
export const chosenOf = (value: unknown) =>
  Object.fromEntries(Object.entries(recordOf(value)).map(([group, id]) => [group, idOf(id)]))

/**
 * Choices come as bare texts, as [id, label] pairs or as records. A bare text gets an empty id, so
 * isWriteIn is false for it. In a record the first of `label`, `name` and `text` that isn't empty
 * becomes the label, and the other two names are left out of the result.
 */
function choiceOf(value: unknown): AiGameChoice {
  if (typeof value === 'string') return { id: '', label: value }
  if (Array.isArray(value)) return { id: idOf(value[0]), label: idOf(value[1]) }
  const { name, text, ...choice } = shaped(
    { id: '', label: '', name: '', text: '', kind: '', kind_label: '', cost: 0 },
    value,
  )
  return { ...choice, label: choice.label || name || text }
}

/**
 * A choice without a label would be an empty button, so it is dropped. A message with nothing but
 * such choices counts as having none in currentChoices.
 */
export const choicesOf = (value: unknown) => listOf(value, choiceOf).filter(({ label }) => label)

/**
 * The talents are read apart from the rest because they are records, while shaped reads a list as
 * texts. They also change their name, from `talent_candidates` to `talents`.
 */
function formOf(value: unknown) {
  const names = { constitution: '', intelligence: '', charisma: '', wealth: '', luck: '' }
  return {
    ...shaped(
      {
        title: '',
        desc: '',
        world_name: '',
        role_card_name: '',
        birth: texts,
        alloc_pool: 0,
        attr_names: names,
        stats: attributes,
      },
      value,
    ),
    talents: shapedList({ id: '', name: '', grade: '', desc: '' }, recordOf(value).talent_candidates),
  }
}
export type LifeForm = ReturnType<typeof formOf>

/**
 * One flat shape serves the results of all the games. A turtle result therefore also has `epitaph`
 * and `hp_max`, at their defaults, and each card picks the fields of its own game.
 */
const resultDefaults = {
  game: '',
  won: false,
  title: '',
  text: '',
  points: 0,
  spent: 0,
  hook: '',
  reason: '',
  // The guessing games
  asks: 0,
  clues: 0,
  hits: texts,
  miss: texts,
  guess: '',
  mode: '',
  reveal: '',
  dex: { total: 0, best_asks: 0, new: false },
  // The story
  seed_label: '',
  tone_label: '',
  turns: 0,
  max_turns: 0,
  grade: '',
  story_title: '',
  intro: texts,
  best: '',
  weird: '',
  tail: '',
  // The adventure
  world_label: '',
  goal: '',
  hp: 0,
  hp_max: 4,
  items_used: texts,
  end_title: '',
  // The life
  world_name: '',
  age: 0,
  cause: '',
  nodes: texts,
  epitaph: '',
  five: { happy: 0, health: 0, achieve: 0, relation: 0, regret: 0 },
}

function resultOf(value: unknown) {
  // `score` and the `hp` of a step are read apart from the defaults, where a missing number would
  // turn into 0 and look like a real one.
  const { score, steps } = recordOf(value)
  return {
    ...shaped(resultDefaults, value),
    score: optionalNumber(score),
    steps: listOf(steps, (step) => ({
      ...shaped({ n: 0, label: '', kind: '', kind_label: '', cost: 0 }, step),
      hp: optionalNumber(recordOf(step).hp),
    })),
  }
}
export type AiGameResult = ReturnType<typeof resultOf>

/**
 * The `type` decides which further fields a message has, and `as const` keeps it a literal, so a
 * check such as type === 'result' gives typed access to `result`.
 */
function bodyOf(value: unknown) {
  const { type, recap, node_options } = recordOf(value)
  switch (type) {
    case 'soup':
      return {
        type,
        ...shaped({ soup_no: '', difficulty_label: '', scenario: '', suggest: texts }, value),
      } as const
    case 'sys':
      return {
        type,
        recap: fieldsOf(recap) && shaped({ text: '', yes: texts, no: texts, half: texts }, recap),
      } as const
    case 'clue':
      return { type, ...shaped({ clue_no: 0, clue_max: 0 }, value) } as const
    case 'config':
      return { type, form: formOf(value) } as const
    case 'node':
      return { type, ways: shapedList({ label: '', hint: '' }, node_options) } as const
    case 'result':
      return { type, result: resultOf(value) } as const
    default:
      // Types without a case end up as 'chat', so code that looks at `type` meets a closed set of
      // values.
      return { type: type === 'event' ? 'event' : 'chat' } as const
  }
}

export const messagesOf = (value: unknown) =>
  listOf(value, (message) => ({
    ...shaped({ role: '', text: '', age: 0, cut: '' }, message),
    options: choicesOf(recordOf(message).options),
    ...bodyOf(message),
  }))
export type AiGameMessage = ReturnType<typeof messagesOf>[number]

/**
 * These defaults also define the AiGameState type. The limits `max_asks`, `hp_max` and `max_age`
 * aren't 0, so a count shown against one of them still makes sense when the reply omits it, as in
 * 3/20.
 */
const stateDefaults = {
  // The guessing games
  q_count: 0,
  asks_left: 0,
  verifies: 0,
  clue_max: 0,
  mode: '',
  max_asks: 20,
  category_label: '',
  // The story and the adventure
  turns: 0,
  max_turns: 0,
  tone_label: '',
  seed_label: '',
  hp: 0,
  hp_max: 4,
  goal: '',
  items: texts,
  // The life
  age: 0,
  max_age: 100,
  world_name: '',
  stats: attributes,
}
export type AiGameState = typeof stateDefaults
/**
 * A reply without a state record gives no state rather than one full of zeros, and afterMove then
 * keeps the previous state.
 */
export const stateOf = (value: unknown) => fieldsOf(value) && shaped(stateDefaults, value)

/**
 * Undefined means that there was no record to read, which loadStats reports as a failure. A record
 * without games gives empty lists and zero totals instead.
 */
export function statsOf(value: unknown): AiGameStats | undefined {
  const fields = fieldsOf(value)
  if (!fields) return
  return {
    ...shaped({ total: { played: 0, won: 0, rate: 0 }, best_streak: 0, streak: 0 }, fields),
    games: shapedList({ id: '', name: '', won: 0, played: 0, rate: 0 }, fields.games),
    by_agent: shapedList({ agent_id: '', name: '', won: 0, played: 0 }, fields.by_agent),
    history: shapedList(
      { game_type: '', agent_id: '', title: '', review: '', won: false, ts_str: '' },
      fields.history,
    ),
  }
}
