// What is stored of a story. The texts of an outline call cast members {0}, {1} and so on, so that they can be renamed.
import type {
  CarriedMemento,
  CastMember,
  ChapterEnd,
  ChronicleEntry,
  CoverFields,
  Difficulty,
  FallRule,
  GodState,
  NarrationLength,
  StoryFinale,
  StoryKind,
  StoryProp,
  StoryState,
  StoryWorld,
  Verdict,
} from '../../../contract/play/story.ts'

export interface ChapterOutline {
  title: string
  goal: string
  locations: string[]
  /** What there is to learn, in this order. */
  facts: string[]
  /** The risk that the chapter comes down to, worded as the player's action. */
  crisis: string
  /** Set when the chapter goes well. */
  flag: string
  /** What can be taken into the next chapter. */
  objects: string[]
}

export interface Outline {
  chapters: ChapterOutline[]
  endings: Record<Verdict, { title: string; text: string }>
  /** A possession room has no chapters, and three layers of truth. `who` is a position in the cast. */
  layers?: { who: number; hint: string }[]
}

/** The part of a story that turns change, and that going back restores. */
export interface Play {
  state: StoryState
  flags: Record<string, boolean>
  chronicle: ChronicleEntry[]
  choices: string[]
  pitches: string[]
  essentials: string
  /** Turns played in the whole book. */
  rounds: number
  /** Of the last turn; missing before the first one. */
  turnId?: string
  /** Turns played, checks passed and checks failed in this chapter. */
  tally: { turns: number; passed: number; failed: number }
  /** Objects of the last chapter, while the player may still pick one. */
  offered: string[]
  /** The end of the last chapter, for a player who left before it came. */
  chapterEnd?: ChapterEnd
  /** When each chapter was finished, for the order of the collection. */
  chapterTimes: number[]
  finale?: StoryFinale
  god?: GodState
}

export interface StoryBook extends CoverFields {
  id: string
  kind: StoryKind
  title: string
  cover_line: string
  world: StoryWorld
  cast: CastMember[]
  outline: Outline
  difficulty: Difficulty
  fall_rule: FallRule
  narration_len: NarrationLength
  memento?: CarriedMemento
  ambient_scene?: string
  ambient_seed?: string
  feedback?: 'up' | 'down'
  /** Chapters that have given their free prop. Going back doesn't reset it, so none gives two. */
  rewarded: number
  /** Endings that the player has reached and gone back from. */
  earlierFinales?: StoryFinale[]
  play: Play
}

export interface Snapshot {
  play: Play
  /** The cast's names at that time. */
  names: string[]
  /** What the player did next. */
  message: string
  /** The props that this turn used up. */
  spent: StoryProp[]
}
