/*
 * Checks a story world sent in a request body. Missing texts become '' and missing textures [], so
 * readers test for emptiness, not undefined.
 */
import * as v from 'valibot'
import { fallRules } from '../../../contract/play/story.ts'
import { trimmedUpTo } from '../../guards/schemas.ts'

/**
 * A missing field gives '', but null is refused; among the fields below, memento is the one that
 * also accepts null.
 */
export const words = (most: number) => v.optional(trimmedUpTo(most), '')
export const tag = words(100)
/** Of a story's people. */
export const LONGEST_NAME = 60

export const World = v.object({
  era: tag,
  place: tag,
  tone: tag,
  weather: tag,
  carry: tag,
  ambient_scene: tag,
  rule: words(300),
  premise: words(1000),
  detail: words(2000),
  user_world: words(4000),
  textures: v.optional(v.pipe(v.array(tag), v.maxLength(8)), []),
  fall_rule: v.optional(v.picklist(fallRules)),
  player: v.optional(v.object({ name: words(24), role: words(200), avatar: words(16) })),
  memento: v.nullish(v.object({ name: tag, from: tag, era: tag, place: tag, excerpt: words(2000) })),
})
