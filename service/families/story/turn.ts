// What the rules and the writer of a turn tell each other.
import * as v from 'valibot'
import type {
  CheckResult,
  StoryProp,
  StoryStreamEvent,
  StoryTurn,
  StoryTurnRequest,
} from '../../../contract/play/story.ts'
import type { StoryBook } from '../../store/stories/storyBook.ts'
import { entry } from './book.ts'
import { cut, filled, texts } from './modelFields.ts'

const change = v.nullish(v.pipe(v.number(), v.finite(), v.transform(Math.round)), 0)

export const Passage = v.variant('type', [
  v.object({ type: v.literal('narration'), text: filled(3000) }),
  v.object({
    type: v.literal('line'),
    name: filled(24),
    text: filled(1000),
    inner: cut(300),
  }),
])
export type Passage = v.InferOutput<typeof Passage>

/** What the writer proposes once the text is told. The rules decide how much of it holds. */
export const Outcome = v.object({
  type: v.literal('outcome'),
  choices: texts(4, 80),
  scene: cut(60),
  present: texts(8, 80),
  mood: v.nullish(v.record(v.string(), cut(12)), {}),
  relations: v.nullish(v.record(v.string(), change), {}),
  hp: change,
  mind: change,
  gained: texts(2, 80),
  lost: texts(2, 80),
  /** The player has learnt the chapter's next fact. */
  learnt: v.nullish(v.boolean(), false),
  goal_done: v.nullish(v.boolean(), false),
  summary: cut(400),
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
  /** The answer that a rewrite takes the place of. */
  replaced: StoryTurn[] = []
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
