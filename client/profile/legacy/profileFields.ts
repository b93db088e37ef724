import { numberOf, recordOf, textOf } from '../../../contract/fields.ts'
import type { ProfileForm } from '../profileRecord.ts'

/** The profile as it is typed, with the age as text. */
export type TypedProfile = Omit<ProfileForm, 'age'> & { age: string }

const isPhoneNumber = (text: string) => /^1\d{10}$/.test(text)

export const maskedAccount = (name: string) =>
  isPhoneNumber(name) ? `${name.slice(0, 3)}****${name.slice(-4)}` : name

/** From the stored record or its cache entry, either of which may lack fields. */
export function typedProfileOf(record: unknown): TypedProfile {
  const { name, gender, avatar, bio, age, birthday, created_at } = recordOf(record)
  return {
    name: textOf(name),
    gender: textOf(gender),
    avatar: textOf(avatar),
    bio: textOf(bio),
    age: typeof age === 'number' ? String(age) : textOf(age),
    birthday: textOf(birthday),
    created_at: textOf(created_at),
  }
}

export const typedAge = (text: string) => (text.trim() && Number.isFinite(Number(text)) ? Number(text) : null)

/** The mirror's values for the fields that the local record has empty. The mirror may lag, so it overwrites nothing. */
export function gapsFilledBy(mirror: unknown, local: Partial<ProfileForm>): Partial<ProfileForm> {
  const { nickname, name, gender, bio, age, birthday } = recordOf(mirror)
  const shownName = textOf(nickname) || textOf(name)
  const offered = {
    name: isPhoneNumber(shownName) ? '' : shownName,
    gender: textOf(gender),
    bio: textOf(bio),
    age: numberOf(age, 0),
    birthday: textOf(birthday),
  }
  return Object.fromEntries(
    Object.entries(offered).filter(([field, value]) => value && !recordOf(local)[field]),
  )
}
