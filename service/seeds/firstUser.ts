import { randomInt } from 'node:crypto'
import { hashPasswordNow } from '../guards/passwords.ts'
import type { Service } from '../service.ts'
import { accounts } from '../store/accounts/accounts.ts'
import { openAccount } from './newAccount.ts'

const letters = 'abcdefghijkmnpqrstuvwxyz'
const digits = '23456789'

/** Easy to copy from a console, with letters and digits as the login page wants them. */
export function randomPassword() {
  const pick = (from: string) => from[randomInt(from.length)]
  return Array.from({ length: 14 }, (_, place) => pick(place % 3 === 2 ? digits : letters)).join('')
}

/** An empty store gets its first user, whose password is either a setting or told once on the console. */
export function seedFirstUser(service: Service) {
  if (!service.store.use(accounts).isEmpty()) return
  const { phone, password: chosen } = service.settings.firstUser
  const password = chosen || randomPassword()
  openAccount(service, { phone, password: hashPasswordNow(password) }, { history: true })
  if (!chosen) console.log(`first user: phone ${phone}, password ${password}`)
}
