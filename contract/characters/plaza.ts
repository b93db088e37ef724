import { fieldsOf, idOf, listOf, numberOf, oneOf, optionalNumber, recordOf, textOf } from '../fields.ts'

/** How many lines a user may send to one role in a trial, per day and per conversation. */
export const TRIAL_LINES = 5
/** A trial names its role as an agent with this prefix before the role's id. */
export const TRIAL_PREFIX = 'plaza_'
export const MOST_TAGS = 8
export const LONGEST_INTRO = 500
export const LONGEST_COLLECTION = 30
/** For a character's setting, appearance and backstory. */
const LONGEST_STORY = 20_000
/** What a voiced role's download counts for in the popularity order, on both sides, so that pages join up. */
export const VOICED_WEIGHT = 1.2

export const ROLES_FOLDER = 'agent-plaza'
export const roleFolder = (id: string) => `${ROLES_FOLDER}/${id}`

/** The files that a publisher uploads, with the type that each is signed for. */
export const roleFileTypes = {
  'avatar.jpg': 'image/jpeg',
  'background.jpg': 'image/jpeg',
  'chatbg.jpg': 'image/jpeg',
  'data.json': 'application/json',
} as const
export type RoleFileName = keyof typeof roleFileTypes

export interface RoleVoice {
  id: string
  name: string
  /** "preset", "clone" or "voicedesign", with or without "mimo-" before it. */
  source: string
}

/** A published character. */
export interface PlazaRole {
  id: string
  name: string
  intro: string
  tags: string[]
  collection: string
  creator_name: string
  creator_user_id: string
  /** This and the two backgrounds are object keys, web addresses or paths of shipped posters. */
  avatar: string
  background: string
  chat_background: string
  oss_path: string
  price: number
  greeting: string
  greeting_audio: string
  /** A `RoleVoice`, that as JSON text, or empty: see `roleVoiceOf`. */
  voice: unknown
  attach_voice: unknown
  download_count: number
  like_count: number
  created_at: string
  /** "pending" or "rejected"; anything else is public. */
  review_status: string
  review_reason: string
  setting?: string
  appearance?: string
  gender?: string
  identity?: string
  age?: string
  /** A shipped picture, set by the client and never sent. */
  poster?: string
}

/** A role's data file. A field that the file lacks, or holds with a wrong type, is absent. */
export interface PlazaRoleData {
  name?: string
  gender?: string
  identity?: string
  age?: string
  tags?: string[]
  appearance?: string
  backstory?: string
  setting?: string
  talkativeness?: number
  image_sharing?: string
  tts_style?: string
  temperature?: number
  background?: string
  chat_background?: string
  voice?: RoleVoice | null
  greeting_audio?: string
}

const LONGEST_ADDRESS = 2000

const cut = (value: unknown, longest: number) =>
  typeof value === 'string' ? value.slice(0, longest).replace(/\p{Surrogate}$/u, '') : undefined

function within(value: unknown, least: number, most: number) {
  const number = optionalNumber(value)
  return number === undefined ? undefined : Math.min(most, Math.max(least, number))
}

/** The tags of a role or any record; older records hold them as one text. */
export function plazaTagList({ tags }: { tags?: unknown }): string[] {
  const parts = typeof tags === 'string' ? tags.split(/[,，、\s]+/) : listOf(tags, idOf)
  return parts.map((tag) => tag.trim()).filter(Boolean)
}

/** Undefined for a value without an id. */
export function roleVoiceOf(value: unknown): RoleVoice | undefined {
  try {
    const { id, name, source } = recordOf(typeof value === 'string' ? JSON.parse(value) : value)
    const voiceId = idOf(id).slice(0, 200)
    return voiceId
      ? { id: voiceId, name: cut(name, 50) ?? '', source: cut(source, 30) || 'preset' }
      : undefined
  } catch {
    return undefined
  }
}

export function plazaRoleOf(value: unknown): PlazaRole | undefined {
  const role = recordOf(value)
  const id = idOf(role.id)
  if (!id) return
  return {
    id,
    name: textOf(role.name),
    intro: textOf(role.intro),
    tags: plazaTagList(role),
    collection: textOf(role.collection),
    creator_name: textOf(role.creator_name),
    creator_user_id: idOf(role.creator_user_id),
    avatar: textOf(role.avatar),
    background: textOf(role.background),
    chat_background: textOf(role.chat_background),
    oss_path: textOf(role.oss_path),
    price: numberOf(role.price),
    greeting: textOf(role.greeting),
    greeting_audio: textOf(role.greeting_audio),
    voice: role.voice ?? '',
    attach_voice: role.attach_voice ?? null,
    download_count: numberOf(role.download_count),
    like_count: numberOf(role.like_count),
    created_at: textOf(role.created_at),
    review_status: textOf(role.review_status),
    review_reason: textOf(role.review_reason),
    setting: cut(role.setting, LONGEST_STORY),
    appearance: cut(role.appearance, LONGEST_STORY),
    gender: cut(role.gender, 20),
    identity: cut(role.identity, 200),
    age: cut(role.age, 20),
  }
}

/** The file is untrusted: only known fields are taken, within limits, and none that identifies the character. */
export function plazaRoleDataOf(value: unknown): PlazaRoleData | undefined {
  const file = fieldsOf(value)
  if (!file) return
  const hasTags = Array.isArray(file.tags) || typeof file.tags === 'string'
  const data: PlazaRoleData = {
    name: cut(file.name, 50),
    gender: oneOf(file.gender, ['male', 'female', 'other']),
    identity: cut(file.identity, 200),
    age: cut(typeof file.age === 'number' ? String(file.age) : file.age, 20),
    tags: hasTags
      ? plazaTagList(file)
          .slice(0, MOST_TAGS)
          .map((tag) => cut(tag, 30) ?? '')
      : undefined,
    appearance: cut(file.appearance, LONGEST_STORY),
    backstory: cut(file.backstory, LONGEST_STORY),
    setting: cut(file.setting, LONGEST_STORY),
    talkativeness: within(file.talkativeness, 0, 1),
    image_sharing: oneOf(file.image_sharing, ['active', 'occasional', 'passive', 'off']),
    tts_style: cut(file.tts_style, 200),
    temperature: within(file.temperature, 0, 2),
    background: cut(file.background, LONGEST_ADDRESS),
    chat_background: cut(file.chat_background, LONGEST_ADDRESS),
    voice: roleVoiceOf(file.voice),
    greeting_audio: cut(file.greeting_audio, LONGEST_ADDRESS),
  }
  return Object.fromEntries(Object.entries(data).filter(([, field]) => field !== undefined))
}
