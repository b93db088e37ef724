// Interactive stories: the records, the turn request and the events of its stream.

export const verdicts = ['good', 'neutral', 'bad'] as const
export type Verdict = (typeof verdicts)[number]
export const difficulties = ['easy', 'normal', 'hard'] as const
export type Difficulty = (typeof difficulties)[number]
export const fallRules = ['book', 'chapter', 'none'] as const
export type FallRule = (typeof fallRules)[number]
export const narrationLengths = ['short', 'normal', 'long'] as const
export type NarrationLength = (typeof narrationLengths)[number]
export type StoryKind = 'original' | 'fanfic' | 'god' | 'ensemble'

export const propKeys = ['candle', 'sand', 'dice', 'hint', 'ward'] as const
export type StoryProp = (typeof propKeys)[number]

/** `armedBy` is the field of the state that says whether the prop is armed; the others work by themselves. */
export const storyProps: Record<
  StoryProp,
  { mark: string; name: string; armedBy?: 'dice_armed' | 'hint' | 'ward' }
> = {
  candle: { mark: '✚', name: '续命烛' },
  sand: { mark: '◷', name: '时光砂' },
  dice: { mark: '◈', name: '幸运骰', armedBy: 'dice_armed' },
  hint: { mark: '◎', name: '旁观眼', armedBy: 'hint' },
  ward: { mark: '◇', name: '护身符', armedBy: 'ward' },
}

export interface StoryTurn {
  role: 'narration' | 'char' | 'user' | 'sys'
  name: string
  text: string
  /** The speaker's inner voice, where the player may hear it. */
  inner: string
}

export interface StoryState {
  scene: string
  goal: string
  chapter: number
  chapter_title: string
  stats: { hp: number; mind: number }
  insight: number
  tension: number
  props: Partial<Record<StoryProp, number>>
  dice_armed: boolean
  hint: boolean
  ward: boolean
  dead: boolean
  finished: boolean
  /** The cast member whom the player plays; empty for themselves. */
  attach: string
  relations: Record<string, number>
  mood: Record<string, string>
  present: string[]
  items: string[]
  facts_known: string[]
}

export interface GodState {
  /** Layers of the truth reached, 0 to 3. */
  layer: number
  /** Interventions left in this game. */
  budget: number
  /** Lines borrowed in the current possession. */
  used: number
  rounds: number
  notes: { layer: number; who: string; hint: string; said: string }[]
  direct_left: number
  directs: string[]
  whispers: { who: string; text: string }[]
  plants: { who: string; text: string }[]
  attach: string
  ending?: Verdict
}

export interface CastMember {
  name: string
  avatar: string
  /** Role, relation and want, joined by "；". */
  persona: string
  secret: string
}

/** Someone whom the wizard proposes for a new world. */
export interface ProposedMember {
  name: string
  avatar: string
  role: string
  relation: string
  want: string
  secret: string
}

export interface CastProposal {
  count: number
  /** A note shown above the cast. */
  reason: string
  cast: ProposedMember[]
  player: { name: string; role: string; avatar: string }
}

export interface CarriedMemento {
  name: string
  from: string
  era: string
  place: string
  excerpt: string
}

export const worldTexts = [
  'era',
  'place',
  'tone',
  'premise',
  'detail',
  'carry',
  'weather',
  'rule',
  'user_world',
  'ambient_scene',
  'preset_id',
] as const

export interface StoryWorld extends Partial<Record<(typeof worldTexts)[number], string>> {
  /** The world in a few sentences, for a story that is pasted into a blank book. */
  description?: string
  textures?: string[]
  player?: { name: string; role: string; avatar: string }
}

export interface ChronicleEntry {
  ch: number
  title: string
  text: string
  ending?: Verdict
}

export interface StoryFinale {
  title: string
  text: string
  echo: string
  verdicts: Record<Verdict, number>
  ending_key?: Verdict
  hp: number
}

export interface CoverFields {
  cover_url?: string
  cover?: string
  preset_id?: string
}

export interface StoryRecord extends CoverFields {
  id: string
  title: string
  turns: StoryTurn[]
  choices: string[]
  pitches: string[]
  state: StoryState | null
  progress?: { chapter?: number; flags: Record<string, unknown> }
  chapter?: number
  chapter_plan: { title: string; facts: { id: string; text: string }[]; locations: string[] }[]
  ending_plan: { key?: Verdict; title: string; hint: string; requires: string[] }[]
  chronicle: ChronicleEntry[]
  /** As it was sent, while the player may still pick an object from it. */
  chapter_end?: ChapterEnd
  finale?: StoryFinale
  cast: CastMember[]
  world: StoryWorld
  /** Only in a possession story. */
  god?: GodState
  essentials: string
  narration_len: string
  feedback?: 'up' | 'down'
  difficulty: Difficulty
  fall_rule: FallRule
  memento?: CarriedMemento
  ambient_scene?: string
  ambient_seed?: string
  cover_line: string
  /** "writing" while the service writes a turn, else "playing" or "finished". */
  status: string
  turn_count?: number
  /** The turn that has led to the present scene. Another one replaces it when the story is taken back and played otherwise. */
  turn_id?: string
}

export interface StorySummary extends CoverFields {
  id: string
  title: string
  chapter: number
  kind: string
  cast: string[]
  turn_count: number
  /** Unix seconds. */
  updated_at: number
  cover_line: string
}

/** A preset, or a possession room. */
export interface StoryPreset extends CoverFields {
  id: string
  title: string
  tagline: string
  people: number
}

export interface StoryCheckpoint {
  id: string
  label: string
  /** Going back to it costs no sand. */
  free: boolean
  scene: string
  goal: string
}

export interface StoryShopItem {
  key: StoryProp
  mark: string
  name: string
  desc: string
  price: number
}

export interface CheckResult {
  what: string
  stat: string
  dc: number
  mod: number
  lucky: boolean
  roll: number
  ok: boolean
}

/** The account of a finished chapter. */
export interface ChapterBill {
  summary: string
  key_choice: string
  flags: string[]
  facts: string[]
  plant: string
  payoff: string
  object_choices: string[]
  locations: string[]
  next_goal: string
  next_pressure: string
}

export interface ChapterEnd {
  type: 'chapter_end'
  /** The chapter that begins. */
  chapter?: number
  title: string
  chronicle?: ChronicleEntry[]
  reward: { name?: string }
  ending?: { label: string; text: string }
  bill?: ChapterBill
}

export interface Memento {
  name: string
  /** The title of the book it comes from. */
  story: string
  ch: number
  excerpt: string
  era: string
  place: string
}

export interface StoryCollection {
  stats: Record<Verdict | 'total' | 'endings_total', number>
  items: { ch: number; title: string; story: string; ending?: Verdict }[]
  mementos: Memento[]
  books: (CoverFields & { id: string; title: string; finale: string })[]
  endings: { title: string; ending?: Verdict; total: number; index: number; story: string }[]
}

export interface SideCard {
  name: string
  text: string
}

export interface StoryTurnRequest {
  message: string
  reuse_last_user: boolean
  director: boolean
  guide?: string
  pitch_pick?: boolean
  /** As the player's screen shows them. They differ once another device has played on, or gone back. */
  turn_count?: number
  turn_id?: string
  /** As whom the player speaks. */
  attach?: string
  // Possession turns
  count?: number
  whisper?: SideCard | null
  plant?: SideCard | null
  advance?: boolean
  reveal?: boolean
  direct?: string
}

export type StoryStreamEvent =
  | { type: 'narration' | 'essentials' | 'revive'; text: string }
  | { type: 'line'; name: string; text: string; inner: string }
  | { type: 'choices' | 'pitches'; items: string[] }
  | { type: 'prop_use' | 'items' | 'rels' | 'vitals'; state?: StoryState; text: string }
  | { type: 'flags'; state?: StoryState; items: string[]; text: string }
  | { type: 'book_end'; state?: StoryState; finale?: StoryFinale; chronicle?: ChronicleEntry[] }
  | { type: 'chapter'; chapter?: number }
  | { type: 'state' | 'died'; state?: StoryState; turn_count?: number; turn_id?: string }
  | { type: 'check'; check?: CheckResult }
  | ChapterEnd
  | { type: 'god'; god?: GodState; detached: boolean }
  | { type: 'god_end'; ending?: Verdict }
  | { type: 'error'; message: string }

export const verdictLabels: Record<Verdict, string> = { good: '走得体面', neutral: '走过去了', bad: '很勉强' }

/** The scenes of ambient music. Track n (1 to 5) of the scene at position p (from 1) has the id p × 100 + n. */
export const ambientSceneKeys = [
  'horror',
  'suspense',
  'calm',
  'happy',
  'sad',
  'epic',
  'era',
  'town',
  'vast',
  'hospital',
  'default',
] as const
export type AmbientSceneKey = (typeof ambientSceneKeys)[number]
