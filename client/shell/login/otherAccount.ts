import { deviceStorage } from '../../kit/storage.ts'
import { isLoginPending } from '../app/storedLogin.ts'
import { tokenUserId } from '../requests/loginTokens.ts'
import { cachedProfile } from '../stores/profileCache.ts'

/** A name is stored as a timestamped record, or as plain text by earlier versions. */
function storedName(key: string): unknown {
  const record = deviceStorage.json(key) as { data?: unknown } | null | undefined
  return record?.data ?? deviceStorage.text(key)
}

/** Everything the device calls its last user. */
function knownNames(): unknown[] {
  const profiles = [cachedProfile(), deviceStorage.stamped('zq_user_profile')?.data]
  return [
    ...['zq_username', 'zq_server_username', 'mi-rel-username'].map(storedName),
    ...profiles.flatMap((profile) => {
      const { nickname, name, phone } = (profile ?? {}) as Record<string, unknown>
      return [nickname, name, phone]
    }),
  ]
}

const named = (names: unknown[]) =>
  names.map((name) => (typeof name === 'string' ? name.trim() : '')).filter(Boolean)

/**
 * Whether another account takes over this device. Call it before anything of the new login is stored. User ids decide;
 * without them the names do, and one shared name is enough, since a login has both a phone number and a nickname.
 */
export function isOtherAccount(token: string, names: string[]): boolean {
  const before = deviceStorage.text('zq_current_uid')?.trim()
  const now = tokenUserId(token)
  if (before && now) return before !== now
  if (isLoginPending()) return false // The names are those of a login that was never finished
  const known = named(knownNames())
  const own = named(names)
  return known.length > 0 && own.length > 0 && !known.some((name) => own.includes(name))
}
