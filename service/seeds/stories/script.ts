import type { CastMember, StoryWorld, Verdict } from '../../../contract/play/story.ts'
import type { ChapterOutline, Outline } from '../../store/stories/storyBook.ts'

/** A story that comes with the service: a preset or a possession room. */
export interface Script {
  id: string
  title: string
  tagline: string
  badge: string
  /** The colour of its card where no picture is shown. */
  cover: string
  world: StoryWorld & { premise: string }
  cast: CastMember[]
  opening: string
  /** Said by the first of the cast. */
  firstLine: string
  outline: Outline
}

export const person = (name: string, avatar: string, persona: string, secret: string): CastMember => ({
  name,
  avatar,
  persona,
  secret,
})

export const playerAs = (role: string) => ({ name: '', role, avatar: '🙂' })

/** Locations and objects are separated by "、". */
export const chapter = (
  title: string,
  goal: string,
  locations: string,
  facts: string[],
  crisis: string,
  flag: string,
  objects = '',
): ChapterOutline => ({
  title,
  goal,
  locations: locations.split('、'),
  facts,
  crisis,
  flag,
  objects: objects.split('、').filter(Boolean),
})

type Ending = [title: string, text: string]

export function endings(
  good: Ending,
  neutral: Ending,
  bad: Ending,
): Record<Verdict, { title: string; text: string }> {
  const named = ([title, text]: Ending) => ({ title, text })
  return { good: named(good), neutral: named(neutral), bad: named(bad) }
}
