import type { PictureName, TuneName } from '../../bundledMedia.ts'
import type { AboutSelf } from './manner.ts'

export type PartOfDay = 'morning' | 'day' | 'evening' | 'night'

/** A matter of the character's own life that people like to ask about. */
export interface Matter {
  /** Words that identify this topic unambiguously. */
  named: RegExp
  /** The reply when it is only mentioned. */
  about: string
  /** Specific questions about it; the first match wins. */
  sides: [asked: RegExp, answer: string][]
}

/** What one character has to tell of itself; lines are written as in `Manner`. */
export interface OwnLife {
  manner: 'calm' | 'bright' | 'dry' | 'playful'
  about: Record<AboutSelf, string>
  doing: Record<PartOfDay, string>
  /** Its work, its place, the people and things around it. */
  world: Matter[]
  /** What only somebody of its trade answers. */
  trade: [asked: RegExp, answer: string][]
  /** What it is reminded of when something is mentioned; not used for bad news. */
  thoughts: [named: RegExp, thought: string][]
  /** Small things that it mentions unasked. */
  moments: string[]
  /** Each told in parts, one for each time the user wants to know more. */
  stories: string[][]
  photos: [picture: PictureName, words: string][]
  tune: TuneName
}
