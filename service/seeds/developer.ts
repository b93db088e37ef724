import { hashPasswordNow } from '../guards/passwords.ts'
import type { Service } from '../service.ts'
import { secrets } from '../store/secrets.ts'
import { randomPassword } from './firstUser.ts'

export const DEVELOPER_SECRET = 'developer-password'

/** Without a password in the settings, the developer console gets a random one, told once on the console. */
export function seedDeveloperPassword({ store, settings }: Service) {
  const kept = store.use(secrets)
  if (settings.developer.password || kept.find(DEVELOPER_SECRET)) return
  const password = randomPassword()
  kept.add(DEVELOPER_SECRET, hashPasswordNow(password))
  console.log(`developer console (/#/developer): account ${settings.developer.account}, password ${password}`)
}
