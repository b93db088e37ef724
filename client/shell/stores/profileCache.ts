// The user's nickname and phone number as the device remembers them, for screens that can't wait for the service.
import { type Fields, recordOf } from '../../../contract/fields.ts'
import { deviceStorage } from '../../kit/storage.ts'

const KEY = 'mi-rel-user-profile'

export const cachedProfile = () => recordOf(deviceStorage.json(KEY))

/** The other fields stay as they are. */
export const changeCachedProfile = (change: Fields) =>
  deviceStorage.setJson(KEY, { ...cachedProfile(), ...change, saved_at: Date.now() })
