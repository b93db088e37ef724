import type { Service } from '../service.ts'
import { type Account, accounts, type NewAccount } from '../store/accounts/accounts.ts'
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
  seedStarCoins,
  seedAgents,
  seedLife,
  seedMoments,
  seedMemories,
]

/** Every account begins with credits and all that the seeds give it. */
export function openAccount(service: Service, fields: NewAccount, { history = false } = {}): Account {
  const { store, now } = service
  return store.transaction(() => {
    const account = store.use(accounts).add(fields, now())
    store
      .use(credits)
      .give(account.id, starterGift.credits, { category: 'other', note: starterGift.note }, now())
    for (const seed of accountSeeds) seed(service, account.id, { history })
    store.use(seededRows).remember(account.id)
    return account
  })
}
