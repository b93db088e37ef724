/*
 * Builds a character's profile by asking the agents first, then the skills and last the local
 * agents. Each later source is consulted only when the earlier ones had no usable match, and null
 * means that none of them knew the character.
 */
import type { LifeProfile } from '../../../contract/characters/life.ts'
import { type Fields, idOf, recordOf } from '../../../contract/fields.ts'
import { characterSources } from '../picker/pickerCharacters.ts'

const basics = ['name', 'gender']
const details = ['identity', 'age', 'tags', 'appearance', 'backstory', 'setting']

/**
 * A name that the record lacks still becomes a key, with the value undefined.
 */
const members = (record: Fields, ...names: string[]): LifeProfile =>
  Object.fromEntries(names.map((name) => [name, record[name]]))

/** What is known of a character for building its life, from the first source that says enough. */
export async function gatherLifeProfile(id: string): Promise<LifeProfile | null> {
  const isThis = (record: Fields) => idOf(record.id) === id || idOf(record.slug) === id

  const agent = (await characterSources.agents()).find(isThis)
  if (agent && (agent.persona || agent.setting || agent.backstory || agent.identity)) {
    return members(agent, ...basics, ...details, 'persona', 'speaking_style')
  }
  const skill = (await characterSources.skills()).find(({ slug }) => slug === id)
  if (skill && (skill.profile || skill.persona || skill.setting)) {
    return { ...members(skill, ...basics), ...members(recordOf(skill.profile), ...details, 'persona') }
  }
  // The last source needs no descriptive field: a bare match on id or slug is enough.
  const local = characterSources.localAgents().find(isThis)
  return local ? members(local, ...basics, ...details) : null
}
