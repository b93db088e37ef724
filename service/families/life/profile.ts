import type { LifeProfile } from '../../../contract/characters/life.ts'
import type { StoredCharacter } from '../../store/characters/characterRecord.ts'

const isGiven = (value: unknown) => (typeof value === 'string' ? value.trim() !== '' : value != null)

/** What the client sent, completed from the stored character: for a skill it knows little more than the name. */
export function mergedProfile(sent: LifeProfile | null | undefined, stored?: StoredCharacter): LifeProfile {
  const known: LifeProfile = {
    name: stored?.name,
    gender: stored?.gender,
    age: stored?.age ?? undefined,
    identity: stored?.occupation,
    appearance: stored?.appearance,
    persona: stored?.persona,
    speaking_style: stored?.style,
  }
  const members = [...Object.entries(known), ...Object.entries(sent ?? {})]
  return Object.fromEntries(members.filter(([, value]) => isGiven(value)))
}
