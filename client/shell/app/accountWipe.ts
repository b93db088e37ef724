import { deviceStorage } from '../../kit/storage.ts'
import { loginRecords } from '../storedKeys/loginRecords.ts'
import { markOwner } from './recordOwner.ts'

const endsWithLogin = (key: string) =>
  Object.entries(loginRecords).some(
    ([listed, { owner }]) =>
      owner === 'login' && (listed.endsWith('*') ? key.startsWith(listed.slice(0, -1)) : key === listed),
  )

/** Removes what this device keeps of the login. All that the user made stays, for when they log in again. */
export function clearAccountLocalData() {
  const account = deviceStorage.text('zq_current_uid')
  for (const key of deviceStorage.keys().filter(endsWithLogin)) deviceStorage.remove(key)
  markOwner(account)
  window.__rerevHomeSkillsCache = undefined
}
