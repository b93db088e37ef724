/*
 * Keeps the backup password in the protected storage under the account name and, when known, the
 * phone number. Storing writes to both keys and reading takes the first that holds a password, so
 * one of them is enough to find it again.
 */
import { recordOf, textOf } from '../../../contract/fields.ts'
import { protectedStorage } from '../../kit/protectedStorage.ts'
import { deviceStorage } from '../../kit/storage.ts'
import { userStore } from '../stores/userStore.ts'

const BARE_KEY = 'rerev_backup_pwd'

const storedName = (key: string) => textOf(deviceStorage.stamped(key)?.data)
const keyFor = (name: string) => `${BARE_KEY}_${name}`

const backupPasswordKey = () =>
  keyFor(storedName('zq_server_username') || storedName('zq_username') || 'local')

/** The account's name can change, so the password is also kept under the phone number. */
const ownKeys = () => [
  ...new Set([backupPasswordKey(), ...(userStore.phone ? [keyFor(userStore.phone)] : [])]),
]

/** Empty when this device holds none. */
export async function readBackupPassword(): Promise<string> {
  // The last two are fallbacks for a password stored without an account name; the bare key is only
  // read here, not written.
  for (const key of [...ownKeys(), keyFor('local'), BARE_KEY]) {
    const password = textOf(recordOf(await protectedStorage.json(key)).data)
    if (password) return password
  }
  return ''
}

export async function storeBackupPassword(password: string) {
  for (const key of ownKeys()) await protectedStorage.setJson(key, { data: password, ts: Date.now() })
}
