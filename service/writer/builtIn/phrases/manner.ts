import type { Feeling } from './kinds.ts'
import type { Reading } from './readings.ts'

/** Occasions beside what the user does with a message. */
type Occasion =
  | `told${'Name' | 'Likes' | 'Dislikes' | 'Job' | 'Place' | 'Pet' | 'Birthday' | 'Plan'}`
  | `recall${'Plan' | 'Likes' | 'Pet' | 'Memory'}`
  | `greet${'Morning' | 'Day' | 'Evening' | 'Late'}`
  // The user goes on about what weighs on them, and somebody near them has a hard time
  | 'comfort'
  | 'theirTrouble'
  // Words whose matter isn't known, by how they feel; `{x}` is what was said, as one says it back
  | 'bad'
  | 'good'
  | 'tell'
  | 'plan'
  // The same for what has happened and may go on, and for words about the character
  | 'goOn'
  | 'youAre'
  // What somebody likes, and why; more words to a wish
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

/** What a character's own life answers, where one is written for it. */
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

/** Those have lines in every manner, for characters without a written life. */
type Common = Exclude<
  AboutSelf,
  'whoAreYou' | 'yourAge' | 'yourJob' | 'yourPlace' | 'yourLikes' | 'yourFamily'
>

export type Topic = Exclude<Reading, Computed | Exclude<AboutSelf, Common>> | Occasion

/** Something that the character asks when the conversation has come to rest. */
export interface Opener {
  ask: string
  /** Words by which an answer to it is known. */
  fits: RegExp
  /** Replies to an answer, one a line; `{x}` is the answer's own words. */
  replies: string
}

/** How a kind of character talks, whoever it is. */
export interface Manner {
  /** Words in a persona that speak for this manner. */
  cues: RegExp
  /** How its sentences end within and at the end of a message; common remarks are written so, too. */
  stops: [within: string, last: string]
  /** The same for someone who has a hard time. */
  graveStops: [within: string, last: string]
  /** What it breathes out before a common remark, one a line, and in which share of them. */
  leads: Partial<Record<Feeling, string>>
  leadsOften: number
  /**
   * One reply a line. `|` begins a new message, `{x}` is what the user named, `{who}` somebody they speak of, `{name}`
   * what they are called. A line whose words are missing is never taken.
   */
  replies: Record<Topic, string>
  openers: Opener[]
}
