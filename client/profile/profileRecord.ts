import type { LocalUserProfile } from '../../contract/account/account.ts'
import { fieldsOf, optionalNumber, recordOf, textOf } from '../../contract/fields.ts'
import { DAY_MS, parseLocalTime } from '../kit/time.ts'
import { apiClient } from '../shell/requests/apiClient.ts'
import { checked, once } from '../shell/requests/requestTable.ts'

export type ProfileForm = Omit<LocalUserProfile, 'credits'>

export type ProfileChange = Partial<Omit<ProfileForm, 'created_at'>>

/** `changed` names what the user has changed here, so that the service can keep what another device has changed. */
type SavedProfile = ProfileChange & { changed?: string[] }

export const profileClient = {
  readMirror: once(() => ['GET', '/api/server/profile']),
  saveMirror: once((fields: object) => ['sets', 'POST', '/api/server/profile', fields]),
  save: checked(recordOf, (fields: SavedProfile) => ['sets', 'PUT', '/api/user/profile', fields]),
}

const textFields = ['name', 'gender', 'avatar', 'bio', 'birthday', 'created_at'] as const

export const emptyProfile = (): ProfileForm => ({
  name: '',
  gender: '',
  avatar: '',
  bio: '',
  age: null,
  birthday: '',
  created_at: '',
})

/** The fields that the local record has, empty ones too; undefined when it can't be read. */
export async function fetchLocalProfile(): Promise<Partial<ProfileForm> | undefined> {
  const reply = fieldsOf(await apiClient.getUserProfile().catch(() => undefined))
  if (!reply || reply.error) return
  const present: Partial<ProfileForm> = 'age' in reply ? { age: optionalNumber(reply.age) ?? null } : {}
  for (const field of textFields) if (field in reply) present[field] = textOf(reply[field])
  return present
}

/** The days since the profile was made, counting the first; undefined when that time is unknown. */
export function companionDays(createdAt: string, now = Date.now()): number | undefined {
  const since = parseLocalTime(createdAt.replace('T', ' '))
  return Number.isNaN(since) ? undefined : Math.max(1, Math.ceil((now - since) / DAY_MS))
}

export const bioText = (bio: string) => bio.trim() || '介绍你自己吧~'

const dateIn = (birthday: string) => /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})/.exec(birthday)?.slice(1)

export function birthdayText(birthday: string) {
  const [year, month, day] = dateIn(birthday) ?? []
  return year ? `${year}年${Number(month)}月${Number(day)}日` : birthday || '未设置'
}

/** As a date input wants it; empty for what is no date. */
export const birthdayValue = (birthday: string) =>
  dateIn(birthday)
    ?.map((part) => part.padStart(2, '0'))
    .join('-') ?? ''
