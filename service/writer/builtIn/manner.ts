import type { Reading } from './readings.ts'

/** Occasions beside what the user does with a message. */
type Occasion =
  | `told${'Name' | 'Likes' | 'Dislikes' | 'Job' | 'Place' | 'Pet' | 'Birthday' | 'Plan'}`
  | `recall${'Plan' | 'Likes' | 'Pet' | 'Memory'}`
  | `greet${'Morning' | 'Day' | 'Evening' | 'Late'}`
  | 'comfort'
  | 'low'
  | 'choice'
  | 'should'
  | 'unsure'
  | 'listen'
  | 'picture'
  | 'sticker'
  | 'knowsName'
  | 'knows'
  | 'knowsNot'
  | 'found'
  | 'foundNot'
  | 'followUp'
  | 'riddle'
  | 'right'
  | 'wrong'
  | 'tell'
  | 'photoNot'
  | 'songNot'
  | 'storyNot'
  | 'storyEnd'
  | 'noMore'
  | 'offerStory'
  | 'moment'
  | 'andYou'
  | 'fragment'
  | 'short'
  | 'resume'
  | 'clock'

/** What only the character itself can answer; `OwnLife` has the lines. */
export type AboutSelf = 'whoAreYou' | 'yourAge' | 'yourJob' | 'yourPlace' | 'yourLikes' | 'yourFamily'

/** Answered from the clock, by a game or by a list of their own. */
type Computed = 'time' | 'date' | 'askName' | 'askFacts' | 'story' | 'game'

export type Topic = Exclude<Reading, AboutSelf | Computed> | Occasion

/** How a kind of character talks, whoever it is. */
export interface Manner {
  /** Words in a persona that speak for this manner. */
  signs: RegExp
  /** How readily it adds something of its own to a reply, 0 to 1. */
  eager: number
  /**
   * One reply a line. `|` begins a new message, `{x}` is what the user named, `{name}` what they are called. A line whose
   * words are missing is never taken.
   */
  replies: Record<Topic, string>
  /** A question, what may be said to an answer, and last what is said when there is none. */
  questions: string[][]
}
