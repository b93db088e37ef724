// The stories that users put on the shelves of the story plaza.
import type { StoryKind } from './story.ts'

export const storyKinds = ['original', 'fanfic', 'god', 'ensemble'] as const satisfies StoryKind[]

/** Texts in UTF-16 units, lists in entries. */
export const plazaLimits = { title: 24, tagline: 60, intro: 220, content: 12000, flow: 6, cast: 8, tags: 8 }

export const LEAST_TEXT = 30
const LEAST_ROOM_TEXT = 10

/** What is said about a story besides its text. */
export interface StoryDigest {
  title: string
  tagline: string
  intro: string
  flow: string[]
  cast: string[]
  tags: string[]
  ambient_scene: string
}

export interface PlazaStoryItem extends StoryDigest {
  id: string
  kind: StoryKind
  /** Left out of the list. */
  content?: string
  cover_url: string
  audio_url: string
  audio_name: string
  ambient_seed: string
  /** Epoch seconds. */
  created_at: number
  /** Put there by the account that asks. */
  is_own: boolean
}

/** Why a story can't go on the shelf yet; undefined when it can. Title and text come trimmed. */
export function uploadProblem(kind: StoryKind, title: string, content: string) {
  if (!title) return '先给这本故事起个名字'
  if (kind === 'god') return content.length < LEAST_ROOM_TEXT ? '把屋子里的事多写几句，至少 10 字' : undefined
  return content.length < LEAST_TEXT ? '故事正文至少写 30 字' : undefined
}

export const tooShortToParse = '再多写一点，至少 30 字 AI 才读得懂'
