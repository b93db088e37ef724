import type { ImageSharing } from '../../contract/characters/skill.ts'
import type { Fact } from '../store/chats/facts.ts'

/** Who speaks. */
export interface Character {
  /** Its slug or id. */
  key: string
  name: string
  gender: string
  age: number | null
  occupation: string
  persona: string
  memory: string
  /** How it speaks, in the user's words. */
  style: string
  boundaries: string
  impression: string
  imageSharing: ImageSharing
  temperature: number
}

export interface Line {
  role: 'user' | 'assistant'
  content: string
  /** Epoch milliseconds. */
  at: number
  /** In a group, the name of the character who said it; a line without one is the user's or the replying character's. */
  speaker?: string
  images?: string[]
  /** The names or labels of the stickers sent with it. */
  stickers?: string[]
  /** An earlier message that this one answers. */
  quoted?: string
  /** What the pictures show, as far as anybody could look at them. */
  seen?: string
}

/** What the simulated life of a character brings today. */
export interface Today {
  /** In the character's own words. */
  events: string[]
  weather?: string
  doing?: string
}

/** A titled block of the system prompt; one without text is left out. */
export interface PromptSection {
  title: string
  text: string
}

interface Group {
  name: string
  /** The other characters in it, each with a line on who it is. */
  members: { name: string; about?: string }[]
}

/** All that a reply may draw on. */
export interface Scene {
  character: Character
  /** What the user is called; empty while unknown. */
  userName: string
  /** The conversation, oldest first. */
  lines: Line[]
  /** What the user has told, latest first. */
  facts: Fact[]
  /** Old lines that the user asked to be looked up, oldest first; undefined when nothing was asked for. */
  found?: Line[]
  /** How the character feels, 0 to 1. */
  mood: number
  /** Undefined when its life isn't simulated. */
  today?: Today
  /** Undefined in a chat of two. */
  group?: Group
  /** What features add to the prompt: memory books, weather, music, gifts … */
  sections?: PromptSection[]
  /** Pictures, stickers and songs don't reach the user here. */
  isTextOnly?: boolean
  /** Replaces the rules for short phone messages, where a feature wants another form or markup of its own. */
  writingRules?: string
  /** How many earlier rounds the model is shown; ten when missing. */
  rounds?: number
  now: number
  random: () => number
}
