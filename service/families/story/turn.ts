// What the rules and the writer of a turn tell each other.
import * as v from 'valibot'
import type {
  CheckResult,
  StoryProp,
  StoryStreamEvent,
  StoryTurn,
  StoryTurnRequest,
} from '../../../contract/story.ts'
import type { StoryBook } from '../../store/storyBook.ts'
import { entry } from './book.ts'

const words = (most: number) => v.pipe(v.string(), v.trim(), v.maxLength(most))
const list = (most: number) =>
  v.optional(
    v.pipe(
      v.array(v.pipe(words(80), v.nonEmpty())),
      v.transform((items) => items.slice(0, most)),
    ),
    [],
  )
const change = v.optional(v.pipe(v.number(), v.finite(), v.transform(Math.round)), 0)

export const Passage = v.variant('type', [
  v.object({ type: v.literal('narration'), text: v.pipe(words(3000), v.nonEmpty()) }),
  v.object({
    type: v.literal('line'),
    name: v.pipe(words(24), v.nonEmpty()),
    text: v.pipe(words(1000), v.nonEmpty()),
    inner: v.optional(words(300), ''),
  }),
])
export type Passage = v.InferOutput<typeof Passage>

/** What the writer proposes once the text is told. The rules decide how much of it holds. */
export const Outcome = v.object({
  type: v.literal('outcome'),
  choices: list(4),
  scene: v.optional(words(60), ''),
  present: list(8),
  mood: v.optional(v.record(v.string(), words(12)), {}),
  relations: v.optional(v.record(v.string(), change), {}),
  hp: change,
  mind: change,
  gained: list(2),
  lost: list(2),
  /** The player has learnt the chapter's next fact. */
  learnt: v.optional(v.boolean(), false),
  goal_done: v.optional(v.boolean(), false),
  summary: v.optional(words(400), ''),
})
export type Outcome = v.InferOutput<typeof Outcome>

/** One turn while it is played. Its book is a copy that is stored only when the turn is whole. */
export class Turn {
  readonly book: StoryBook
  readonly request: StoryTurnRequest
  readonly random: () => number
  readonly send: (event: StoryStreamEvent) => void
  /** What the turn adds to the transcript. */
  readonly entries: StoryTurn[] = []
  readonly spent: StoryProp[] = []
  /** What the rules have settled, in words for the model. */
  readonly rulings: string[] = []
  check?: CheckResult
  /** In a room: the layer of the truth that comes out in this turn. */
  uncovered?: { who: string; hint: string }

  constructor(book: StoryBook, request: StoryTurnRequest, random: () => number, send: Turn['send']) {
    this.book = book
    this.request = request
    this.random = random
    this.send = send
  }

  get state() {
    return this.book.play.state
  }

  /** An inner voice is heard only from someone close, through the hint prop, or in a room. */
  tell(passage: Passage) {
    if (passage.type === 'narration') {
      this.entries.push(entry('narration', passage.text))
      return this.send(passage)
    }
    const isHeard =
      Boolean(this.book.play.god) ||
      this.spent.includes('hint') ||
      (this.state.relations[passage.name] ?? 0) >= 1
    const inner = isHeard ? passage.inner : ''
    this.entries.push(entry('char', passage.text, passage.name, inner))
    this.send({ ...passage, inner })
  }

  notify(type: 'prop_use' | 'items' | 'rels' | 'vitals', text: string) {
    this.entries.push(entry('sys', text))
    this.send({ type, text, state: this.state })
  }
}
