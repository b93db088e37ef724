import type { Service } from '../service.ts'
import { type Account, accounts, type NewAccount } from '../store/accounts.ts'
import { credits } from '../store/credits.ts'
import { seedCharacters } from './characters.ts'

/** Every account begins with credits and characters to talk with; the first user also finds some days of history. */
export function openAccount(service: Service, fields: NewAccount, { history = false } = {}): Account {
  const { store, now } = service
  return store.transaction(() => {
    const account = store.use(accounts).add(fields, now())
    store.use(credits).give(account.id, 500, '新用户礼包')
    seedCharacters(service, account.id, { history })
    return account
  })
}
