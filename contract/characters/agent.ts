import { type Fields, fieldsOf, idOf } from '../fields.ts'

/** The voice that speaks for a character. */
export interface VoiceSetting {
  /** "mimo-preset", "mimo-clone" or "mimo-voicedesign"; no other source speaks. */
  source: string
  voice_id: string
  name?: string
}

/**
 * A character made by the user. Records are saved whole, and other versions and the plaza add their own fields, so
 * spread the existing record when changing one to keep unknown fields.
 */
export interface Agent {
  /** "a" and the moment of creation, or the plaza's id; never blank. */
  id: string
  slug?: string
  agentId?: string
  name: string
  /** The user's own name for the character, shown in place of `name`. */
  remark?: string
  emoji?: string
  avatar?: string
  avatarImage?: string | null
  /** "male", "female" or "other". */
  gender?: string
  /** Who the character is, in one line. */
  identity?: string
  age?: string
  tags?: string[]
  appearance?: string
  backstory?: string
  /** The persona that the model follows. */
  setting?: string
  intro?: string
  description?: string
  /** 0 to 1: how readily the character starts talking by itself. */
  talkativeness?: number
  /** "active", "occasional", "passive" or "off". */
  image_sharing?: string
  voice?: VoiceSetting | null
  tts_style?: string
  temperature?: number
  /** A picture address or a gradient; empty for none. */
  chatBackground?: string
  /** Actions stand apart from speech. */
  splitAction?: boolean
  /** No greeting when the chat opens. */
  noGreet?: boolean
  /** Set by the service: no character of the user's own making. */
  _rerev?: boolean
  /** Set by the service in its list: messages that came while the chat was closed. Never stored. */
  unread?: number
  known_since?: string
  createdAt?: string
  updatedAt?: string
}

const texts = [
  'name',
  'slug',
  'agentId',
  'remark',
  'emoji',
  'avatar',
  'avatarImage',
  'gender',
  'identity',
  'age',
  'appearance',
  'backstory',
  'setting',
  'intro',
  'description',
  'image_sharing',
  'tts_style',
  'chatBackground',
]

/**
 * A stored or received agent with its id as a string; undefined when it has none. Other fields are left untouched,
 * since the record is saved back whole; in old or downloaded records they may be missing or of another type.
 */
export function agentOf(value: unknown): Agent | undefined {
  const record = fieldsOf(value)
  const id = idOf(record?.id)
  return id.trim() ? ({ ...record, id } as Agent) : undefined
}

/** A copy for showing and for prompts, whose texts and tags have the types that `Agent` promises. Never save it. */
export function displayedAgent(agent: Agent): Agent {
  const record: Fields = { ...agent }
  for (const field of texts) {
    if (typeof record[field] === 'number') record[field] = String(record[field])
    else if (typeof record[field] !== 'string' && record[field] !== null) delete record[field]
  }
  if (typeof record.tags === 'string') record.tags = record.tags.split(/[,，、\s]+/).filter(Boolean)
  else if ('tags' in record && !Array.isArray(record.tags)) delete record.tags
  return { ...record, id: agent.id, name: typeof record.name === 'string' ? record.name : '' }
}
