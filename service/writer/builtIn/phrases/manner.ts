import type { Feeling } from './kinds.ts'
import type { Reading } from './readings.ts'

/** Reply topics other than the user's intents. */
type Occasion =
  | `told${'Name' | 'Likes' | 'Dislikes' | 'Job' | 'Place' | 'Pet' | 'Birthday' | 'Plan'}`
  | `recall${'Plan' | 'Likes' | 'Pet' | 'Memory'}`
  | `greet${'Morning' | 'Day' | 'Evening' | 'Late'}`
  // The user stays on their trouble, or someone close to them is having a hard time
  | 'comfort'
  | 'theirTrouble'
  // Unrecognised statements, by their feeling; `{x}` is the statement mirrored back
  | 'bad'
  | 'good'
  | 'tell'
  | 'plan'
  // The same for events that may continue, and for statements about the character
  | 'goOn'
  | 'youAre'
  // What the user likes, and why; refinements of a request
  | 'because'
  | 'refined'
  // Answers to what the character has asked
  | 'hasEaten'
  | 'notEaten'
  | 'isBetter'
  | 'notBetter'
  | 'confirmed'
  | 'denied'
  // Questions whose answer the character has to find by itself
  | 'choice'
  | 'should'
  | 'shouldNot'
  | `advice${'Study' | 'Love' | 'Nerves' | 'Work' | 'Sleep' | 'Family'}`
  | 'worry'
  | 'unsure'
  | 'sum'
  | 'clock'
  | 'likesIt'
  | 'likesNot'
  | 'didIt'
  | 'didNot'
  | 'canDo'
  | 'canNot'
  | 'fearsIt'
  | 'fearsNot'
  | 'knowsIt'
  | 'affirm'
  | 'deny'
  | 'theyAsk'
  | 'knowsName'
  | 'knows'
  | 'knowsNot'
  | 'found'
  | 'foundNot'
  // What stands out in a message
  | 'repeats'
  | 'longRead'
  | 'foreign'
  | 'picture'
  | 'sticker'
  // Games, stories and what the character begins
  | 'riddle'
  | 'right'
  | 'wrong'
  | 'reveal'
  | 'photoNot'
  | 'songNot'
  | 'storyNot'
  | 'storyEnd'
  | 'noMore'
  | 'offerStory'
  | 'resume'
  | 'moment'
  | 'low'
  | 'followUp'

/** Questions answered from the character's written life, if it has one. */
export type AboutSelf =
  | 'whoAreYou'
  | 'yourAge'
  | 'yourJob'
  | 'yourPlace'
  | 'yourLikes'
  | 'yourFamily'
  | 'yourBirthday'
  | 'yourSchool'
  | 'yourSleep'
  | 'yourMeal'
  | 'yourChildhood'
  | 'yourMarks'
  | 'yourFear'
  | 'yourRegret'
  | 'yourWeekend'
  | 'yourSky'
  | 'yourPastLove'
  | 'yourDream'

/** Answered by a rule, a game or a list of their own. */
type Computed =
  | 'askName'
  | 'askSaid'
  | 'askFacts'
  | 'story'
  | 'game'
  | 'time'
  | 'date'
  | 'youFear'
  | 'youLike'
  | 'youDid'
  | 'youDo'
  | 'offended'
  | 'given'
  | 'more'
  | 'youFirst'
  | 'change'
  | 'youCan'
  | 'youKnow'
  | 'youAreAi'
  | 'honestly'

/** Every manner has lines for these, for characters without a written life. */
type Common = Exclude<
  AboutSelf,
  'whoAreYou' | 'yourAge' | 'yourJob' | 'yourPlace' | 'yourLikes' | 'yourFamily'
>

export type Topic = Exclude<Reading, Computed | Exclude<AboutSelf, Common>> | Occasion

/** A question that the character asks when the conversation has stalled. */
export interface Opener {
  ask: string
  /** Words by which an answer to it is known. */
  fits: RegExp
  /** Replies to an answer, one a line; `{x}` is the answer's own words. */
  replies: string
}

/** A speaking style, shared by all characters of that kind. */
export interface Manner {
  /** Words in a persona that speak for this manner. */
  cues: RegExp
  /** Its sentence endings inside and at the end of a message; also applied to generic remarks. */
  stops: [within: string, last: string]
  /** The same for someone who has a hard time. */
  graveStops: [within: string, last: string]
  /** Interjections put before a generic remark, one per line, and how often. */
  leads: Partial<Record<Feeling, string>>
  leadsOften: number
  /**
   * One reply a line. `|` begins a new message, `{x}` is what the user named, `{who}` somebody they speak of, `{name}`
   * what they are called. A line whose words are missing is never taken.
   */
  replies: Record<Topic, string>
  openers: Opener[]
}
