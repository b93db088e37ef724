import type { PictureName, TuneName } from '../bundledMedia.ts'
import type { AboutSelf } from './manner.ts'
import type { Matter } from './ownWorld.ts'

export type PartOfDay = 'morning' | 'day' | 'evening' | 'night'

/** What one character has to tell of itself; lines are written as in `Manner`. */
export interface OwnLife {
  manner: 'calm' | 'bright' | 'dry' | 'playful'
  about: Record<AboutSelf, string>
  doing: Record<PartOfDay, string>
  /** Its work, its place, the people and things around it. */
  world: Matter[]
  /** What only somebody of its trade answers. */
  trade: [asked: RegExp, answer: string][]
  /** What comes to its mind when something is named; for news that are no bad ones. */
  thoughts: [named: RegExp, thought: string][]
  /** Small things that it mentions unasked. */
  moments: string[]
  /** Each told in parts, one for each time the user wants to know more. */
  stories: string[][]
  photos: [picture: PictureName, words: string][]
  tune: TuneName
}

export function partOfDay(now: number): PartOfDay {
  const hour = new Date(now).getHours()
  if (hour >= 5 && hour < 11) return 'morning'
  if (hour >= 11 && hour < 18) return 'day'
  return hour >= 18 && hour < 23 ? 'evening' : 'night'
}
