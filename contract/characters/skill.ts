import type { ChatTimestamp } from '../chat/chat.ts'
import { fieldsOf, textOf } from '../fields.ts'
import type { VoiceSetting } from './agent.ts'

/** "active" sends pictures unasked, "occasional" where they fit, "passive" when asked for, "off" never. */
export type ImageSharing = 'active' | 'occasional' | 'passive' | 'off'

export const imageSharings: readonly ImageSharing[] = ['active', 'occasional', 'passive', 'off']

/**
 * The ETag of a picture or analysis that doesn't exist. Sent as `If-None-Match`, it turns the 404 into a 304, so that
 * checking for one doesn't log a failed request.
 */
export const ABSENT_TAG = '"absent"'

export interface SkillProfile {
  /** Job, state or introduction in one line. */
  occupation: string
  /** Characters from elsewhere bring members of their own. */
  [other: string]: unknown
}

/** A character that the service keeps, with whom the user talks one to one. */
export interface Skill {
  /** The key of the character, fixed when it is made. */
  slug: string
  name: string
  /** "男", "女", "其他", or empty while not set. */
  gender: string
  age: number | null
  /** "__img__" for a picture that the service holds, an address, one emoji or letter, or empty. */
  avatar: string
  /** A ready picture address that goes before `avatar`. */
  avatarImage?: string
  profile: SkillProfile
  /** What the user thinks of the character. */
  impression: string
  temperature?: number
  style_tags: string
  boundaries: string
  image_sharing: ImageSharing
  voice?: VoiceSetting
  signature?: string
  bio?: string
  /** Came with the system: neither edited nor deleted. */
  official?: boolean
  created_at?: ChatTimestamp
}

/** A character as the list of characters tells it. */
export interface ListedSkill extends Skill {
  /** The last message, as one line. */
  last_msg: string
  updated_at?: ChatTimestamp
  unread: number
}

/** A picture that the service has drawn for a character. */
export interface GeneratedImage {
  filename: string
  path: string
}

/** What an engine sees in the portrait that generated pictures follow. The description stands alone when there is one. */
export type PortraitAnalysis = Partial<
  Record<'人物描述' | '性别' | '年龄' | '脸型' | '发型发色' | '体型' | '服装风格', string>
>

const stampOf = (value: unknown): ChatTimestamp | undefined =>
  typeof value === 'number' || (typeof value === 'string' && value !== '') ? value : undefined

function ageOf(value: unknown): number | null {
  const age = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof age === 'number' && Number.isInteger(age) && age >= 0 ? age : null
}

export function voiceOf(value: unknown): VoiceSetting | undefined {
  const voice = fieldsOf(value)
  if (!voice || !textOf(voice.source)) return
  return { ...voice, source: textOf(voice.source), voice_id: textOf(voice.voice_id) }
}

/** A character's record; undefined without a slug. Pass `slug` for the meta response, which has none. */
export function skillOf(value: unknown, slug = ''): Skill | undefined {
  const record = fieldsOf(value)
  const key = textOf(record?.slug) || slug
  if (!record || !key || record.error) return
  const profile = fieldsOf(record.profile)
  const skill: Skill = {
    slug: key,
    name: textOf(record.name) || key,
    gender: textOf(record.gender),
    age: ageOf(record.age),
    avatar: textOf(record.avatar),
    profile: { ...profile, occupation: textOf(profile?.occupation) },
    impression: textOf(record.impression),
    style_tags: textOf(record.style_tags),
    boundaries: textOf(record.boundaries),
    image_sharing: imageSharings.find((known) => known === record.image_sharing) ?? 'passive',
  }
  const voice = voiceOf(record.voice)
  const createdAt = stampOf(record.created_at ?? record.createdAt)
  if (typeof record.temperature === 'number') skill.temperature = record.temperature
  if (voice) skill.voice = voice
  if (createdAt !== undefined) skill.created_at = createdAt
  for (const member of ['avatarImage', 'signature', 'bio'] as const) {
    if (textOf(record[member])) skill[member] = textOf(record[member])
  }
  if (record.official === true) skill.official = true
  return skill
}

/** The characters of a list answer, which is a bare list or holds one; empty for anything else. */
export function listedSkillsOf(answer: unknown): ListedSkill[] {
  const { data, skills, items } = fieldsOf(answer) ?? {}
  const list = [answer, data, skills, items].find(Array.isArray) ?? []
  return list.flatMap((item: unknown) => {
    const record = fieldsOf(item) ?? { slug: item }
    const skill = skillOf(record)
    if (!skill) return []
    const unread = Number(record.unread ?? record.unread_count) || 0
    const updatedAt = stampOf(record.updated_at)
    return {
      ...skill,
      last_msg: textOf(record.last_msg),
      unread: Math.max(unread, 0),
      ...(updatedAt === undefined ? {} : { updated_at: updatedAt }),
    }
  })
}
