import * as v from 'valibot'
import { imageSharings } from '../../../contract/characters/skill.ts'
import { Changed, textUpTo } from '../../guards/schemas.ts'
import { longestOf } from '../../store/characters/characterRecord.ts'
import type { SkillFields } from '../../store/characters/skills.ts'
import { typedAge } from '../typedAge.ts'

const Voice = v.looseObject({ source: textUpTo(100), voice_id: textUpTo(500) })

const common = {
  name: v.optional(textUpTo(longestOf.name)),
  gender: v.optional(textUpTo(20)),
  /** Fictional characters can be older than any person. */
  age: v.optional(typedAge(100_000)),
  /** An address may be a picked picture as a data address. */
  avatar: v.optional(v.nullable(textUpTo(28_000_000))),
  profile: v.optional(v.nullable(v.looseObject({ occupation: v.optional(textUpTo(longestOf.occupation)) }))),
  impression: v.optional(textUpTo(5000)),
  image_sharing: v.optional(v.picklist(imageSharings)),
}

export const NewSkill = v.object({
  ...common,
  /** Used as a path segment, so it must hold no character that ends or escapes one. */
  slug: v.pipe(
    v.string(),
    v.trim(),
    v.minLength(1),
    v.maxLength(100),
    v.regex(/^(?!\.+$)[^/\\?#%\p{Cc}]+$/u),
  ),
  initial_memory: v.optional(textUpTo(200_000), ''),
  initial_persona: v.optional(textUpTo(longestOf.persona), ''),
})

export const SkillChanges = v.object({
  ...common,
  changed: Changed,
  temperature: v.optional(v.pipe(v.number(), v.minValue(0), v.maxValue(2))),
  style_tags: v.optional(textUpTo(5000)),
  boundaries: v.optional(textUpTo(5000)),
  persona: v.optional(textUpTo(longestOf.persona)),
  memory: v.optional(textUpTo(200_000)),
  signature: v.optional(textUpTo(500)),
  voice: v.optional(v.nullable(Voice)),
})

/** What goes into the store; the picture of an avatar goes elsewhere. */
export function fieldsOf({
  profile,
  voice,
  avatar,
  ...fields
}: v.InferOutput<typeof SkillChanges>): SkillFields {
  return {
    ...fields,
    avatar: avatar ?? undefined,
    profile: profile ? JSON.stringify({ occupation: '', ...profile }) : undefined,
    voice: voice === undefined ? undefined : voice && JSON.stringify(voice),
  }
}
