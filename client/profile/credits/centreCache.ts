// What the credits centre keeps on the device, so that it shows something before the service answers.
import { type Fields, fieldsOf, textOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { HOUR_MS } from '../../kit/time.ts'
import { cachedProfile } from '../../shell/stores/profileCache.ts'

/**
 * 30 days: a balance 10 days old is still shown, one of 31 days is not.
 */
const KEPT_MS = 720 * HOUR_MS
const NAME_KEY = 'zq_server_username'

/**
 * The first key may hold a record with the name in `data` or the bare name; the second key is
 * tried when that gives nothing.
 */
function storedName() {
  const record = fieldsOf(deviceStorage.json('zq_username'))
  return (
    (record ? textOf(record.data) : deviceStorage.text('zq_username')) ||
    deviceStorage.text('mi-rel-username')
  )
}

/**
 * One key for each name, so that users of the same device don't see each other's balance; without
 * a name, a common key serves.
 */
function balanceKey(userName: string) {
  const name = userName || storedName()
  return name ? (`zq_credits_cache_${name}` as const) : 'zq_credits_cache'
}

export const keptBalance = (userName: string) =>
  fieldsOf(deviceStorage.stamped(balanceKey(userName), KEPT_MS)?.data)
export const keepBalance = (userName: string, reply: Fields) =>
  deviceStorage.setStamped(balanceKey(userName), reply)

export const confirmedName = () => textOf(deviceStorage.stamped(NAME_KEY, KEPT_MS)?.data)
export const keepConfirmedName = (name: string) => deviceStorage.setStamped(NAME_KEY, name)

export const profilePhone = () => textOf(cachedProfile().phone)
