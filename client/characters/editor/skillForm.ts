import { type ImageSharing, type SkillProfile, skillOf } from '../../../contract/characters/skill.ts'
import { optionalNumber, recordOf, textOf } from '../../../contract/fields.ts'

/** The ten fields that one update carries. */
interface SkillFields {
  name: string
  gender: string
  age: number | null
  avatar: string
  profile: SkillProfile
  impression: string
  temperature: number
  style_tags: string
  boundaries: string
  image_sharing: ImageSharing
}

/** Read and written apart from the other fields. */
export const longTexts = ['persona', 'memory'] as const
export type LongText = (typeof longTexts)[number]

export type SkillForm = SkillFields & Record<LongText, string>

export const emptyForm = (): SkillForm => ({
  name: '',
  gender: '',
  age: null,
  avatar: '',
  profile: { occupation: '' },
  impression: '',
  temperature: 1,
  style_tags: '',
  boundaries: '',
  image_sharing: 'passive',
  persona: '',
  memory: '',
})

/**
 * The body of an update: a long text alone, else all ten fields. `changed` lets the service keep what another device has
 * written into the others.
 */
export function updateOf(
  changes: Partial<SkillForm>,
  { persona: _persona, memory: _memory, ...fields }: SkillForm,
) {
  const isLong = longTexts.some((field) => field in changes)
  return isLong ? changes : { ...fields, ...changes, changed: Object.keys(changes) }
}

/** Undefined when the reply says that the character is not readable. */
export function fieldsOfMeta(meta: unknown, slug: string): SkillFields | undefined {
  const skill = skillOf(meta, slug)
  if (!skill) return undefined
  const { gender, age, avatar, profile, impression, style_tags, boundaries, image_sharing } = skill
  // Readers show the slug for an empty name, but the form must not save it as one
  const name = textOf(recordOf(meta).name)
  const temperature = skill.temperature ?? 1
  return {
    name,
    gender,
    age,
    avatar,
    profile,
    impression,
    temperature,
    style_tags,
    boundaries,
    image_sharing,
  }
}

export const ageOfText = (text: string) => (text.trim() ? (optionalNumber(text) ?? null) : null)
