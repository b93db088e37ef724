import type { Service } from '../service.ts'
import { type Account, accounts, type NewAccount } from '../store/accounts/accounts.ts'
import { knownContacts } from '../store/accounts/knownContacts.ts'
import { seededRows } from '../store/archive/seededRows.ts'
import { credits } from '../store/money/credits.ts'
import { starterGift } from '../store/money/gifts.ts'
import { seedAgents } from './agents.ts'
import { seedCharacters } from './characters.ts'
import { seedLife } from './life.ts'
import { seedLongLedger } from './longLedger.ts'
import { seedMemories } from './memories.ts'
import { seedMoments } from './moments.ts'
import { seedStarCoins } from './starCoins.ts'

/** `history` is true for the first user of a data folder, who also finds some days of use. */
type AccountSeed = (service: Service, account: number, options: { history: boolean }) => void

/** What a new account finds, in this order; one line for each feature. */
const accountSeeds: AccountSeed[] = [
  // First, since later seeds name these characters
  seedCharacters,
  seedLongLedger,
  seedAgents,
  seedLife,
  seedMoments,
  seedMemories,
]

function giveStarterGift(service: Service, account: number) {
  const { note, credits: amount } = starterGift
  service.store.use(credits).give(account, amount, { category: 'other', note }, service.now())
  seedStarCoins(service, account)
}

/** Every account begins with all that the seeds give it, and a number's or address's first one with a gift. */
export function openAccount(service: Service, fields: NewAccount, { history = false } = {}): Account {
  const { store, now } = service
  return store.transaction(() => {
    const account = store.use(accounts).add(fields, now())
    if (store.use(knownContacts).meet(account.id, fields)) giveStarterGift(service, account.id)
    for (const seed of accountSeeds) seed(service, account.id, { history })
    store.use(seededRows).remember(account.id)
    return account
  })
}
